import type { Page } from '@playwright/test'
import type { JourneyTown, Member } from './town.ts'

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
    insert into tav_live_requests (user_id, reason, status) values ('${host.id}', '${title}', 'approved');
    insert into app.live_invitations (host_id, request_id) select user_id, id from tav_live_requests where user_id = '${host.id}';
    insert into live_sessions (id, host_id, title, starts_at, mode) values ('${id}', '${host.id}', '${title}', now(), '${mode}');
    ${people ? `insert into app.live_people (session_id, member_id, state) values ${people};` : ''}`)
  return id
}

/** Waits until a picture moves: the page shows more than a still frame. */
export const plays = (page: Page, selector: string) =>
  page.waitForFunction(
    (selector) => {
      const video = document.querySelector<HTMLVideoElement>(selector)
      return Boolean(video && video.getVideoPlaybackQuality().totalVideoFrames > 3)
    },
    selector,
    { polling: 100 },
  )
