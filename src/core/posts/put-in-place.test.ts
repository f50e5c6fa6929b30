import { expect, test } from 'vitest'
import { toThread } from '../backend/rows'
import { type Cards, type Held, putInPlace } from './put-in-place'

const row = (id: string, title = id) => ({
  id,
  title,
  category: 'general',
  author_id: 'ada',
  created_at: `2027-01-0${id}T09:00:00Z`,
  last_activity_at: `2027-01-0${id}T09:00:00Z`,
})
const post = (id: string, title?: string) => toThread(row(id, title) as never)
const held = (change: Partial<Held> = {}): Held => ({
  threads: [],
  likeCounts: new Map(),
  commentCounts: new Map(),
  myLikes: new Set(),
  myReposts: new Set(),
  ...change,
})
const answer = (change: Partial<Cards> = {}): Cards => ({
  posts: [],
  people: [],
  likes: {},
  comments: {},
  liked: [],
  reposted: [],
  ...change,
})

const first = post('1')
const edited = post('1', 'Edited here')
const both = held({ threads: [post('2'), first] })
const liked = held({ ...both, myLikes: new Set(['1']), likeCounts: new Map([['1', 1]]) })

const cases: [what: string, answer: Cards, before: Held, now: Held, asked: string[], expected: object][] = [
  [
    'new posts stand before older ones, with their counts and marks',
    answer({ posts: [row('2')], likes: { 2: 3 }, comments: { 2: 1 }, liked: ['2'], reposted: ['2'] }),
    held({ threads: [first] }),
    held({ threads: [first] }),
    [],
    { titles: ['2', '1'], likes: [['2', 3]], comments: [['2', 1]], liked: ['2'], reposted: ['2'], gone: [] },
  ],
  [
    'a post that was asked for and did not come is gone',
    answer(),
    both,
    both,
    ['1'],
    { titles: ['2'], gone: ['1'] },
  ],
  [
    'a post that was changed meanwhile stays as it is',
    answer({ posts: [row('1')] }),
    held({ threads: [first] }),
    held({ threads: [edited] }),
    [],
    { titles: ['Edited here'] },
  ],
  [
    'one that was deleted meanwhile stays away',
    answer({ posts: [row('1')] }),
    both,
    held(),
    ['1'],
    { titles: [] },
  ],
  [
    'a like given meanwhile is newer than the answer',
    answer({ posts: [row('1')], likes: { 1: 0 } }),
    both,
    liked,
    [],
    { liked: ['1'], likes: [['1', 1]] },
  ],
  [
    'a like taken back on another device goes',
    answer({ posts: [row('1')], likes: { 1: 0 } }),
    liked,
    liked,
    [],
    { liked: [], likes: [['1', 0]] },
  ],
]

test.each(cases)('%s', (_, given, before, now, asked, expected) => {
  const after = putInPlace(given, before, now, asked)
  expect({
    titles: after.threads.map(({ title }) => title),
    likes: [...after.likeCounts],
    comments: [...after.commentCounts],
    liked: [...after.myLikes],
    reposted: [...after.myReposts],
    gone: after.gone,
  }).toMatchObject(expected)
})
