/*
 * Writes what the staff of the town deal with: bans, reports, the log, sponsors, weekly
 * challenges, prizes, referrals and published pages. The questions then read it as a moderator, a
 * visitor, the site itself or, where by is left out, without naming who asks. Challenges, entries
 * and votes form one chain, in which each table works out the number of its parent from its own n.
 * Months and weeks are counted back from now, so the data keeps its distance from the day on which
 * it is written.
 */
import { ANYBODY, ME, MODERATOR, one, rows, text, type Years } from '../years.ts'

/**
 * Picks the open challenge that closes soonest. The brackets make it a single value, which two
 * questions compare or pass on; with no open challenge it is null, and the list of entries comes
 * back empty. The rows below set starts_on and ends_on but not closes_at, which is left to the
 * table. Challenge 1 starts on this week's Monday and ends six days later, challenge 2 a week
 * earlier, so challenge 1 is the one meant to be found. It also has no confirmed winners yet.
 */
const THIS_WEEK = `(select id from challenges where closes_at > now() order by closes_at limit 1)`

/**
 * Entries and votes number their members with n % 5000 instead of ANYBODY, so the 300 entries or
 * 400 votes of one challenge come from different people. A vote must name an entry of its own
 * challenge: n = 850 votes in challenge 1 + 2 = 3 for entry 1 + 600 + 250 = 851, and 851 / 300
 * puts that entry in challenge 3. Payouts give each month its places once: n = 3, 4 and 5 are
 * places 1, 2 and 3 of two months ago. Reports up to n = 20 stay open, however many years are
 * written.
 */
export default {
  written: [
    () => `insert into admins (user_id) values (${MODERATOR})`,
    () => `insert into staff_roles (user_id, role) values (${MODERATOR}, 'admin')`,
    rows(
      'bans',
      { aYear: 130 },
      { user_id: `md5('member ' || (100 + n))::uuid`, until: `at + interval '7 days'`, reason: text(40) },
    ),
    rows(
      'warnings',
      { aYear: 200 },
      { user_id: ANYBODY, message: text(60), created_at: 'at', seen_at: 'at' },
    ),
    rows(
      'reports',
      { aYear: 400 },
      {
        reporter_id: ANYBODY,
        target_type: `'thread'`,
        target_id: one('post'),
        reason: `'spam'`,
        created_at: 'at',
        resolved_at: `case when n > 20 then at end`,
      },
    ),
    rows(
      'mod_log',
      { aYear: 3000 },
      { actor_id: MODERATOR, action: `'hid a post by'`, target_user: ANYBODY, created_at: 'at' },
    ),
    rows('hosts', { aYear: 10 }, { user_id: `md5('member ' || n)::uuid` }),
    rows(
      'badges',
      { aYear: 120 },
      { month: `(date_trunc('month', now()) - (1 + n / 10) * interval '1 month')::date`, user_id: ANYBODY },
    ),
    rows(
      'sponsors',
      { aYear: 30 },
      {
        id: one('sponsor'),
        name: `'Shop ' || n`,
        starts_on: 'at::date',
        ends_on: 'at::date + 14',
        created_at: 'at',
      },
    ),
    rows('sponsor_clicks', { aYear: 30 }, { sponsor_id: one('sponsor'), clicks: '50' }),
    rows(
      'ad_requests',
      { aYear: 40 },
      {
        business: `'Shop ' || n`,
        contact_name: `'Ada Obi'`,
        phone: `'+2348012345678'`,
        placement: `'banner'`,
        weeks: '2',
        preferred_start: 'at::date',
        status: `'approved'`,
        created_at: 'at',
      },
    ),
    rows(
      'challenges',
      { aYear: 52 },
      {
        id: one('challenge'),
        title: `'Challenge ' || n`,
        description: text(300),
        entry_type: `'text'`,
        starts_on: `date_trunc('week', now())::date - 7 * (n - 1)`,
        ends_on: `date_trunc('week', now())::date - 7 * (n - 1) + 6`,
        winners_confirmed_at: 'case when n > 1 then at end',
      },
    ),
    rows(
      'challenge_entries',
      { aYear: 52 * 300 },
      {
        id: one('contribution'),
        challenge_id: one('challenge', '1 + n / 300'),
        author_id: `md5('member ' || (1 + n % 5000))::uuid`,
        body: text(500),
        created_at: 'at',
      },
    ),
    rows(
      'challenge_votes',
      { aYear: 52 * 400 },
      {
        challenge_id: one('challenge', '1 + n / 400'),
        voter_id: `md5('member ' || (1 + n % 5000))::uuid`,
        entry_id: one('contribution', '1 + n / 400 * 300 + n % 300'),
      },
    ),
    rows(
      'challenge_awards',
      { aYear: 156 },
      { challenge_id: one('challenge', '1 + n / 3'), user_id: ANYBODY, place: '1 + n % 3', points: '30' },
    ),
    rows(
      'prize_runs',
      { aYear: 12 },
      { month: `(date_trunc('month', now()) - n * interval '1 month')::date` },
    ),
    rows(
      'app.payouts',
      { aYear: 36 },
      {
        month: `(date_trunc('month', now()) - (1 + n / 3) * interval '1 month')::date`,
        place: '1 + n % 3',
        amount: '30000',
        user_id: ANYBODY,
        score: '300',
        status: `'paid'`,
      },
    ),
    rows(
      'prize_flags',
      { aYear: 30 },
      {
        user_id: ANYBODY,
        month: `date_trunc('month', at)::date`,
        reason: `'fast_points'`,
        details: text(40),
        created_at: 'at',
        cleared_at: 'at',
      },
    ),
    rows('app.referral_codes', { once: 5000 }, { member_id: `md5('member ' || n)::uuid` }),
    rows(
      'app.referrals',
      { aYear: 500 },
      { invitee_id: `md5('member ' || n)::uuid`, inviter_id: ANYBODY, created_at: 'at' },
    ),
    rows(
      'app.referral_weeks',
      { aYear: 52 },
      { week_start: `date_trunc('week', now())::date - 7 * n`, winner_id: ANYBODY, status: `'paid'` },
    ),
    rows(
      'app.staff_activity',
      { aYear: 2000 },
      { actor_id: MODERATOR, action: text(30), scope: `'content'`, created_at: 'at' },
    ),
    rows(
      'app.opportunities',
      { aYear: 60 },
      {
        id: one('opportunity'),
        name: text(40),
        agency: text(30),
        url: `'https://example.com'`,
        source: text(30),
        category: `'Jobs'`,
        region: `'national'`,
        benefit: text(100),
        who: text(100),
        steps: text(100),
        note: `''`,
        status: `'open'`,
        checked: 'at::date',
        published: 'true',
        created_at: 'at',
      },
    ),
    rows(
      'app.site_pages',
      { aYear: 2 },
      {
        id: one('page'),
        title: `'Page ' || n`,
        body: text(3000),
        link_label: `''`,
        link: `''`,
        published: 'true',
        in_menu: 'true',
      },
    ),
    rows(
      'app.day_counts',
      { once: 20_000 },
      { member_id: ANYBODY, key: `'posts'`, day: 'current_date - n / 1000', count: '1' },
    ),
  ],
  questions: {
    'the register': { ask: 'tav_register()', by: 'moderator' },
    'the register, searched': { ask: `tav_register('00001234')`, by: 'moderator' },
    'one line of the register': { ask: `tav_register(p_members => array[${ME}])`, by: 'moderator' },
    'the activity of a week': {
      ask: `tav_activity(array(select now() - day * interval '1 day' from generate_series(7, 1, -1) day), now() - interval '14 days')`,
      by: 'moderator',
      because: 'every step of the week is a line that a moderator may read',
    },
    'open reports': {
      ask: `select * from reports where resolved_at is null and target_type <> 'question' order by created_at, id limit 1000`,
      by: 'moderator',
    },
    'the moderators’ log': {
      ask: 'select * from mod_log order by created_at desc, id desc limit 50',
      by: 'moderator',
    },
    'the points of a day': {
      ask: 'select * from app.points(current_date - 1, current_date - 1)',
      by: 'site',
      because: 'counted at night, while nobody waits',
    },
    'sponsors of today': {
      ask: 'select * from sponsors where ends_on >= current_date and not paused order by created_at desc, id',
      by: 'visitor',
    },
    'the challenge of the week': {
      ask: `select * from challenges where closes_at > now() - interval '1 day' order by starts_on desc, id limit 10`,
      by: 'visitor',
    },
    'its first entries': {
      ask: `select * from challenge_entries where challenge_id = ${THIS_WEEK} order by created_at, id limit 60`,
    },
    'how many entries it has': { ask: `challenge_entry_count(${THIS_WEEK})` },
    'past challenges': {
      ask: 'select * from challenges order by starts_on desc, id limit 100',
      because: 'two years of them, and no more',
    },
    'who wears a badge': { ask: 'select * from badge_holders()', by: 'visitor' },
    'tokens and leaders of the week': { ask: 'tav_referral_dashboard()' },
    'the prizes of a moderator': { ask: 'select * from prize_payout_list()', by: 'moderator' },
    'the town’s words and pages, unchanged': {
      ask: `tav_site_public_content(tav_site_public_content() ->> 'mark')`,
      by: 'visitor',
    },
    'the member’s own standing': { ask: 'tav_staff_self()' },
  },
} satisfies Years
