/*
 * Lays years of rows under the home board and lists the questions then put to them. Each entry of
 * written gives a table, an amount (aYear or once) and, for each column, an SQL expression that
 * may use n, the row's number, and at, its time. Each question maps a description to SQL, with by
 * for who asks and because for the reason it has much to read.
 */
import { ANYBODY, ME, one, rows, text, type Years } from '../years.ts'

/**
 * Spliced into tav_counts as a subquery, so the forty newest visible threads are picked from
 * whatever the tables hold when the question is asked.
 */
const SHOWN = `array(select id from threads where status = 'visible' order by created_at desc limit 40)`

/**
 * The number n ties the tables together: the repost with n = 3 is of post 3, while the removal
 * with n = 3 is of post 300. The showcase titles must keep their prefix, brackets included,
 * because the last question finds these threads by it.
 */
export default {
  // Posts, comments, likes, follows and views come with the town itself.
  written: [
    rows('tav_post_reposts', { aYear: 2000 }, { user_id: ANYBODY, thread_id: one('post'), created_at: 'at' }),
    rows(
      'replies',
      { once: 1 },
      { id: one('comment'), thread_id: one('post'), author_id: ANYBODY, body: `'Yes'` },
    ),
    rows('tav_taken_down', { aYear: 50 }, { post_id: one('post', 'n * 100'), at: 'at' }),
    rows(
      'threads',
      { aYear: 300 },
      {
        id: one('showcase'),
        author_id: ANYBODY,
        created_at: 'at',
        last_activity_at: 'at',
        title: `'[Arkelo Talent] ' || ${text(20)}`,
        body: `E'Talent: Music\\nBased in: Arkelo\\n\\n' || ${text(600)}`,
      },
    ),
  ],
  questions: {
    'the home board': { ask: 'tav_board()' },
    'the home board, for a visitor': { ask: 'tav_board()', by: 'visitor' },
    'posts, the latest': { ask: 'tav_posts()' },
    'posts, the most liked': { ask: `tav_posts('top')` },
    'posts without a comment': { ask: `tav_posts('unanswered')` },
    'posts of the archive': { ask: `tav_posts('archive')` },
    'posts filtered by two letters': { ask: `tav_posts('latest', 'all', 'ma')` },
    'the archive filtered by a word': {
      ask: `tav_posts('archive', 'all', 'market')`,
      because: 'sifts all that ever held the word',
    },
    'counts of forty posts': { ask: `tav_counts(${SHOWN})` },
    'comments of the liveliest post': {
      ask: `tav_comments(${one('post', '1')})`,
      because: 'a hundred comments with their people',
    },
    'a comment as the change feed asks for it, for each page': {
      ask: `select id from replies where id = ${one('comment', '1')}`,
    },
    'follows, followers and views': { ask: `tav_feed_news('{}', array[${ME}], '{}')` },
    'the search for a common word': { ask: `tav_search('{market}')` },
    'the search for a rare one': { ask: `tav_search('{zzyzx}')` },
    'how many things hold a word': {
      ask: `tav_search_counts('{market}')`,
      because: 'counts the whole past, once somebody looks for all of it',
    },
    'members by their name': { ask: `tav_members('ada')` },
    'the newest tagged posts': {
      ask: `select * from threads where title like '[%' and title ilike '[Arkelo Talent]%' order by created_at desc, id limit 60`,
    },
  },
} satisfies Years
