import { expect, test } from 'vitest'
import { fileName, isPlay, matching, problemWithRecording, type Track } from './rules'

const track = (more: Partial<Track> = {}): Track => ({
  id: '1',
  title: 'Ọjà Òwúrọ̀',
  artist: 'Baba Josiah',
  kind: 'audio',
  status: 'visible',
  owner_id: '2',
  media_path: '2/1/media.mp3',
  cover_path: null,
  plays: 0,
  downloads: 0,
  ...more,
})

test('what has come is found with tone marks or without', () => {
  const [song, film] = [track(), track({ id: '2', title: 'Oja', kind: 'video' })]
  expect(matching([song, film], 'all', ' oja ')).toEqual([song, film])
  expect(matching([song, film], 'video', 'ỌJÀ')).toEqual([film])
  expect(matching([song, film], 'all', 'owuro baba')).toEqual([song])
  // The database also looks at the words about a recording.
  expect(matching([song, film], 'all', 'harvest', ['2'])).toEqual([film])
})

test.each<[what: string, heard: number, length: number, hasEnded: boolean, counts: boolean]>([
  ['ten seconds of a song', 10, 60, false, true],
  ['nine seconds of a song', 9.9, 60, false, false],
  ['most of a short song, at its end', 4, 5, true, true],
  ['a short song that was skipped through', 3, 5, true, false],
  ['a song of unknown length', 5, Number.POSITIVE_INFINITY, true, false],
])('%s: a play or not', (_, heard, length, hasEnded, counts) => {
  expect(isPlay(heard, length, hasEnded)).toBe(counts)
})

test('a saved file has a name that every device takes', () => {
  const name = fileName(track({ artist: 'A/B: C?', title: 'x'.repeat(200), media_path: 'a/b/media.m4a' }))
  expect(name).toBe(`AB C - ${'x'.repeat(133)}.m4a`)
})

test.each<[name: string, megabytes: number, isModerator: boolean, fits: boolean]>([
  ['SONG.MP3', 50, false, true],
  ['song.mp3', 60, false, false],
  ['song.wav', 400, true, true],
  ['film.mp4', 60, true, false],
  ['song.flac', 1, true, false],
  ['mp3', 1, true, false],
  ['song.mp3', 0, true, false],
])('%s of %i MB, by the owner: %s', (name, megabytes, isModerator, fits) => {
  const file = { name, size: megabytes * 1024 * 1024 } as File
  expect(problemWithRecording(file, isModerator) === undefined).toBe(fits)
})
