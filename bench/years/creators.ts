/*
 * Describes as SQL text a town's videos, with their views, likes, bookmarks, comments and reports,
 * and the shows of the DJ Booth, then the questions asked of them. The videos set the scale: the
 * tables around them work out a video's number from their own row number, so their yearly counts
 * and divisors belong together.
 */
import { ANYBODY, ME, one, rows, text, type Years } from '../years.ts'

/**
 * Every sixtieth video belongs to the member who asks, ten a year, so that the questions about a
 * creator find something. Views 70 to 139 fall on video 2, each by another member, as `ANYBODY`
 * repeats only after 5000 rows. In a year 40,000 views divided by 70 reach video 572 of 600, and
 * likes by 14 and comments by 7 reach the same one.
 */
export default {
  written: [
    rows(
      'vantu_videos',
      { aYear: 600 },
      {
        id: one('video'),
        creator_id: `case when n % 60 = 0 then ${ME} else ${ANYBODY} end`,
        caption: text(100),
        category: `'culture'`,
        storage_path: `n || '.mp4'`,
        duration_secs: '60',
        width: '720',
        height: '1280',
        size_bytes: '5000000',
        status: `'published'`,
        created_at: 'at',
      },
    ),
    rows(
      'app.video_views',
      { aYear: 40_000 },
      { video_id: one('video', '1 + n / 70'), member_id: ANYBODY, created_at: 'at' },
    ),
    rows('app.video_likes', { aYear: 8000 }, { video_id: one('video', '1 + n / 14'), member_id: ANYBODY }),
    rows('app.video_bookmarks', { aYear: 1000 }, { video_id: one('video', '1 + n / 2'), member_id: ANYBODY }),
    rows(
      'app.video_comments',
      { aYear: 4000 },
      { video_id: one('video', '1 + n / 7'), member_id: ANYBODY, body: text(60), created_at: 'at' },
    ),
    rows(
      'app.video_reports',
      { aYear: 30 },
      {
        video_id: one('video'),
        reporter_id: ANYBODY,
        reason: `'spam'`,
        details: `''`,
        created_at: 'at',
        closed_at: 'at',
      },
    ),
    rows(
      'tav_dj_shows',
      { aYear: 50 },
      { id: one('show'), title: `'Evening songs'`, host_id: ANYBODY, status: `'ended'`, created_at: 'at' },
    ),
    rows(
      'tav_dj_contacts',
      { aYear: 50 },
      { show_id: one('show'), host_id: ANYBODY, dj_name: `'DJ Cocoa'`, phone: `'+234 803 000 0000'` },
    ),
  ],
  questions: {
    'shows of the DJ Booth': { ask: 'tav_dj_list()', by: 'moderator' },
    'videos for the member': { ask: 'select * from vantu_feed_for_you()' },
    'popular videos': { ask: 'select * from vantu_feed_trending()' },
    'a creator’s videos': { ask: `select * from vantu_creator_videos(${ME})` },
    'a creator’s numbers': { ask: 'select * from vantu_creator_stats()' },
  },
} satisfies Years
