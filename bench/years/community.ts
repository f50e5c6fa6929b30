/*
 * Describes as SQL text what events, families, Home & Abroad, heritage, quarrels and votes leave
 * behind in a town, and what their pages then ask. Nothing here touches the database: each entry
 * of `written` becomes a statement once it is given a number of years. Rows find each other
 * without a lookup, because an id is the hash of a kind and a number, so a row that refers to an
 * event only has to repeat its kind and number. Changing a kind's word or a yearly count in one
 * place therefore means checking the rows that point to it.
 */
import { ANYBODY, ME, one, rows, text, type Years } from '../years.ts'

/**
 * Tables with one row for each person use `n` itself as the member, which includes the one who
 * asks, member 1. Elsewhere `ANYBODY` spreads the rows: n = 1 gives member 38, and n = 5000 gives
 * member 1. Division is in whole numbers, so replies 40 to 79 go to event 2, each from another
 * member. Events start 60 days after they were written, about 2.4 days apart, so some 24 are still
 * to come after any number of years. Polls come every six days and close after seven, which leaves
 * just the newest open. The options cross two series, which `rows` cannot do.
 */
export default {
  written: [
    rows(
      'town_events',
      { aYear: 150 },
      {
        id: one('event'),
        kind: `'meeting'`,
        title: `'Meeting ' || n`,
        starts_at: `at + interval '60 days'`,
        ends_at: `at + interval '60 days 2 hours'`,
        place: text(30),
        details: text(300),
        status: `'published'`,
        created_by: ANYBODY,
      },
    ),
    rows(
      'town_event_rsvps',
      { aYear: 6000 },
      { event_id: one('event', '1 + n / 40'), user_id: ANYBODY, coming_from: `'arkelo'` },
    ),
    rows(
      'family_profiles',
      { aYear: 400 },
      { user_id: `md5('member ' || n)::uuid`, family_surname: `'Name ' || n % 300`, discoverable: 'true' },
    ),
    rows(
      'app.family_names',
      { aYear: 400 },
      {
        member_id: `md5('member ' || n)::uuid`,
        field: '1',
        name: `'name ' || n % 300`,
        filled: `b'1000000000'`,
      },
    ),
    rows(
      'family_relationships',
      { aYear: 100 },
      { requester_id: `md5('member ' || n)::uuid`, relative_id: ANYBODY, status: `'accepted'` },
    ),
    rows(
      'birthday_preferences',
      { aYear: 400 },
      {
        user_id: `md5('member ' || n)::uuid`,
        birth_day: '1 + n % 28',
        birth_month: '1 + n % 12',
        enabled: 'true',
      },
    ),
    rows(
      'app.home_abroad_members',
      { aYear: 400 },
      {
        member_id: `md5('member ' || n)::uuid`,
        enabled: 'true',
        side: `case when n % 2 = 0 then 'arkelo' else 'abroad' end`,
        circle: `(array['education', 'technology', 'enterprise', 'heritage'])[1 + n % 4]`,
        introduction: text(200),
        country: `'Canada'`,
        teach: text(80),
        learn: text(80),
        timezone: `'UTC'`,
        availability: `'flexible'`,
        joined_at: 'at',
        changed_at: 'at',
      },
    ),
    rows(
      'app.home_abroad_messages',
      { aYear: 3000 },
      {
        id: one('circle message'),
        circle: `(array['education', 'technology', 'enterprise', 'heritage'])[1 + n % 4]`,
        author_id: ANYBODY,
        body: text(100),
        created_at: 'at',
        changed_at: 'at',
      },
    ),
    rows('app.home_abroad_reports', { aYear: 10 }, { message_id: one('circle message'), member_id: ANYBODY }),
    rows(
      'app.heritage_entries',
      { aYear: 50 },
      {
        id: one('entry'),
        title: `'Story ' || n`,
        body: text(2500),
        category: `'history'`,
        account_type: `'documented'`,
        source_name: text(60),
        credit: `'Ada'`,
        status: `'published'`,
        author_id: ANYBODY,
        created_at: 'at',
        updated_at: 'at',
      },
    ),
    rows(
      'tav_heritage_bookmarks',
      { aYear: 500 },
      { user_id: ANYBODY, entry_id: one('entry', '1 + n % 50') },
    ),
    rows(
      'tav_heritage_reports',
      { aYear: 10 },
      { user_id: ANYBODY, entry_id: one('entry'), reason: text(40), resolved: 'true' },
    ),
    rows(
      'app.ground_rooms',
      { aYear: 40 },
      {
        id: one('quarrel'),
        kind: `(app.ground_kinds())[1]`,
        created_at: 'at',
        person_a: `case when n % 40 = 0 then ${ME} else ${ANYBODY} end`,
        person_b: `md5('member 4999')::uuid`,
      },
    ),
    rows(
      'app.ground_referrals',
      { aYear: 10 },
      { room_id: one('quarrel'), email: `'elder@example.com'`, created_at: 'at', expires_at: 'at' },
    ),
    rows(
      'app.voting_polls',
      { aYear: 60 },
      {
        id: one('poll'),
        question: `'Question ' || n`,
        owner_id: ANYBODY,
        created_at: 'at',
        closes_at: `at + interval '7 days'`,
      },
    ),
    (years) => `insert into app.voting_options (poll_id, number, label, votes)
      select ${one('poll')}, option, 'Option ' || option, 40 from generate_series(1, ${60 * years}) n, generate_series(1, 3) option`,
    rows(
      'app.voting_votes',
      { aYear: 6000 },
      { poll_id: one('poll', '1 + n / 100'), member_id: ANYBODY, number: '1 + n % 3' },
    ),
    rows(
      'app.voting_reports',
      { aYear: 5 },
      { poll_id: one('poll'), member_id: ANYBODY, reason: `(app.poll_report_reasons())[1]` },
    ),
  ],
  questions: {
    'events to come': {
      ask: `select * from town_events where status = 'published' and ends_at > now() order by starts_at, id`,
    },
    'events that are over': {
      ask: `select * from town_events where status = 'published' and starts_at < now() order by starts_at desc limit 100`,
    },
    'how many come': {
      ask: `select * from town_event_counts(array(select id from town_events where ends_at > now() limit 40))`,
    },
    'where the member goes': {
      ask: `select event_id, coming_from from town_event_rsvps where user_id = ${ME}`,
    },
    'whose birthday it is': { ask: 'select * from birthday_today()' },
    'relatives who may be found': { ask: 'select * from find_family_matches()' },
    'Home & Abroad': { ask: 'home_abroad_data()' },
    'the newest introductions': { ask: 'home_abroad_people()' },
    'introductions that hold a word': {
      ask: `home_abroad_people('zzz')`,
      because: 'looks through all, once somebody has typed',
    },
    'a group of Home & Abroad': {
      ask: `home_abroad_circle('read', 'technology')`,
      because: 'two hundred messages, and who is in the group',
    },
    'the archive': {
      ask: `select id, title, lead, body_length, category, account_type, year, date_note, credit, status, author_id, version from tav_heritage_entries where status = 'published' order by created_at desc, id limit 500`,
      because: 'all of it, as it begins: the timeline and the filters go over the whole',
    },
    'stories that hold a word': {
      ask: `select * from tav_heritage_found('zzz')`,
      because: 'looks through all, once somebody has typed',
    },
    'the member’s quarrels': { ask: `tav_ground('list')` },
    'votes that are open': { ask: `tav_voting('list')` },
  },
} satisfies Years
