import type { Caller } from '../../platform/ground.ts'
import { openTown as openServices } from '../support/database.ts'

/** Somebody in front of the page: a visitor, or a member with or without the second step of the sign-in. */
export const visitor: Caller = { role: 'anon', claims: { role: 'anon' } }
export const signedIn = (id: string, aal: 'aal1' | 'aal2' = 'aal1'): Caller => ({
  role: 'authenticated',
  claims: { role: 'authenticated', sub: id, aal },
})

/** A town whose database can be spoken to in SQL as anybody, to test rights that the page never asks for. */
export async function openTown() {
  const town = await openServices()
  const { database } = town.ground
  return {
    ...town,

    /** One statement as this person. */
    as: <Row = Record<string, unknown>>(caller: Caller, text: string, values?: unknown[]) =>
      database.asCaller(caller, (query) => query<Row>(text, values)),

    /** What a person may do, tried and undone: the rows, or the sentence that refuses it. */
    async try(caller: Caller, text: string, values?: unknown[]): Promise<Record<string, unknown>[] | string> {
      let rows: Record<string, unknown>[] = []
      const undo = new Error('undo')
      const attempt = database.asCaller(caller, async (query) => {
        rows = await query(text, values)
        throw undo
      })
      return attempt.catch((error) => (error === undo ? rows : String(error.message)))
    },
  }
}

export type Town = Awaited<ReturnType<typeof openTown>>
