/*
 * Checks the pure rules of the room without a browser or a connection: what the stage shows, how
 * places and recordings are named, and which sentence explains a device that fails. People and
 * errors are built by small helpers, and the tables compare short strings or parts of sentences.
 */
import { expect, it } from 'vitest'
import { deviceProblem, onStage, ordinal, recordingName, type Seen, screenProblem } from './rules'

/**
 * A leading minus makes a muted track: `-camera` becomes source `camera` with `muted` true.
 * `screen_share` has an underscore, so it passes unchanged.
 */
const person = (id: string, ...sources: string[]): Seen => ({
  id,
  tracks: sources.map((name) => ({ source: name.replace('-', '') as never, muted: name.startsWith('-') })),
})

it.each([
  ['the host alone', [person('guest'), person('host', 'camera')], 'host camera'],
  ['nobody, while the host’s camera is off', [person('guest'), person('host', '-camera')], 'nothing'],
  ['cameras side by side', [person('guest', 'camera'), person('host', 'camera')], 'guest | host'],
  ['a guest alone', [person('guest', 'camera'), person('host', '-camera')], 'guest'],
  [
    'the host’s screen before a guest’s, the host’s camera in the corner',
    [person('guest', 'screen_share', 'camera'), person('host', 'camera', 'screen_share')],
    'host screen_share + host camera',
  ],
  [
    'a guest’s screen without a corner',
    [person('guest', 'screen_share'), person('host', '-camera')],
    'guest screen_share',
  ],
])('shows %s', (_, people, expected) => {
  const { main, corner, cameras } = onStage(people, 'host')
  // Finds the owner by identity, which works because `onStage` hands back the very track objects
  // it was given, not copies.
  const name = (track: unknown) => {
    const owner = people.find(({ tracks }) => tracks.includes(track as never))!
    return `${owner.id} ${(track as { source: string }).source}`
  }
  const shown = cameras.length
    ? cameras.map(({ id }) => id).join(' | ')
    : main
      ? name(main) + (corner ? ` + ${name(corner)}` : '')
      : 'nothing'
  expect(shown).toBe(expected)
})

it('counts places in the line', () => {
  // 11, 12, 13 and 111 guard the teens: 111 has a 1 in the tens place, so it takes `th`, while 21
  // has a 2 there and takes `st`.
  const places = [1, 2, 3, 4, 11, 12, 13, 21, 22, 111].map(ordinal)
  expect(places.join(' ')).toBe('1st 2nd 3rd 4th 11th 12th 13th 21st 22nd 111th')
})

it('names a recording after the class and the day', () => {
  // Half an hour before midnight in UTC. The name takes its day from `toISOString`, so the time
  // zone of the machine doesn't matter.
  const day = new Date('2026-12-05T23:30:00Z')
  // Each run of other characters becomes one hyphen, accented letters included, and those at the
  // ends go.
  expect(recordingName('  Yorùbá for beginners! ', 'video/webm', day)).toBe(
    'Tavro-Live-Yor-b-for-beginners-2026-12-05.webm',
  )
  expect(recordingName('✋ ☺', 'video/mp4', day)).toBe('Tavro-Live-class-2026-12-05.mp4')
  expect(recordingName('a'.repeat(60), '', day)).toContain(`-${'a'.repeat(40)}-`)
})

/**
 * The message is empty by default, so `deviceProblem` falls back on its own sentence for an
 * unknown name.
 */
const fault = (name: string, message = '') => Object.assign(new Error(message), { name })

it.each([
  ['camera', 'NotAllowedError', 'isn’t allowed to use'],
  ['camera', 'NotFoundError', 'No camera or microphone was found'],
  ['camera', 'NotReadableError', 'Another app is using your camera.'],
  ['microphone', 'NotReadableError', 'Another app is using your microphone.'],
  ['camera', 'Error', 'Your camera could not start.'],
  ['microphone', 'Error', 'The microphone could not start.'],
] as const)('explains a %s that fails with %s', (device, name, sentence) => {
  expect(deviceProblem(fault(name), device)).toContain(sentence)
})

it.each([
  ['NotAllowedError', false, 'cancelled or blocked'],
  ['NotReadableError', false, 'could not capture that screen'],
  ['AbortError', false, 'was cancelled. Your meeting is still connected.'],
  ['TypeError', false, 'Try Chrome or Edge'],
  ['NotAllowedError', true, 'was cancelled. Your meeting is still connected.'],
  ['TypeError', true, 'Safari could not connect your screen share.'],
])('explains a screen that fails with %s (on an Apple device: %s)', (name, apple, sentence) => {
  expect(screenProblem(fault(name), apple)).toContain(sentence)
})
