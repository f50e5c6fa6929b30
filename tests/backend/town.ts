import { openDatabase } from '../../platform/database.ts'
import type { Caller, Query } from '../../platform/ground.ts'
import { applyMigrations } from '../../platform/migrations.ts'

/** Somebody in front of the page: a visitor, or a member with or without the second step of the sign-in. */
export const visitor: Caller = { role: 'anon', claims: { role: 'anon' } }
export const signedIn = (id: string, aal: 'aal1' | 'aal2' = 'aal1'): Caller => ({
  role: 'authenticated',
  claims: { role: 'authenticated', sub: id, aal },
})

interface NewMember {
  fullName?: string
  born?: string
  photo?: boolean
  verified?: boolean
}

/** The whole backend in memory, with every migration applied and nobody in it. */
export async function openTown() {
  const database = await openDatabase({ dataDir: 'memory' })
  await applyMigrations(database, 'supabase')
  const sql = <Row = Record<string, unknown>>(text: string, values?: unknown[]) =>
    database.asService((query) => query<Row>(text, values))

  let members = 0
  return {
    sql,
    close: database.close,

    /** One statement as this person; `keep` false undoes it. */
    async as<Row = Record<string, unknown>>(
      caller: Caller,
      text: string,
      values?: unknown[],
    ): Promise<Row[]> {
      return database.asCaller(caller, (query) => query<Row>(text, values))
    },

    /** What a person may do, tried and undone: the rows, or the sentence that refuses it. */
    async try(caller: Caller, text: string, values?: unknown[]): Promise<Record<string, unknown>[] | string> {
      let rows: Record<string, unknown>[] = []
      const undo = new Error('undo')
      const attempt = database.asCaller(caller, async (query: Query) => {
        rows = await query(text, values)
        throw undo
      })
      return attempt.catch((error) => (error === undo ? rows : String(error.message)))
    },

    /** A member who has finished the profile, unless told otherwise. Gives the id. */
    async member({
      fullName = 'Ada Obi',
      born = '1990-05-17',
      photo = true,
      verified = false,
    }: NewMember = {}) {
      const id = `00000000-0000-4000-8000-${String(++members).padStart(12, '0')}`
      const [first = '', last = ''] = fullName.split(' ')
      await sql('insert into auth.users (id, email) values ($1, $2)', [id, `member${members}@arkelo.example`])
      await sql(
        `insert into members (user_id, full_name, phone, date_of_birth, age_group, quarter)
         values ($1, $2, $3, $4, app.age_group($4::date), 'Soriba')`,
        [id, fullName, `+23480000${String(members).padStart(5, '0')}`, born],
      )
      const avatar = photo ? `${id}/avatar-${'0'.repeat(32)}.webp` : null
      await sql('insert into profiles (id, display_name, avatar_path, verified) values ($1, $2, $3, $4)', [
        id,
        `${first} ${last[0]}.`,
        avatar,
        verified,
      ])
      return id
    },
  }
}

export type Town = Awaited<ReturnType<typeof openTown>>
