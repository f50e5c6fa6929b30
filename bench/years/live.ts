/*
 * Writes live classes with their comments, raised hands, guests and requests, then asks for the
 * list of classes, the talk in one of them and what the member may do. All parts hang on the class
 * number that n works out.
 */
import { ANYBODY, ME, one, rows, text, type Years } from '../years.ts'

/**
 * Classes up to 8 are scheduled and the rest ended, however many years are written. Hands start at
 * 9 + n / 3, so they fall on ended classes alone. Comments come thirty to a class: class 3 gets n
 * from 60 to 89, fewer than the 200 its question allows.
 */
export default {
  written: [
    rows(
      'live_sessions',
      { aYear: 200 },
      {
        id: one('class'),
        host_id: ANYBODY,
        title: `'Class ' || n`,
        description: text(300),
        starts_at: `at + interval '10 days'`,
        status: `case when n > 8 then 'ended' else 'scheduled' end`,
      },
    ),
    rows(
      'live_comments',
      { aYear: 6000 },
      { session_id: one('class', '1 + n / 30'), author_id: ANYBODY, body: text(60), created_at: 'at' },
    ),
    rows(
      'live_hands',
      { aYear: 300 },
      { session_id: one('class', '9 + n / 3'), user_id: ANYBODY, raised_at: 'at' },
    ),
    rows('live_mutes', { aYear: 20 }, { session_id: one('class'), user_id: ANYBODY }),
    rows(
      'app.live_people',
      { aYear: 4000 },
      { session_id: one('class', '1 + n / 20'), member_id: ANYBODY, state: `'admitted'`, since: 'at' },
    ),
    rows(
      'app.live_invitations',
      { aYear: 200 },
      { host_id: ANYBODY, session_id: one('class'), created_at: 'at' },
    ),
    rows(
      'tav_live_requests',
      { aYear: 150 },
      { user_id: ANYBODY, status: `'approved'`, reason: text(40), created_at: 'at' },
    ),
  ],
  questions: {
    'live classes': {
      ask: 'select * from live_sessions order by starts_at desc, id limit 200',
      because: 'a year of classes, and no more',
    },
    'what was said in a class': {
      ask: `select * from live_comments where session_id = ${one('class', '3')} order by created_at desc, id limit 200`,
    },
    'whether the member may go live': { ask: 'tav_live_start_access()' },
    'their own requests': {
      ask: `select * from tav_live_requests where user_id = ${ME} order by created_at desc limit 1`,
    },
  },
} satisfies Years
