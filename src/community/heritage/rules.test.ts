import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { SEED, seedText } from '../../../scripts/write-heritage'
import {
  captionOf,
  type Entry,
  factOf,
  findable,
  isComparison,
  type Medium,
  matching,
  problemWith,
  timelineOf,
  type Wanted,
  withReading,
} from './rules'

const entry = (more: Partial<Entry> = {}): Entry => ({
  id: 'e1',
  title: 'The first well',
  body: 'Water for everybody.',
  category: 'history',
  year: null,
  account_type: 'documented',
  date_note: '',
  source_name: 'Town book',
  source_url: '',
  credit: 'Ada',
  status: 'published',
  review_note: '',
  author_id: null,
  media: [],
  version: 1,
  ...more,
})

test('what the database begins with is what the page compares its readings with', () => {
  expect(readFileSync(SEED, 'utf8')).toBe(seedText())
})

test.each<[string, Partial<Entry>, boolean]>([
  ['an untouched first entry', {}, true],
  ['one that was edited', { body: 'Water for everybody!' }, false],
  ['a member’s entry', { author_id: 'm1' }, false],
  ['the beginning of an untouched one', { isShort: true, body_length: 20 }, true],
  ['the beginning of one that was cut short', { isShort: true, body: 'Water', body_length: 5 }, false],
  ['the beginning of one that goes on differently', { isShort: true, body_length: 21 }, false],
])('%s shows its reading: %o', (_, more, shows) => {
  const reading = {
    originalBody: 'Water for everybody.',
    body: 'The long story',
    source_name: 'A book',
    photo: 1 as const,
  }
  expect(withReading(entry(more), reading)).toEqual({
    ...entry(more),
    ...(shows && { body: 'The long story', source_name: 'A book', photo: 1 }),
  })
})

test.each<[Partial<Wanted>, string]>([
  [{}, 'a b c'],
  [{ search: 'ORIKI' }, 'b'],
  [{ search: 'oríkì of' }, 'b'],
  [{ search: 'nothing' }, ''],
  [{ category: 'festivals' }, 'c'],
  [{ account: 'oral' }, 'b c'],
  [{ savedOnly: true }, 'a'],
  [{ savedOnly: true, account: 'oral' }, ''],
])('%j finds "%s"', (more, ids) => {
  const archive = [
    entry({ id: 'a' }),
    entry({ id: 'b', account_type: 'oral', credit: 'Oríkì of Soriba' }),
    entry({ id: 'c', account_type: 'oral', category: 'festivals' }),
  ].map(findable)
  const wanted: Wanted = { category: 'all', account: '', search: '', savedOnly: false, ...more }
  const found = matching(archive, wanted, new Set(['a']))
  expect(found.map(({ id }) => id).join(' ')).toBe(ids)
})

test('all members see the same fact on one day, and none without documents', () => {
  const archive = [...'0123456'].map((id) => findable(entry({ id })))
  expect(factOf('2026-12-19', archive)?.id).toBe('0')
  expect(factOf('2026-12-20', archive)?.id).toBe('6')
  expect(factOf('2026-12-19', [findable(entry({ account_type: 'oral' }))])).toBeUndefined()
})

test('the timeline begins with the earliest year, also the year 0', () => {
  const years = [1954, null, 0, -300, 1954]
  const entries = years.map((year, index) => entry({ id: String(index), year }))
  expect(timelineOf(entries).map(({ id }) => id)).toEqual(['3', '2', '0', '4'])
})

test.each<[string, Entry['category'], Medium['kind'][], number, boolean]>([
  ['two photos', 'then-now', ['image', 'image'], 2, true],
  ['one photo', 'then-now', ['image'], 1, false],
  ['two photos of which one cannot be shown', 'then-now', ['image', 'image'], 1, false],
  ['a photo and a film', 'then-now', ['image', 'video'], 2, false],
  ['two photos of another collection', 'gallery', ['image', 'image'], 2, false],
])('%s: %s lie over each other', (_, category, kinds, shown, isOne) => {
  const media = kinds.map((kind) => ({ kind, path: '', alt: '' }))
  expect(isComparison(entry({ category, media }), media.slice(0, shown))).toBe(isOne)
})

const file = (type: string, megabytes = 1) => ({ type, size: megabytes * 1024 * 1024 }) as Blob
test.each<[string, object, Blob[], string | undefined]>([
  ['a 15 MB film', {}, [file('video/webm', 15)], undefined],
  ['a voice memo', {}, [file('audio/x-m4a')], undefined],
  ['a 15 MB photo', {}, [file('image/jpeg', 15)], 'That file is too large. Use a shorter clip.'],
  ['an empty film', {}, [file('video/mp4', 0)], 'Use a supported photo, audio or video format.'],
  ['a document', {}, [file('application/pdf')], 'Use a supported photo, audio or video format.'],
  ['three files', {}, Array(3).fill(file('image/png')), 'Choose up to two files.'],
  ['a file without a word', { media_alt: '  a ' }, [file('image/png')], 'Describe the media and its source.'],
  ['an http link', { source_url: 'http://arkelo.example' }, [], 'Use an HTTPS source link.'],
  ['a link with a password', { source_url: 'https://a:b@arkelo.example' }, [], 'Use an HTTPS source link.'],
])('%s: %o', (_, more, files, refusal) => {
  const typed = { source_url: '', media_alt: 'The well in 1931', ...more }
  expect(problemWith(typed, files)?.message).toBe(refusal)
})

test('of two files the first shows how it was', () => {
  expect([0, 1].map((index) => captionOf(' The well ', index, 2))).toEqual([
    'The well · first / then',
    'The well · second / now',
  ])
  expect(captionOf('The well', 0, 1)).toBe('The well')
})
