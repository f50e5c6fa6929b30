import type { Page } from '@playwright/test'
import { type JourneyTown, type Member, test as town } from './town.ts'

/** Members whose cameras and screens are small: a test encodes them without the help of a graphics card. */
export const test = town.extend({
  memberPage: ({ memberPage }, use) =>
    use(async (member) => {
      const page = await memberPage(member)
      await page.context().addInitScript(() => {
        const devices = navigator.mediaDevices
        if (!devices) return
        const small = { width: 320, height: 180 }
        for (const name of ['getUserMedia', 'getDisplayMedia'] as const) {
          const open = devices[name].bind(devices)
          devices[name] = ({ video, ...wanted } = {}) =>
            open(video ? { ...wanted, video: { ...(video as object), ...small } } : wanted)
        }
      })
      return page
    }),
})

/** A class that its host may begin, and the guests who were let in. */
export async function planClass(
  town: JourneyTown,
  host: Member,
  guests: Member[],
  { title = 'Cocoa farming', mode = 'class' } = {},
): Promise<string> {
  const id = crypto.randomUUID()
  const people = guests.map((guest) => `('${id}', '${guest.id}', 'admitted')`).join()
  await town.sql(`
    insert into hosts (user_id) values ('${host.id}') on conflict do nothing;
    with request as (
      insert into tav_live_requests (user_id, reason, status) values ('${host.id}', '${title}', 'approved') returning id
    )
    insert into app.live_invitations (host_id, request_id) select '${host.id}', id from request;
    insert into live_sessions (id, host_id, title, starts_at, mode) values ('${id}', '${host.id}', '${title}', now(), '${mode}');
    ${people ? `insert into app.live_people (session_id, member_id, state) values ${people};` : ''}`)
  return id
}

/** Waits until a picture moves from now on. */
export const plays = (page: Page, selector: string) =>
  page.evaluate(async (selector) => {
    const frames = () => {
      const video = document.querySelector<HTMLVideoElement>(selector)
      return video?.srcObject ? video.getVideoPlaybackQuality().totalVideoFrames : 0
    }
    let before = frames()
    while (!before || frames() < before + 3) {
      await new Promise((done) => setTimeout(done, 50))
      // The count begins anew with the next track.
      if (!before || frames() < before) before = frames()
    }
  }, selector)
