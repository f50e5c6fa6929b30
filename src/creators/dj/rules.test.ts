import { expect, test } from 'vitest'
import { musicSource, shares } from './rules'

test.each([
  [0, 1, 1, 0],
  [0.5, 1, 0.71, 0.71],
  [0.5, 1.5, 1.06, 0.71],
  [1, 1, 0, 1],
])('crossfade %d with deck 1 at %d', (crossfade, level, left, right) => {
  expect(shares(crossfade, [level, 1]).map((share) => Math.round(share * 100) / 100)).toEqual([left, right])
})

const PRIVATE = 'Use a public HTTPS music link without login details.'
test.each([
  ['https://music.example/Songs/One%20love.MP3', 'file'],
  ['https://172.15.0.1/a.mp3', 'file'],
  ['https://open.spotify.com/track/1', 'Spotify'],
  ['https://on.soundcloud.com/a.mp3', 'SoundCloud'],
  ['https://notspotify.com/track/1', 'This is not a direct audio-file link.'],
  ['one love', 'Paste a complete HTTPS music link.'],
  ['http://music.example/a.mp3', PRIVATE],
  ['https://ada@music.example/a.mp3', PRIVATE],
  ['https://LOCALHOST/a.mp3', PRIVATE],
  ['https://radio.local/a.mp3', PRIVATE],
  ['https://radio/a.mp3', PRIVATE],
  ['https://[::1]/a.mp3', PRIVATE],
  ['https://192.168.1.2/a.mp3', PRIVATE],
  ['https://172.16.0.1/a.mp3', PRIVATE],
])('%s: %s', (link, expected) => {
  if (expected.includes(' ')) expect(() => musicSource(link)).toThrow(expected)
  else expect(musicSource(link).app ?? 'file').toBe(expected)
})
