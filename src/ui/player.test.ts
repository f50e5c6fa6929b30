import { expect, test, vi } from 'vitest'
import { outlastDeadLine } from './player'

test('past a dead line a song goes on from its second, however long a slow one takes to get there', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', async () => new Response())
  const song = 'https://arkelo.example/song.mp3'
  const nothing = { length: 0 } as TimeRanges
  const player = Object.assign(new EventTarget(), {
    src: song,
    currentTime: 24,
    readyState: 2,
    buffered: nothing,
    paused: false,
    play: async () => {},
  })
  const watching = outlastDeadLine(player as unknown as HTMLMediaElement)
  await vi.advanceTimersByTimeAsync(10_000)
  const next = player.src
  expect(next).toMatch(/again=/)

  // It has its new file, and stands at the start for a moment.
  Object.assign(player, { currentTime: 0, readyState: 1 })
  await vi.advanceTimersByTimeAsync(2000)
  player.dispatchEvent(new Event('loadedmetadata'))
  expect(player.currentTime).toBe(24)
  await vi.advanceTimersByTimeAsync(15_000)
  expect(player.src).toBe(next)

  player.paused = true
  await vi.advanceTimersByTimeAsync(1000)
  await watching
  vi.unstubAllGlobals()
  vi.useRealTimers()
})
