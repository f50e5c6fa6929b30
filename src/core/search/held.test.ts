import { expect, test, vi } from 'vitest'

const rights = { dailyLocked: () => false, canModerate: (author: string) => author === 'ada' }
vi.mock('../people/rights', () => rights)
vi.mock('../people/people', () => ({ nameOf: (id: string) => id, person: () => ({ avatarUrl: '' }) }))
vi.mock('../features/features', () => ({ added: () => [{ rooms: [{ slug: 'general' }] }] }))
vi.mock('../state', () => ({
  state: {
    threads: [
      { id: 'news', category: 'discussion', authorId: 'bola', status: 'visible' },
      { id: 'held', category: 'shoutouts', authorId: 'ada', status: 'held' },
      { id: 'hidden', category: 'shoutouts', authorId: 'bola', status: 'hidden' },
    ],
    replies: [
      { threadId: 'news', status: 'visible' },
      { threadId: 'gone', status: 'visible' },
    ],
    people: new Map([['bola', { displayName: 'Bola O.', area: '' }]]),
  },
}))
const { searchData } = await import('./held.ts')

test('a member finds what they may read; Daily Updates are for members, and still count for their authors', () => {
  const found = () => {
    const { threads, replies, people, rooms, sessions } = searchData()
    return [threads.map(({ id }) => id), replies.length, people[0]!.posts, rooms.length, sessions.length]
  }
  expect(found()).toEqual([['news', 'held'], 1, 1, 1, 0])
  rights.dailyLocked = () => true
  expect(found()).toEqual([['held'], 0, 1, 1, 0])
})
