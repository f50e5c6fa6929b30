/*
 * Writes the conversations, groups, rooms, calls, notices and mail of a town, then asks what the
 * chat pages and the bell ask. Plain tables go through rows; where a row depends on what another
 * table already holds, or one number must give several rows, a function of years returns the whole
 * insert. The entries of written lean on the ones before them: places are read from the chats,
 * room sizes from the memberships, and reports from the room messages. Several inserts skip
 * conflicts, so a repeated pair or membership does not stop the filling.
 */
import { ANYBODY, ME, one, rows, text, type Years } from '../years.ts'

/**
 * Puts the smaller id first, so two members give the same array whichever of them is a or b. Both
 * names come from TWO, which must stand in the same query. There a is a member from 3 to 4002 and
 * b one from 4100 to 4999, so the numbered members are never paired with themselves. For n = 1
 * that is member 16 with member 4101; for n = 100 it is the asking member with member 4200.
 */
const PAIR = `array[least(a, b), greatest(a, b)]`
/** Of each hundred conversations the asking member is in one. */
const TWO = `(select case when n % 100 = 0 then ${ME} else md5('member ' || (3 + n * 13 % 4000))::uuid end as a,
  md5('member ' || (4100 + n % 900))::uuid as b)`

/**
 * The order counts. Places for two are unnested from pair before the groups join app.chats without
 * one; group places follow separately, twenty to a group, where n = 1 seats members 32, 39, 46 and
 * so on. Messages go only to chats 1 to 1000, fifty a year to each, so the opened chat 100 passes
 * its 150 newest after three years. Room membership grows by 300 a year and is capped at 5000,
 * reached in the 17th year. Room messages are dealt round the rooms by n % all_rooms, whatever
 * their number.
 */
export default {
  written: [
    (years) => `insert into app.chats (id, pair, last_at, changed_at)
      select ${one('chat')}, ${PAIR}, now() - n * interval '1 hour', now() - n * interval '1 hour'
      from generate_series(1, ${1000 * years}) n cross join lateral ${TWO} two on conflict do nothing`,
    () => `insert into app.chat_places (chat_id, member_id, status, seen_at)
      select id, person, 'joined', last_at from app.chats, unnest(pair) person on conflict do nothing`,
    rows('app.chats', { aYear: 100 }, { id: one('group'), last_at: 'at', changed_at: 'at' }),
    rows('app.member_groups', { aYear: 100 }, { id: one('group'), name: `'Group ' || n`, owner_id: ANYBODY }),
    (years) => `insert into app.chat_places (chat_id, member_id, status, seen_at)
      select ${one('group')}, md5('member ' || (1 + (n * 31 + place * 7) % 5000))::uuid, 'joined', now() - interval '1 day'
      from generate_series(1, ${100 * years}) n, generate_series(0, 19) place on conflict do nothing`,
    rows(
      'app.messages',
      { aYear: 50_000 },
      {
        id: one('message'),
        chat_id: one('chat', '1 + n % 1000'),
        created_at: 'at',
        changed_at: 'at',
        author_id: `md5('member ' || (4100 + n % 900))::uuid`,
        body: text(60),
      },
    ),
    rows(
      'app.chat_files',
      { aYear: 2000 },
      {
        id: one('file'),
        chat_id: one('chat', '1 + n % 1000'),
        owner_id: ANYBODY,
        name: `'photo.jpg'`,
        mime: `'image/jpeg'`,
        size: '90000',
      },
    ),
    rows('app.message_reports', { aYear: 20 }, { message_id: one('message'), member_id: ANYBODY }),
    (years) => `insert into chat_group_members (group_id, user_id)
      select id, md5('member ' || n)::uuid from chat_groups, generate_series(1, ${Math.min(5000, 300 * years)}) n
      on conflict do nothing`,
    () => `insert into app.room_sizes (group_id, members)
      select group_id, count(*) from chat_group_members group by 1 on conflict do nothing`,
    (years) => `insert into chat_messages (room, author_id, body, created_at)
      select slug, ${ANYBODY}, ${text(60)}, now() - n * interval '15 minutes'
      from generate_series(1, ${30_000 * years}) n
      join (select slug, row_number() over (order by slug) as place, count(*) over () as all_rooms from chat_groups) room
        on place = 1 + n % all_rooms`,
    (years) => `insert into chat_reports (message_id, reporter_id)
      select id, ${ME} from (select id from chat_messages limit ${30 * years}) latest on conflict do nothing`,
    rows('chat_mutes', { aYear: 20 }, { user_id: ANYBODY, until: `at + interval '1 day'` }),
    rows(
      'app.calls',
      { aYear: 1500 },
      {
        id: one('call'),
        chat_id: one('chat', '1 + n % 1000'),
        caller_id: ANYBODY,
        created_at: 'at',
        ended_at: 'at',
      },
    ),
    rows(
      'app.call_people',
      { aYear: 1500 },
      {
        call_id: one('call'),
        member_id: `case when n % 50 = 0 then ${ME} else ${ANYBODY} end`,
        status: `'left'`,
        since: 'at',
        left_at: 'at',
      },
    ),
    // What was read long ago goes by night.
    rows(
      'tav_activity_notifications',
      { once: 40_000 },
      {
        recipient_id: `case when n % 200 = 0 then ${ME} else ${ANYBODY} end`,
        kind: `'comment'`,
        title: text(40),
        thread_id: one('post'),
        created_at: 'at',
        read_at: 'at',
      },
    ),
    rows(
      'tav_chat_notifications',
      { aYear: 4000 },
      {
        recipient_id: ANYBODY,
        kind: `'message'`,
        title: text(30),
        scope: `'direct'`,
        thread_id: one('chat'),
        created_at: 'at',
        read_at: 'at',
      },
    ),
    rows(
      'member_notices',
      { once: 5000 },
      { user_id: ANYBODY, title: text(40), created_at: 'at', read_at: 'at' },
    ),
    rows(
      'push_subscriptions',
      { once: 6000 },
      {
        user_id: ANYBODY,
        endpoint: `'https://push.services.test/' || n`,
        p256dh: `rpad('B', 87, 'x')`,
        auth: `rpad('a', 22, 'a')`,
        want_chat: 'true',
        want_daily: 'true',
      },
    ),
    rows('app.mail_choices', { once: 2000 }, { member_id: ANYBODY }),
    rows(
      'app.mail_outbox',
      { once: 5000 },
      {
        recipient: `'somebody@example.com'`,
        subject: text(40),
        body: text(300),
        created_at: 'at',
        try_at: 'null',
        sent_at: 'at',
      },
    ),
    rows('tav_told', { once: 5000 }, { member_id: `md5('member ' || n)::uuid`, topics: `'{"chat": 0.5}'` }),
  ],
  questions: {
    'the list of conversations': { ask: 'tav_chat_list()' },
    'what is new in the list': { ask: `tav_chat_news(now() - interval '1 minute')` },
    'an open conversation': {
      ask: `tav_chat_snapshot('direct', ${one('chat', '100')})`,
      because: 'its newest 150 messages: in the first year it has fewer',
    },
    'members to write to': { ask: `tav_chat_contacts('ada')`, because: 'compares every member’s name' },
    'groups and invitations': { ask: 'member_group_list()' },
    'the rooms': { ask: 'select * from chat_group_cards()' },
    'messages of a room': {
      ask: `select * from chat_messages where room = (select slug from chat_groups order by slug limit 1) order by created_at desc, id limit 150`,
    },
    'the calls of the last time': { ask: 'tav_call_log()' },
    'calls that ring': { ask: 'tav_call_inbox()' },
    'the number on the bell': { ask: 'tav_inbox_count()' },
    'the inbox': { ask: 'tav_inbox()' },
    'what was told to a page': { ask: 'select topics from tav_told' },
    'members whose chat is paused': {
      ask: 'select user_id, until from chat_mutes where until > now() order by id limit 1000',
      by: 'moderator',
    },
  },
} satisfies Years
