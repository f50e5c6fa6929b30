import type { RealtimeChannel } from '@supabase/supabase-js'
import { expect, test, vi } from 'vitest'
import { type Client, state } from '../state'
import { hearTold, whenTold } from './told'

const page = new EventTarget()
vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
vi.stubGlobal('document', Object.assign(new EventTarget(), { hidden: false }))
vi.stubGlobal('navigator', { onLine: true })

test('questions that fail are asked again at their own pace, and do not wake each other', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const answer = { data: { topics: {} }, error: null }
  const sb = { from: () => ({ select: () => ({ maybeSingle: async () => answer }) }) }
  Object.assign(state, { sb: sb as unknown as Client, session: { user: { id: 'ada' } } })

  const asked: Record<string, number> = { call: 0, chat: 0, groups: 0, inbox: 0 }
  const seconds = { call: 2.5, chat: 9, groups: 12, inbox: 15 }
  for (const [topic, every] of Object.entries(seconds)) {
    const refused = async () => {
      asked[topic]!++
      throw new Error('The backend has no time.')
    }
    whenTold(topic, refused, every * 1000)
  }
  // The change feed is well: the page looks for itself only once a minute.
  const channel = {
    on(kind: string, _: unknown, hear: (word: object) => void) {
      if (kind === 'system') hear({ extension: 'postgres_changes', status: 'ok' })
      return channel
    },
  }
  hearTold(channel as unknown as RealtimeChannel, 'ada')

  await vi.advanceTimersByTimeAsync(59_000)
  expect(asked).toEqual({ call: 24, chat: 7, groups: 5, inbox: 4 })
  vi.useRealTimers()
})
