import type { Page } from '@playwright/test'
import type { Channel } from '../../src/core/features/feature.ts'

/** Resolves when this channel tells the page what others change. Call it before the page loads. */
export const hears = (page: Page, channel: Channel) =>
  new Promise<void>((done) => {
    page.on('websocket', (socket) => {
      if (!socket.url().includes('/realtime/')) return
      socket.on('framereceived', ({ payload }) => {
        const [, , topic, event] = JSON.parse(String(payload))
        if (topic === `realtime:${channel}` && event === 'system') done()
      })
    })
  })
