import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTown, signedIn, type Town } from './town.ts'

let town: Town
beforeAll(async () => {
  town = await openTown()
  await town.sql(`
    create table public.knocks (door int);
    grant insert on public.knocks to authenticated;
    create function app.knock() returns trigger language plpgsql security definer set search_path = app as
      $$ begin perform app.keep_pace('knocks', 3, '1 minute'); return new; end $$;
    create trigger knock before insert on public.knocks for each row execute function app.knock();
    create table public.letters (line int);
    grant insert on public.letters to authenticated;
    create trigger few_rows after insert on public.letters referencing new table as written
      for each statement when (current_user = 'authenticated') execute function app.few_rows('2');`)
})
afterAll(() => town.close())

const tooFast = 'That was a lot in a short time.'

test('each member’s pace is counted by itself, and begins anew after its span', async () => {
  const [ada, tunde] = [signedIn((await town.member()).id), signedIn((await town.member()).id)]
  const knock = 'insert into knocks values (1)'
  for (let i = 0; i < 3; i++) await town.as(ada, knock)
  await expect(town.as(ada, knock)).rejects.toThrow(tooFast)
  await town.as(tunde, knock)
  await town.sql('insert into knocks select generate_series(1, 50)')

  await town.sql(`update app.paces set ends_at = now() where member_id = $1`, [ada.claims.sub])
  await town.as(ada, knock)
  await expect(town.as(tunde, 'insert into knocks values (1), (2), (3)')).rejects.toThrow(tooFast)
  expect(await town.sql('select count from app.paces order by count')).toEqual([{ count: 1 }, { count: 1 }])
})

test('one request writes few rows', async () => {
  const ada = signedIn((await town.member()).id)
  await town.as(ada, 'insert into letters values (1), (2)')
  await expect(town.as(ada, 'insert into letters values (1), (2), (3)')).rejects.toThrow('too much at once')
  await town.sql('insert into letters values (1), (2), (3)')
})
