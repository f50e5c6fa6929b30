import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Caller } from '../../platform/ground.ts'
import { openTown, signedIn, type Town, visitor } from './town.ts'

let town: Town
let people: Record<string, Caller>

const id = (caller: Caller) => String(caller.claims.sub)

const application = {
  artist_name: 'Ada & the Hill',
  legal_name: 'Ada Obi',
  role: 'Singer',
  genre: 'Highlife',
  location: 'Soriba, Arkelo',
  email: 'ada@arkelo.example',
  phone: '+234 803 000 0000',
  biography: 'I sing at every New Yam Festival, and have done so since I was nine.',
  portfolio: '',
  rights_confirmed: true,
}
const apply = (caller: Caller, more: object = {}) =>
  town.ask(caller, 'tav_viveverove_artist_apply($1)', { ...application, ...more })
const review = (caller: Caller, artist: Caller, action: string, version: number, note = 'Well done') =>
  town.ask(caller, 'tav_viveverove_artist_review($1, $2, $3, $4)', id(artist), action, note, version)

/** A recording whose file has arrived in the bucket. */
async function recording(owner: Caller, { type = 'audio/mpeg', size = 1000, ending = 'mp3' } = {}) {
  const track = crypto.randomUUID()
  const media_path = `${id(owner)}/${track}/media.${ending}`
  await town.sql(
    `insert into storage.objects (bucket_id, name, owner_id, metadata) values ('tavro-viveverove', $1, $2, $3)`,
    [media_path, id(owner), { mimetype: type, size }],
  )
  return { track, media_path }
}
const texts = { title: 'Ọjà Òwúrọ̀', artist: 'Anybody', details: '', lyrics: 'La la', rights: true }
const save = (caller: Caller, track: string, data: object) =>
  town.ask(caller, 'tav_viveverove_save($1, $2)', track, { ...texts, ...data })

async function publish(owner: Caller): Promise<string> {
  const { track, media_path } = await recording(owner)
  await save(owner, track, { media_path })
  return track
}

beforeAll(async () => {
  town = await openTown()
  people = {
    visitor,
    newcomer: await town.caller({ photo: false }),
    artist: await town.caller(),
    member: await town.caller(),
    suspended: await town.caller({ suspended: true }),
    staff: signedIn((await town.member()).id, 'aal2'),
    moderator: await town.caller({ moderator: true }),
    owner: await town.caller({ owner: true }),
  }
  await town.sql(
    `insert into app.staff_access (member_id, title, duties, accepted_at) values ($1, 'Editor', '{content}', now())`,
    [id(people.staff!)],
  )
  await apply(people.artist!)
  await review(people.moderator!, people.artist!, 'approve', 1)
})
afterAll(() => town.close())

test('an artist’s private details reach the artist and the reviewers, and go with the member’s', async () => {
  const ada = await town.caller()
  await apply(ada)
  const read = `select from tav_viveverove_artists where owner_id = '${id(ada)}'`
  expect(await town.whoMay({ ...people, ada }, read)).toBe('staff, moderator, owner, ada')
  await town.sql(`delete from members where user_id = '${id(ada)}'`)
  expect(await town.sql(read)).toEqual([])
})

test.each<[what: string, more: object, refused: string]>([
  ['an open link', { portfolio: 'http://songs.example' }, 'Use an HTTPS link for your sample work.'],
  ['a short biography', { biography: 'I sing.' }, 'Biography and music experience: at least 40 characters.'],
  ['a missing right', { rights_confirmed: false }, 'Confirm that the music is yours to share.'],
])('an application with %s is refused', async (_, more, refused) => {
  await expect(apply(people.member!, more)).rejects.toThrow(refused)
})

test('another moderator decides what they have read, and a paused artist cannot apply again', async () => {
  const [ada, { moderator, member }] = [await town.caller(), people]
  await apply(ada)
  await apply(ada, { genre: 'Juju' })
  await expect(review(member!, ada, 'approve', 2)).rejects.toThrow('Only content moderators')
  await expect(review(moderator!, ada, 'approve', 1)).rejects.toThrow('This application has changed.')
  await expect(review(moderator!, ada, 'decline', 2, 'No')).rejects.toThrow('at least 5 characters')
  await review(moderator!, ada, 'approve', 2)
  await review(moderator!, ada, 'suspend', 3)
  await expect(apply(ada)).rejects.toThrow('Your upload access is paused.')
  await expect(publish(ada)).rejects.toThrow('Artist approval is required before uploading.')
  // A moderator needs no approval, and gives none to themselves.
  await apply(moderator!)
  expect(await town.ask(moderator!, `tav_viveverove_artist_self() ->> 'status'`)).toBe('approved')
  await expect(review(moderator!, moderator!, 'suspend', 1)).rejects.toThrow('Another moderator')
})

test('artists and moderators put files into their own folders, and nobody into another’s', async () => {
  const upload = (folder: string, name = 'media.mp3') =>
    `insert into storage.objects (bucket_id, name) values ('tavro-viveverove', ${folder} || '/${crypto.randomUUID()}/${name}')`
  expect(await town.whoMay(people, upload('auth.uid()'))).toBe('artist, moderator, owner')
  expect(await town.whoMay(people, upload(`'${id(people.artist!)}'`))).toBe('artist')
  expect(await town.whoMay(people, upload('auth.uid()', 'page.html'))).toBe('')
})

test.each<[what: string, file: object, more: object, refused: string]>([
  ['picture in a song’s clothes', { type: 'image/jpeg' }, {}, 'The recording has not arrived.'],
  ['song of 60 MB', { size: 60_000_000 }, {}, 'Choose a supported recording within your upload limit.'],
  ['song without its rights', {}, { rights: false }, 'Confirm that you have permission'],
])('a %s is refused', async (_, file, more, refused) => {
  const { track, media_path } = await recording(people.artist!, file)
  await expect(save(people.artist!, track, { media_path, ...more })).rejects.toThrow(refused)
})

test('the site’s owner alone adds long songs, and a file has one owner', async () => {
  const { owner, artist } = people
  const long = await recording(owner!, { size: 400_000_000 })
  await save(owner!, long.track, long)
  const foreign = await recording(owner!)
  await expect(save(artist!, foreign.track, foreign)).rejects.toThrow('Choose a recording of your own.')
})

test('a recording is saved once, under the approved name, and five have room', async () => {
  const ada = await town.caller()
  await apply(ada)
  await review(people.moderator!, ada, 'approve', 1)
  const { track, media_path } = await recording(ada)
  const saved = () =>
    town.as(people.member!, `select title, artist, kind from tav_viveverove_tracks where id = '${track}'`)
  await save(ada, track, { media_path, title: 'First' })
  expect(await saved()).toEqual([{ title: 'First', artist: 'Ada & the Hill', kind: 'audio' }])
  // The first answer got lost.
  await save(ada, track, { media_path, title: 'Second', artist: 'Ada' })
  expect(await saved()).toEqual([{ title: 'Second', artist: 'Ada', kind: 'audio' }])
  await expect(save(people.artist!, track, { title: 'Mine' })).rejects.toThrow('not there any more')
  for (let n = 0; n < 4; n++) await publish(ada)
  await expect(publish(ada)).rejects.toThrow('Up to 5 recordings per member.')
  await town.ask(ada, `tav_viveverove_manage($1, 'remove')`, track)
  await publish(ada)
})

test('who sees, hears and removes a recording', async () => {
  const { artist, moderator } = people
  const track = await publish(artist!)
  const row = `select from tav_viveverove_tracks where id = '${track}'`
  const file = `select from storage.objects where name like '%${track}%'`
  const drop = `${file} and app.may_drop_recording(name)`
  const everybody = 'newcomer, artist, member, suspended, staff, moderator, owner'
  const seers = async () => [
    await town.whoMay(people, row),
    await town.whoMay(people, file),
    await town.whoMay(people, drop),
  ]
  expect(await seers()).toEqual([everybody, everybody, ''])
  const manage = (action: string) => `select tav_viveverove_manage('${track}', '${action}')`
  expect(await town.whoMay(people, manage('hide'))).toBe('staff, moderator, owner')
  expect(await town.whoMay(people, manage('remove'))).toBe('artist')

  await town.as(moderator!, manage('hide'))
  // An edit never brings it back.
  await save(artist!, track, { title: 'Again' })
  const few = 'artist, staff, moderator, owner'
  expect(await seers()).toEqual([few, few, ''])
  expect(await town.ask(artist!, `tav_viveverove_manage($1, 'remove')`, track)).toHaveLength(1)
  expect(await seers()).toEqual(['', few, few])
  // What its uploader could not take away, the moderators' pages do.
  expect(
    await town.whoMay(people, `select from tav_viveverove_leftovers() path where path like '%${track}%'`),
  ).toBe('staff, moderator, owner')
})

test('a play counts once a day for each member, a download each time', async () => {
  const track = await publish(people.moderator!)
  const count = (caller: Caller, kind: string) =>
    town.ask(caller, 'tav_viveverove_count($1, $2)', track, kind)
  await count(people.member!, 'play')
  expect(await count(people.member!, 'play')).toEqual({ plays: 1, downloads: 0 })
  expect(await count(people.artist!, 'play')).toEqual({ plays: 2, downloads: 0 })
  await town.sql(`update app.recording_plays set day = day - 1 where track_id = '${track}'`)
  expect(await count(people.member!, 'play')).toEqual({ plays: 3, downloads: 0 })
  await count(people.member!, 'download')
  expect(await count(people.member!, 'download')).toEqual({ plays: 3, downloads: 2 })
})

test('a playlist is its member’s own, and each change may arrive twice', async () => {
  const { member, artist, moderator } = people
  const [track, list] = [await publish(moderator!), crypto.randomUUID()]
  const change = (caller: Caller, action: string, name = '') =>
    town.ask(caller, 'tav_viveverove_playlist($1, $2, $3, $4)', action, list, name, track)
  for (const _ of [1, 2]) {
    await change(member!, 'create', 'Kitchen')
    await change(member!, 'add')
  }
  await expect(change(artist!, 'add')).rejects.toThrow('not there any more')
  expect(await town.whoMay(people, 'select from tav_viveverove_playlist_items')).toBe('member')
  expect(await town.whoMay(people, 'select from tav_viveverove_playlists')).toBe('member')
  for (const _ of [1, 2]) await change(member!, 'drop')
  expect(await town.sql('select from tav_viveverove_playlist_items')).toEqual([])
})

test('moderators read reports, not who sent them, and one decision closes all of a recording', async () => {
  const { artist, member, moderator, staff } = people
  const track = await publish(artist!)
  const waiting = async () =>
    (await town.as<{ reports: number }>(moderator!, 'select * from tav_viveverove_waiting()'))[0]
  const before = (await waiting())!.reports
  const report = (caller: Caller) =>
    town.ask(caller, 'tav_viveverove_report($1, $2)', track, 'Not their song')
  for (const caller of [member!, member!, staff!]) await report(caller)
  expect(await town.sql('select from tav_viveverove_reports where track_id = $1', [track])).toHaveLength(2)
  await expect(report(artist!)).rejects.toThrow('This is your own recording.')
  expect((await waiting())!.reports).toBe(before + 1)
  expect(await town.whoMay(people, 'select reason from tav_viveverove_reports')).toBe(
    'staff, moderator, owner',
  )
  expect(await town.whoMay(people, 'select reporter_id from tav_viveverove_reports')).toBe('')
  await town.ask(moderator!, `tav_viveverove_manage($1, 'keep')`, track)
  expect((await waiting())!.reports).toBe(before)
})

test('content staff leave their own recordings to others', async () => {
  const { artist, member, staff } = people
  const track = await publish(artist!)
  await town.sql('update tav_viveverove_tracks set owner_id = $2 where id = $1', [track, id(staff!)])
  await town.ask(member!, 'tav_viveverove_report($1, $2)', track, 'Not their song')
  const reports = `select from tav_viveverove_reports where track_id = '${track}'`
  expect(await town.whoMay(people, reports)).toBe('moderator, owner')
  for (const action of ['keep', 'hide']) {
    expect(await town.try(staff!, 'select tav_viveverove_manage($1, $2)', [track, action])).toBe(
      'Somebody else has to decide about what is yours.',
    )
  }
})

test('a search finds words with tone marks or without', async () => {
  const track = await publish(people.moderator!)
  for (const sought of ['oja owuro', 'ỌJÀ']) {
    const found = await town.as<{ id: string }>(people.member!, 'select id from tav_viveverove_search($1)', [
      sought,
    ])
    expect(found.map((one) => one.id)).toContain(track)
  }
  expect(await town.as(people.member!, `select id from tav_viveverove_search('o_a')`)).toEqual([])
})
