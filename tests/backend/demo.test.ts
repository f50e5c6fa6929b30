import { afterAll, beforeAll, expect, test } from 'vitest'
import { storeDemoFiles } from '../../platform/demo.ts'
import { type DatabaseTown, openTown } from '../support/database.ts'

let town: DatabaseTown
beforeAll(async () => {
  town = await openTown({ demo: true })
})
afterAll(() => town.close())

test('every picture that the demo town shows is there, even after a first start that was cut short', async () => {
  await town.sql(`delete from supabase_migrations.schema_migrations where version = 'seed-files'`)
  const lost = await town.sql<{ name: string }>(
    `select name from storage.objects where bucket_id = 'photos' order by created_at desc limit 9`,
  )
  await town.service.storage.from('photos').remove(lost.map(({ name }) => name))
  await storeDemoFiles(town.ground)

  const { data: posts } = await town.visitor.from('threads').select('images')
  const { data: members } = await town.visitor.from('profiles').select('avatar_path')
  const shown = [...posts!.flatMap(({ images }) => images), ...members!.map((member) => member.avatar_path)]
  const paths = shown.filter(Boolean) as string[]
  expect(paths.length).toBeGreaterThan(40)
  for (const path of paths) {
    const answer = await fetch(`${town.backendUrl}/storage/v1/object/public/photos/${path}`)
    expect(answer.status, path).toBe(200)
  }
})

test.each(['member', 'moderator', 'owner'])(
  '%s@arkelo.example signs in with a code from the outbox',
  async (name) => {
    const email = `${name}@arkelo.example`
    await town.visitor.auth.signInWithOtp({ email })
    const [mail] = await town.outbox()
    const token = mail!.text.match(/\b\d{6}\b/)![0]
    const { data, error } = await town.visitor.auth.verifyOtp({ email, token, type: 'email' })
    expect(error).toBeNull()
    expect(data.user!.factors?.length ?? 0).toBe(name === 'member' ? 0 : 1)
    const { data: staff } = await town.visitor.rpc('tav_staff_self')
    expect(staff.possible_manager ?? false).toBe(name !== 'member')
    await town.visitor.auth.signOut({ scope: 'local' })
  },
)

// The hosted service's sign-in cannot read an account in which one of these is missing.
test.each([
  [
    'users',
    'instance_id, aud, role, confirmation_token, recovery_token, email_change, email_change_token_new',
  ],
  ['identities', 'created_at, updated_at'],
])('the accounts of the demo town are whole: %s', async (table, columns) => {
  const [count] = await town.sql(
    `select count(*)::int as rows, count(*) filter (where num_nulls(${columns}) > 0)::int as broken from auth.${table}`,
  )
  expect(count).toEqual({ rows: expect.any(Number), broken: 0 })
  expect(count!.rows).toBeGreaterThan(20)
})
