/*
 * Times the chat's database calls for one signed-in member of a freshly filled town. The members
 * come first, then the chats, which refer to them by the ids that fillTown derives from their
 * numbers. One group of the member is looked up and stands for the open conversation in several
 * calls. The calls run one after another, so that none of them slows down its neighbour.
 */
import type { Query } from '../platform/ground.ts'
import { openTown, signedIn } from '../tests/backend/town.ts'
import { fillTown, memberId } from './big-town.ts'
import { timeOf } from './questions.ts'
import type { Figure } from './run.ts'

/** What open pages ask of the chat, for a member with 70 conversations in a town of 200,000 messages. */
export async function measureChat(): Promise<Figure[]> {
  const town = await openTown()
  try {
    await town.ground.database.asService(async (query) => {
      await fillTown(query)
      await fillChats(query)
    })
    // Member 1 has 70 conversations through fillChats: direct chats 401 to 460 name it first in
    // their pair, which makes 60, and groups 1 to 10 give it a place each.
    const me = signedIn(memberId(1))
    const [busiest] = await town.sql<{ id: string }>(
      `select id from app.member_groups join app.chat_places on chat_id = id where member_id = $1 limit 1`,
      [memberId(1)],
    )

    const measure = (what: string, call: string) => timeOf(town, me, what, call)
    return [
      await measure('the list of 70 conversations', 'tav_chat_list()'),
      await measure(
        'an open conversation, nothing new',
        `tav_chat_snapshot('group', '${busiest!.id}', now())`,
      ),
      await measure('an open conversation, all 150 messages', `tav_chat_snapshot('group', '${busiest!.id}')`),
      await measure('a look at an open conversation', `tav_chat_seen('group', '${busiest!.id}', false)`),
      await measure('groups and invitations', 'member_group_list()'),
      await measure('tokens and leaders of the week', 'tav_referral_dashboard()'),
    ]
  } finally {
    await town.close()
  }
}

/** 400 groups of 30 with 250 messages each, and 10,000 direct chats with 10 each. The first member is in many. */
async function fillChats(sql: Query): Promise<void> {
  const member = (number: string) => `md5('member ' || (${number}))::uuid`
  const chat = (number: string) => `('50000000-0000-4000-9000-' || lpad((${number})::text, 12, '0'))::uuid`
  // The order matters, as later statements read the rows of earlier ones. A chat without a pair is
  // a group; unnest of null gives no rows, so groups get their places from the two later selects.
  // With `place = 1 + n % 29` one member writes message n, which keeps a group at 250 messages
  // instead of 250 for each place. Message n is n times 17 minutes old: the tenth, at 170 minutes,
  // is still newer than a `seen_at` of three hours ago, the eleventh, at 187, is not.
  for (const statement of [
    `insert into app.chats (id, pair)
     select ${chat('n')}, case when n > 400 then app.pair_of(a, b) end
     from generate_series(1, 10400) n
     cross join lateral (select
       ${member('case when n <= 460 then 1 else 2 + n * 13 % 4790 end')} as a, ${member('5000 - n % 97 - n / 400')} as b) two
     on conflict do nothing`,
    `insert into app.member_groups (id, name, owner_id)
     select id, 'Group ' || right(id::text, 4), ${member('5')} from app.chats where pair is null`,
    `insert into app.chat_places (chat_id, member_id, status)
     select id, person, 'joined' from app.chats, unnest(pair) person
     union
     select ${chat('n')}, ${member('1 + n * 31 % 4900 + place')}, 'joined' from generate_series(1, 400) n, generate_series(1, 29) place
     union
     select ${chat('n')}, ${member('1')}, 'joined' from generate_series(1, 10) n`,
    `insert into app.messages (chat_id, author_id, body, created_at, changed_at)
     select chat_id, member_id, 'Message number ' || n || ' of a long conversation', at, at
     from (
       select chat_id, member_id, row_number() over (partition by chat_id) as place, pair is null as is_group
       from app.chat_places join app.chats on id = chat_id
     ) places, generate_series(1, 250) n
     cross join lateral (select now() - n * interval '17 minutes' as at) sent
     where n <= case when is_group then 250 else 10 end
       and place = 1 + n % case when is_group then 29 else 2 end`,
    `update app.chats set last_at = latest, changed_at = latest
     from (select chat_id, max(created_at) as latest from app.messages group by chat_id) written where id = chat_id`,
    // Most of it was read some hours ago.
    `update app.chat_places set seen_at = now() - interval '3 hours' where true`,
    'analyze',
  ])
    await sql(statement)
}
