import type { Caller } from '../../platform/ground.ts'
import type { TownOptions } from '../../platform/index.ts'
import { openTown as openServices } from '../support/database.ts'
import type { Person } from '../support/members.ts'

/** Somebody in front of the page: a visitor, or a member with or without the second step of the sign-in. */
export const visitor: Caller = { role: 'anon', claims: { role: 'anon' } }
export const signedIn = (id: string, aal: 'aal1' | 'aal2' = 'aal1'): Caller => ({
  role: 'authenticated',
  claims: { role: 'authenticated', sub: id, aal },
})

/** A town whose database can be spoken to in SQL as anybody, to test rights that the page never asks for. */
export async function openTown(options?: TownOptions) {
  const town = await openServices(options)
  const { database } = town.ground

  /** What a person may do, tried and undone: the rows, or the sentence that refuses it. */
  async function attempt(
    caller: Caller,
    text: string,
    values?: unknown[],
  ): Promise<Record<string, unknown>[] | string> {
    let rows: Record<string, unknown>[] = []
    const undo = new Error('undo')
    const tried = database.asCaller(caller, async (query) => {
      rows = await query(text, values)
      throw undo
    })
    return tried.catch((error) => (error === undo ? rows : String(error.message)))
  }

  return {
    ...town,
    try: attempt,

    /** A new member in front of the page; who looks after the site has passed the second step. */
    caller: async (person: Person = {}) =>
      signedIn((await town.member(person)).id, person.moderator || person.owner ? 'aal2' : 'aal1'),

    /** One statement as this person. */
    as: <Row = Record<string, unknown>>(caller: Caller, text: string, values?: unknown[]) =>
      database.asCaller(caller, (query) => query<Row>(text, values)),

    /** What one call of a function answers this person: `ask(ada, 'tav_chat_open($1)', chat)`. */
    ask: async <Answer>(caller: Caller, call: string, ...values: unknown[]): Promise<Answer> => {
      const text = `select ${call} as answer`
      const [row] = await database.asCaller(caller, (query) => query<{ answer: Answer }>(text, values))
      return row!.answer
    },

    /** The names of those who may do it. A refusal is an error, or no row where rows are asked for. */
    async whoMay(people: Record<string, Caller>, text: string): Promise<string> {
      const needsRows = /^select|returning/.test(text)
      const may: string[] = []
      for (const [name, caller] of Object.entries(people)) {
        const answer = await attempt(caller, text)
        if (typeof answer !== 'string' && (answer.length > 0 || !needsRows)) may.push(name)
      }
      return may.join(', ')
    },
  }
}

export type Town = Awaited<ReturnType<typeof openTown>>
