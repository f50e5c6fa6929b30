import { expect, it, test, vi } from 'vitest'
import { youtubeId } from '../lib/media'
import { HOUR } from '../lib/time'
import { fromField, pastClasses, toField, toSession, yourMeetings } from './rules'

const row = { id: 'a', host_id: 'host', title: 'Cocoa', status: 'scheduled' }

test.each([
  [{ stream: '' }, { stream: 'youtube' }],
  [
    { stream: 'livekit', mode: 'party' },
    { stream: 'livekit', mode: 'class' },
  ],
  [{ youtube_id: 'abcdefghij' }, { youtubeId: '' }],
  [{ youtube_id: 'abc-efg_ijk' }, { youtubeId: 'abc-efg_ijk' }],
  [{ starts_at: 'soon' }, { startsAt: 0, startedAt: 0, nextMeetingAt: null }],
])('a row with %j reads as %j', (stored, read) => {
  expect(toSession({ ...row, ...stored })).toMatchObject(read)
})

it('a planned session is past six hours after its start', () => {
  const at = (hours: number, status = 'scheduled') =>
    toSession({ ...row, id: `${status} ${hours}`, status, starts_at: new Date(100 * HOUR - hours * HOUR) })
  const sessions = [at(5.99), at(6), at(1, 'live'), at(90, 'live'), at(2, 'ended'), at(-3, 'cancelled')]
  expect(pastClasses(sessions, 100 * HOUR).map(({ id }) => id)).toEqual([
    'cancelled -3',
    'ended 2',
    'scheduled 6',
  ])
  expect(yourMeetings(sessions, 'me')).toHaveLength(2)
  expect(yourMeetings(sessions, 'host')).toHaveLength(4)
})

test.each([
  [' abc-efg_ijk ', 'abc-efg_ijk'],
  ['https://youtu.be/abcdefghijk?t=3', 'abcdefghijk'],
  ['youtu.be/short', 'short'],
  ['https://www.youtube.com/watch?v=abcdefghijk', 'abcdefghijk'],
  ['https://m.youtube.com/live/abcdefghijk?feature=share', 'abcdefghijk'],
  ['https://music.youtube.com/watch?v=abcdefghijk&si=x', 'abcdefghijk'],
  ['https://www.youtube-nocookie.com/embed/abcdefghijk', 'abcdefghijk'],
  ['https://youtube.com/watch?v=long-long-long', 'long-long-long'],
  ['https://youtube.com.evil.test/watch?v=abcdefghijk', ''],
  ['https://youtube.com/@channel', ''],
  ['not a link', ''],
])('the video behind "%s"', (link, id) => {
  expect(youtubeId(link)).toBe(id)
})

test.each([
  ['Europe/London', '2026-10-25T00:30Z', '2026-10-25T01:30Z'],
  ['America/New_York', '2026-11-01T05:30Z', '2026-11-01T06:30Z'],
])('both hours that the clocks of %s repeat stay as they are when a session is edited', (zone, ...hours) => {
  vi.stubEnv('TZ', zone)
  const [first, second] = hours.map((hour) => Date.parse(hour)) as [number, number]
  expect(toField(first)).toBe(toField(second))
  for (const hour of [first, second]) expect(fromField(toField(hour), hour)).toBe(hour)
  expect(fromField('2026-12-05T18:30', second)).toBe(new Date(2026, 11, 5, 18, 30).getTime())
  vi.unstubAllEnvs()
})
