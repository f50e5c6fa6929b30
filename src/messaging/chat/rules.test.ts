import { describe, expect, test } from 'vitest'
import {
  counted,
  isRead,
  keyOf,
  listed,
  type Message,
  newsOf,
  noteName,
  type Thread,
  typeOf,
  unreadTotal,
  withNews,
} from './rules'

const thread = (id: string, more: Partial<Thread> = {}): Thread => ({
  scope: 'direct',
  id,
  name: id,
  status: 'joined',
  unread: 0,
  muted: false,
  archived: false,
  blocked: false,
  peer_id: null,
  preview: null,
  last_at: '2026-12-05T10:00:00Z',
  owner_id: null,
  slug: null,
  ...more,
})

test('the list shows pinned chats first, then the newest, and finds names without their marks', () => {
  const threads = [
    thread('Ọlá', { last_at: '2026-12-01T10:00:00Z' }),
    thread('Bola'),
    thread('Choir', { scope: 'group', unread: 2 }),
    thread('Old', { archived: true, unread: 1 }),
  ]
  const names = (...asked: Parameters<typeof listed> extends [unknown, ...infer Rest] ? Rest : never) =>
    listed(threads, ...asked).map(({ name }) => name)
  expect(names('all', '', new Set(['direct:Ọlá']))).toEqual(['Ọlá', 'Bola', 'Choir'])
  expect(names('all', 'ola', new Set())).toEqual(['Bola', 'Ọlá'])
  expect(names('unread', '', new Set())).toEqual(['Choir'])
  expect(names('archived', '', new Set())).toEqual(['Old'])
})

test('the header counts what waits in open chats alone', () => {
  const threads = [
    thread('a', { unread: 3 }),
    thread('b', { unread: 4, muted: true }),
    thread('c', { unread: 5, blocked: true }),
    thread('d', { unread: 6, status: 'invited' }),
    thread('e', { unread: 7, archived: true }),
  ]
  expect(unreadTotal(threads)).toBe(10)
})

describe('a changed list brings a card', () => {
  const cases: [what: string, before: Partial<Thread> | null, after: Partial<Thread>, cards: string[]][] = [
    ['for a new request', null, { status: 'invited' }, ['New private chat request']],
    ['for an accepted one', { status: 'sent' }, {}, ['a accepted your chat request']],
    [
      'for both at once',
      { status: 'sent' },
      { unread: 1 },
      ['a accepted your chat request', 'New chat message'],
    ],
    ['for one more message', { unread: 1 }, { unread: 2 }, ['New chat message']],
    ['not for one less', { unread: 2 }, { unread: 1 }, []],
    ['not from a muted chat', {}, { unread: 1, muted: true }, []],
    ['not for a group invitation, which has its own', null, { scope: 'group', status: 'invited' }, []],
  ]
  test.each(cases)('%s', (_, before, after, cards) => {
    const now = thread('a', after)
    const then = before ? [thread('a', before)] : []
    expect(newsOf(then, [now], null).map(({ title }) => title)).toEqual(cards)
  })

  test('not for the chat that is being read', () => {
    const now = thread('a', { unread: 1 })
    expect(newsOf([thread('a')], [now], keyOf(now))).toEqual([])
  })
})

const message = (id: string, second: number, more: Partial<Message> = {}): Message => ({
  id,
  author_id: 'ada',
  display_name: 'Ada O.',
  body: id,
  created_at: `2026-12-05T10:00:${String(second).padStart(2, '0')}.000001Z`,
  edited_at: null,
  removed_at: null,
  reply_id: null,
  attachment: null,
  reactions: [],
  ...more,
})

test('news take the place of what they change, and leave the rest as it was', () => {
  const known = [message('one', 1), message('two', 2)]
  const now = withNews(known, [message('three', 3), message('one', 1, { body: 'One!' })])
  expect(now.map(({ body }) => body)).toEqual(['One!', 'two', 'three'])
  expect(now[1]).toBe(known[1])
  expect(withNews(known, [])).toBe(known)
  const many = Array.from({ length: 149 }, (_, n) => message(`m${n}`, 10))
  expect(withNews(known, many)).toHaveLength(150)
})

test('a message counts as read once anybody else has seen it', () => {
  const one = message('one', 5)
  const seen = (second: number) => ({ seen_at: `2026-12-05T10:00:0${second}.000001Z`, typing: false })
  expect(isRead(one, [seen(4)])).toBe(false)
  expect(isRead(one, [seen(4), seen(5)])).toBe(true)
  expect(isRead(one, [{ seen_at: null, typing: false }])).toBe(false)
})

test('equal reactions count together, in the order in which they came', () => {
  const given = ['🎉', '👍', '🎉'].map((emoji) => ({ emoji }))
  expect(counted(given)).toEqual([
    ['🎉', 2],
    ['👍', 1],
  ])
})

test.each([
  ['song.MP3', '', 'audio/mpeg'],
  ['letter.docx', '', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'],
  ['note.webm', 'audio/webm;codecs=opus', 'audio/webm'],
  ['page.html', '', ''],
])('the type of %s given as %j is %j', (name, type, expected) => {
  expect(typeOf({ name, type })).toBe(expected)
})

test('a voice note is called by the moment at which it began', () => {
  expect(noteName(Date.UTC(2026, 11, 19, 14, 5, 9), 'audio/mp4')).toBe('Voice note 2026-12-19T14-05-09.m4a')
})
