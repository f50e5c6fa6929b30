import { describe, expect, test } from 'vitest'
import type { Thread } from '../core/state'
import { DAY, HOUR } from '../lib/time'
import { splitPlace } from './place'
import {
  archivedDailyUpdate,
  boardItems,
  type Listing,
  linkedVideos,
  listedPosts,
  type Repost,
  withoutLinks,
} from './rules'

const now = Date.parse('2027-03-01T12:00:00Z')
const post = (id: string, hoursAgo: number, more: Partial<Thread> = {}): Thread => ({
  id,
  title: `Post ${id}`,
  body: '',
  images: [],
  category: 'shoutouts',
  authorId: 'ada',
  editedAt: null,
  createdAt: now - hoursAgo * HOUR,
  lastActivityAt: 0,
  pinned: false,
  status: 'visible',
  ...more,
})
const daily = { category: 'discussion' } as const
const ids = (posts: { id: string }[]) => posts.map((one) => one.id).join(' ')

test('a Daily Update is archived when it is thirty days old, to the millisecond', () => {
  const at = (createdAt: number) => ({ ...post('a', 0, daily), createdAt })
  expect(archivedDailyUpdate(at(now - 30 * DAY), now)).toBe(true)
  expect(archivedDailyUpdate(at(now - 30 * DAY + 1), now)).toBe(false)
  expect(archivedDailyUpdate(post('old', 31 * 24), now)).toBe(false)
})

describe('the post list', () => {
  const posts = [
    post('new', 1, { title: 'Photo day' }),
    post('daily', 2, { ...daily, body: 'A PHOTO of rain' }),
    post('liked', 3),
    post('pinned', 4, { pinned: true }),
    post('old', 31 * 24, daily),
    post('old-pinned', 40 * 24, { ...daily, pinned: true }),
  ]
  test.each<[string, Partial<Listing>, string]>([
    ['newest first, pinned before all', {}, 'pinned new daily liked'],
    ['the most liked, then the newest', { sort: 'top' }, 'pinned liked new daily'],
    ['the archive', { sort: 'archive' }, 'old-pinned old'],
    ['an archive without Daily Updates is empty', { sort: 'archive', cat: 'shoutouts' }, ''],
    ['one category', { cat: 'discussion' }, 'daily'],
    ['no Daily Updates for those who may not see them', { locked: true }, 'pinned new liked'],
    ['a search in title and text, whatever the case', { q: 'Photo' }, 'new daily'],
  ])('%s', (_, listing, shown) => {
    const all: Listing = {
      cat: 'all',
      sort: 'latest',
      q: '',
      locked: false,
      likes: new Map([['liked', 7]]),
    }
    expect(ids(listedPosts(posts, { ...all, ...listing }, now))).toBe(shown)
  })
})

describe('the home board', () => {
  const repost = (id: string, thread_id: string, hoursAgo: number): Repost => ({
    id,
    thread_id,
    user_id: 'bola',
    created_at: new Date(now - hoursAgo * HOUR).toISOString(),
  })
  const keys = (board: ReturnType<typeof boardItems>) => board.items.map((item) => item.key).join(' ')

  test('shows twenty: pinned posts first, then the newest', () => {
    const posts = Array.from({ length: 25 }, (_, i) => post(`${i}`, i, { pinned: i > 22 }))
    const shown = boardItems(posts, [], false, now).items.map((item) => item.post.id)
    expect(shown).toEqual(['23', '24', ...Array.from({ length: 18 }, (_, i) => `${i}`)])
  })

  test('a repost stands at its own time, also of a pinned or archived post, never of a hidden one', () => {
    const posts = [
      post('a', 2),
      post('hidden', 3, { status: 'hidden' }),
      post('pinned', 9, { pinned: true }),
      post('old', 40 * 24, daily),
    ]
    const reposts = [
      repost('r1', 'pinned', 1),
      repost('r2', 'old', 5),
      repost('r3', 'hidden', 1),
      repost('r4', 'gone', 1),
    ]
    expect(keys(boardItems(posts, reposts, false, now))).toBe(
      'post-pinned repost-r1 post-a post-hidden repost-r2',
    )
  })

  test('Daily Updates among the twenty are withheld, and said to be; older posts take their place', () => {
    const updates = Array.from({ length: 20 }, (_, i) => post(`d${i}`, i, daily))
    const others = Array.from({ length: 22 }, (_, i) => post(`${i}`, i + 30))
    const board = boardItems([...updates, ...others], [], true, now)
    expect([board.withheld, ids(board.items.map((item) => item.post))]).toEqual([
      true,
      ids(others.slice(0, 20)),
    ])
    expect(boardItems([post('a', 1)], [], true, now).withheld).toBe(false)
  })
})

test.each<[string, string]>([
  ['https://youtu.be/abcdefghijk', 'abcdefghijk'],
  ['HTTPS://www.youtube.com/watch?v=abcdefghijk&t=3', 'abcdefghijk'],
  ['https://m.youtube.com/shorts/abcdefghijk', 'abcdefghijk'],
  ['https://youtube.com/embed/abcdefghijk', 'abcdefghijk'],
  ['twice https://youtu.be/abcdefghijk https://youtu.be/abcdefghijk', 'abcdefghijk'],
  ['https://youtu.be/short', ''],
  ['https://youtube.com.evil.test/watch?v=abcdefghijk', ''],
  ['https://me:secret@youtu.be/abcdefghijk', ''],
  ['http://youtu.be/abcdefghijk', ''],
  ['https://a.test/film.MP4?x=1 and https://b.test/page', 'https://a.test/film.MP4?x=1'],
  ['https://a.test/1 https://a.test/2 https://a.test/3 https://a.test/4 https://a.test/5.mp4', ''],
])('the videos in "%s"', (text, found) => {
  const videos = linkedVideos(text).map((video) => ('file' in video ? video.file : video.youtube))
  expect(videos.join(' ')).toBe(found)
})

test('a card leaves links out of the text', () => {
  expect(withoutLinks('Look https://a.test/x now\nhttp://b.test')).toBe('Look  now\nhttp://b.test')
})

test.each<[string, string, string?, string?]>([
  ['Come!\n\n📍 Town hall, Soriba, Nigeria', 'Come!', 'Town hall, Soriba, Nigeria'],
  ['Come!\n\n📍 Hall\nhttps://map.test/maps?q=-7.5,-5.25\n ', 'Come!', 'Hall', '-7.5,-5.25'],
  ['📍 Hall\nhttps://map.test/search?query=7.5,5.250000', '', 'Hall', '7.5,5.250000'],
  ['📍 Hall', '', 'Hall'],
  ['📍 Hall\n\nAnd bring a chair.', '📍 Hall\n\nAnd bring a chair.'],
  ['📍 Hall\nhttps://map.test/maps?q=7.5, 5', '📍 Hall\nhttps://map.test/maps?q=7.5, 5'],
  ['📍 Hall\nhttps://shop.test/offer?size=7,5', '📍 Hall\nhttps://shop.test/offer?size=7,5'],
  ['We meet 📍 Hall', 'We meet 📍 Hall'],
])('the place at the end of %j', (text, body, place, point) => {
  expect(splitPlace(text)).toEqual({ body, place, point })
})
