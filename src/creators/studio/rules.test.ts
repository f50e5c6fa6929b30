import { expect, test } from 'vitest'
import { fileName, nextStep, songLength, tempoOf } from './rules'

test.each([
  ['', 100],
  ['0', 100],
  ['fast', 100],
  ['20', 60],
  ['200', 160],
])('a speed of "%s" plays at %d', (typed, tempo) => expect(tempoOf(typed)).toBe(tempo))

test.each([
  [8, 100, 0, 19.2],
  [4, 60, 10, 16],
  [8, 100, 180, 180],
  [32, 60, 0, 128],
])('%d bars at %d with a voice of %d seconds last %d', (bars, tempo, voice, seconds) =>
  expect(songLength(bars, tempo, voice)).toBeCloseTo(seconds),
)

test('after a stall the beat goes on in time, without what was missed', () => {
  expect(nextStep(3, 10, 9.9, 0.25)).toEqual({ step: 3, at: 10 })
  expect(nextStep(14, 10, 11.1, 0.25)).toEqual({ step: 3, at: 11.25 })
})

test.each([
  ['My Arkelo song', 'My Arkelo song.wav'],
  ['Ọ̀rẹ́ mi: 1/2!', 'Ọ̀rẹ́ mi 12.wav'],
  ['爱', '爱.wav'],
  ['  ', 'Tavro-song.wav'],
  ['???', 'Tavro-song.wav'],
  ['a'.repeat(80), `${'a'.repeat(70)}.wav`],
])('the song "%s" is saved as "%s"', (song, name) => expect(fileName(song)).toBe(name.normalize('NFC')))
