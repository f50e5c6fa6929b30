import { expect, test } from 'vitest'
import { HOUR, MINUTE, SECOND } from '../../lib/time'
import { joinMessages, linesOf, type Message, mayJoin, mayPost, type Room } from './rules'

const room = (facts: Partial<Room>) => ({ kind: 'legend', joined: false, archived: false, ...facts }) as Room
const message = (createdAt: number, authorId = 'ada', id = String(createdAt)): Message => ({
  id,
  room: 'area-soriba',
  body: 'Hello',
  authorId,
  createdAt,
})

test.each([
  ['a channel', { kind: 'channel' }, 0, true, false],
  ['a location room', {}, 0, false, true],
  ['a location room that one has joined', { joined: true }, 0, true, false],
  ['the same while paused', { joined: true }, 11, false, false],
  ['the same after the pause', { joined: true }, 10, true, false],
  ['a retired room', { joined: true, archived: true }, 0, false, false],
  ['a retired room not joined', { archived: true }, 0, false, false],
] as const)('who may write in %s, and who may join', (_, facts, mutedUntil, post, join) => {
  expect([mayPost(room(facts), mutedUntil, 10), mayJoin(room(facts))]).toEqual([post, join])
})

test('messages of one member stand together while they follow each other, and each day has its name', () => {
  const noon = new Date(2026, 11, 5, 12).getTime()
  const midnight = noon + 12 * HOUR
  const lines = linesOf(
    [
      message(noon - 24 * HOUR * 365),
      message(noon - 24 * HOUR),
      message(noon),
      message(noon + 5 * MINUTE - SECOND),
      message(noon + 10 * MINUTE - SECOND),
      message(noon + 11 * MINUTE, 'tunde'),
      message(midnight - SECOND),
      message(midnight + SECOND),
    ],
    midnight + HOUR,
  )
  expect(lines.map(({ day, continues }) => day ?? continues)).toEqual([
    expect.stringContaining('2025'),
    expect.stringMatching(/^\D+ 4 \D+$|^\D+ 4$/),
    'Yesterday',
    true,
    false,
    false,
    false,
    'Today',
  ])
})

test('a room keeps its newest 300 messages, each once', () => {
  const known = Array.from({ length: 300 }, (_, at) => message(at))
  const joined = joinMessages(known, [message(299), message(300), message(301)])
  expect(joined.map((one) => one.createdAt)).toEqual(Array.from({ length: 300 }, (_, at) => at + 2))
})
