/*
 * Fills a town, adds notices of seven kinds, and times three calls as the first member: the count,
 * the whole inbox and the reading of one notice. The notices must all be in place before the first
 * call is timed, and the three calls run one after the other.
 */
import { openTown, signedIn } from '../tests/backend/town.ts'
import { fillTown, memberId } from './big-town.ts'
import { timeOf } from './questions.ts'
import type { Figure } from './run.ts'

/** The inbox of a site admin with 80 notices of each kind, where everybody else has some too. */
export async function measureInbox(): Promise<Figure[]> {
  const town = await openTown()
  try {
    // The statements run one at a time in the order of their list, on top of the filled town whose
    // members they select from.
    await town.ground.database.asService(async (query) => {
      await fillTown(query)
      for (const statement of notices) await query(statement)
    })
    const me = signedIn(memberId(1), 'aal2')
    // Reading comes last, so that the count and the inbox are timed before it can change anything.
    return [
      await timeOf(town, me, 'the number on the bell', 'tav_inbox_count()'),
      await timeOf(town, me, 'the inbox, 560 notices', 'tav_inbox()'),
      await timeOf(town, me, 'one notice read', `tav_inbox_read('${memberId(1)}')`),
    ]
  } finally {
    await town.close()
  }
}

/** For members 1 to 5,000, ten each, and 80 for the first. */
const everybody = `from (
    select user_id, n from members, generate_series(1, 10) n
    union all select '${memberId(1)}', n from generate_series(1, 70) n
  ) receivers`

/**
 * Seven of these inserts give the first member 80 rows each, which makes the 560 of the inbox: 7 *
 * 80. The shared receivers give 10 + 70 = 80. The order matters at the end: the recorded changes
 * are cleared after all inserts, and analyze comes last so that the planner's statistics match the
 * filled tables.
 */
const notices = [
  `select app.set_owner('${memberId(1)}')`,
  `insert into tav_activity_notifications (recipient_id, kind, title, thread_id, created_at)
   select user_id, 'comment', 'Ada O. commented on your post', (select id from threads limit 1), now() - n * interval '1 hour'
   ${everybody}`,
  `insert into tav_chat_notifications (recipient_id, kind, title, scope, thread_id, created_at)
   select user_id, 'message', 'New message from Ada O.', 'direct', gen_random_uuid(), now() - n * interval '1 hour' ${everybody}`,
  `insert into member_notices (user_id, title, created_at)
   select user_id, 'Your prize has been paid', now() - n * interval '1 hour' ${everybody}`,
  `insert into tav_creator_review_notifications (recipient_id, title, video_id)
   select '${memberId(1)}', 'A video waits for review', gen_random_uuid() from generate_series(1, 80)`,
  `insert into tav_live_requests (user_id, reason)
   select user_id, 'The old market songs' from members where user_id <> '${memberId(1)}' limit 80`,
  `insert into tav_dj_shows (title, host_id) select 'Evening songs', '${memberId(2)}' from generate_series(1, 80)`,
  `insert into tav_member_follows (follower_id, following_id)
   select user_id, '${memberId(1)}' from members where user_id <> '${memberId(1)}' limit 80 on conflict do nothing`,
  'delete from realtime.changes where true',
  'analyze',
]
