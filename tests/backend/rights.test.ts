import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Caller } from '../../platform/ground.ts'
import type { About } from '../../src/core/features/feature.ts'
import { openTown, signedIn, type Town, visitor } from './town.ts'

let town: Town
let people: Record<string, Caller>

// What the statements below speak of.
const post = '10000000-0000-4000-8000-000000000001'
const heldPost = '10000000-0000-4000-8000-000000000002'
const comment = '20000000-0000-4000-8000-000000000001'
const heldComment = '20000000-0000-4000-8000-000000000002'
const commentBelowHeldPost = '20000000-0000-4000-8000-000000000003'
let author: string
let member: string
let suspended: string
let moderator: string
let owner: string
let account: string

beforeAll(async () => {
  town = await openTown()
  author = (await town.member()).id
  member = (await town.member()).id
  suspended = (await town.member()).id
  moderator = (await town.member({ moderator: true })).id
  account = (await town.member({ registered: false })).id
  const newcomer = (await town.member({ photo: false })).id
  owner = (await town.member({ owner: true })).id
  const suspendedModerator = (await town.member({ moderator: true })).id
  people = {
    visitor,
    newcomer: signedIn(newcomer),
    member: signedIn(member),
    author: signedIn(author),
    suspended: signedIn(suspended),
    'suspended moderator': signedIn(suspendedModerator, 'aal2'),
    'moderator without the second step': signedIn(moderator),
    moderator: signedIn(moderator, 'aal2'),
    owner: signedIn(owner, 'aal2'),
  }
  await town.sql(`
    insert into bans (user_id, reason) values ('${suspended}', 'Insults'), ('${suspendedModerator}', 'Insults');
    update profiles set verified = true where id = '${author}';
    insert into threads (id, title, author_id, body, status) values
      ('${post}', 'Market day', '${author}', 'Yams are cheap today', 'visible'),
      ('${heldPost}', 'Waiting', '${author}', 'For a moderator', 'held');
    insert into replies (id, thread_id, author_id, body, status) values
      ('${comment}', '${post}', '${author}', 'Come early', 'visible'),
      ('${heldComment}', '${post}', '${author}', 'Waiting', 'held'),
      ('${commentBelowHeldPost}', '${heldPost}', '${member}', 'Seen by the author and me', 'visible');
    insert into likes (thread_id, user_id) values ('${post}', '${suspended}');
    insert into warnings (user_id, message) values ('${suspended}', 'Be kind');
    insert into mod_log (action) values ('looked');
    insert into reports (reporter_id, target_type, target_id, reason) values ('${member}', 'thread', '${post}', 'spam');
    insert into storage.objects (bucket_id, name) values ('photos', '${author}/picture1.jpg');`)
})
afterAll(() => town.close())

const everyone =
  'visitor, newcomer, member, author, suspended, suspended moderator, moderator without the second step, moderator, owner'
const signedInPeople = everyone.replace('visitor, ', '')
const writers = 'member, author, moderator without the second step, moderator, owner'
const moderators = 'moderator, owner'

/** What is done, the statement that does it, and everybody who may. All others are refused. */
const rights: [what: string, statement: () => string, who: string][] = [
  ['read a post', () => `select from threads where id = '${post}'`, everyone],
  ['read a held post', () => `select from threads where id = '${heldPost}'`, `author, ${moderators}`],
  [
    'publish a post',
    () => `insert into threads (title, body) values ('Daily update', 'Good morning') returning *`,
    writers,
  ],
  [
    'publish in the name of another member',
    () => `insert into threads (title, body, author_id) values ('Hello', 'Hello', '${author}') returning *`,
    '',
  ],
  ['pin a post', () => `update threads set pinned = true where id = '${post}' returning id`, moderators],
  ['hide a post', () => `update threads set status = 'hidden' where id = '${post}' returning id`, moderators],
  ['change the text of a post', () => `select tav_edit_update('${post}', 'Yams are dear')`, 'author'],
  ['change a text past the edit function', () => `update threads set body = 'x' where true returning id`, ''],
  ['delete a post', () => `delete from threads where id = '${post}' returning id`, `author, ${moderators}`],

  ['read a comment', () => `select from replies where id = '${comment}'`, everyone],
  ['read a held comment', () => `select from replies where id = '${heldComment}'`, `author, ${moderators}`],
  [
    'read a comment below a held post',
    () => `select from replies where id = '${commentBelowHeldPost}'`,
    `member, author, ${moderators}`,
  ],
  [
    'comment',
    () => `insert into replies (thread_id, body) values ('${post}', 'Thank you') returning *`,
    writers,
  ],
  [
    'delete a comment',
    () => `delete from replies where id = '${comment}' returning id`,
    `author, ${moderators}`,
  ],
  ['read who likes a post', () => `select user_id from likes where thread_id = '${post}'`, signedInPeople],
  [
    'read how many like a post',
    () => `select where tav_counts(array['${post}'::uuid]) -> 'likes' ->> '${post}' = '1'`,
    everyone,
  ],
  ['like', () => `insert into likes (thread_id) values ('${post}') returning *`, writers],
  ['take a like back', () => `delete from likes where thread_id = '${post}' returning *`, 'suspended'],
  ['repost', () => `select tav_repost('${post}', false)`, writers],
  ['follow a member', () => `select tav_follow_action('${suspended}', 'request')`, writers],

  ['read public profiles', () => `select from profiles where id = '${author}'`, everyone],
  [
    'read the private details of a member',
    () => `select from members where user_id = '${author}'`,
    `author, ${moderators}`,
  ],
  [
    'change the quarter on a profile',
    () => `update profiles set area = 'Ferun' where id = '${author}' returning id`,
    'author',
  ],
  [
    'take a photo away',
    () => `update profiles set avatar_path = null where id = '${author}' returning id`,
    `author, ${moderators}`,
  ],
  [
    'change the verified mark',
    () => `update profiles set verified = false where id = '${author}' returning id`,
    moderators,
  ],
  [
    'change the quarter beside one’s own posts',
    () => `update profiles set area = 'Ferun' where id = auth.uid() returning id`,
    signedInPeople.replace('suspended, suspended moderator, ', ''),
  ],
  [
    'save one’s own profile as it is',
    () => `insert into profiles (id, display_name, area, interests)
           select id, display_name, area, '{Sports}' from profiles where id = auth.uid()
           on conflict (id) do update set display_name = excluded.display_name, area = excluded.area,
             interests = excluded.interests returning id`,
    signedInPeople,
  ],
  [
    'make the list of members heavy with interests',
    () =>
      `update profiles set interests = array_fill('Sports'::text, '{9}') where id = auth.uid() returning id`,
    '',
  ],
  [
    'hand a profile to another account',
    () => `update profiles set id = '${account}', avatar_path = null where id = auth.uid() returning id`,
    '',
  ],
  ['delete a profile', () => `delete from profiles where id = '${author}' returning id`, 'author'],

  [
    'report',
    () => `insert into reports (target_type, target_id, reason) values ('reply', '${comment}', 'insult')`,
    signedInPeople,
  ],
  ['read reports', () => `select from reports`, moderators],
  ['close a report', () => `update reports set resolved_at = now() where true returning id`, moderators],
  [
    'close a report in another’s name',
    () => `update reports set resolved_by = '${member}' where true returning id`,
    '',
  ],
  [
    'suspend a member',
    () => `insert into bans (user_id, until, reason) values ('${member}', now() + interval '1 day', '')
           on conflict (user_id) do update set until = excluded.until returning id`,
    moderators,
  ],
  [
    'lift a suspension',
    () => `delete from bans where user_id = '${suspended}' returning user_id`,
    moderators,
  ],
  ['read a suspension', () => `select from bans`, `suspended, suspended moderator, ${moderators}`],
  [
    'warn a member',
    () => `insert into warnings (user_id, message) values ('${member}', 'Be kind')`,
    moderators,
  ],
  ['acknowledge a warning', () => `update warnings set seen_at = now() where true returning id`, 'suspended'],
  ['suspend a moderator', () => `insert into bans (user_id) values ('${moderator}')`, 'owner'],
  ['suspend the owner', () => `insert into bans (user_id) values ('${owner}')`, ''],
  ['make a moderator', () => `insert into admins (user_id) values ('${author}')`, 'owner'],
  [
    'remove a moderator',
    () => `delete from admins where user_id = '${moderator}' returning user_id`,
    'owner',
  ],
  [
    'make an admin',
    () => `insert into staff_roles (user_id, role) values ('${moderator}', 'admin') returning user_id`,
    'owner',
  ],
  [
    'learn of one’s own moderator row',
    () => `select from admins where user_id = '${moderator}'`,
    `moderator without the second step, ${moderators}`,
  ],
  ['make a host', () => `insert into hosts values ('${author}') returning user_id`, moderators],
  [
    'make a host of somebody not verified',
    () => `insert into hosts values ('${member}') returning user_id`,
    '',
  ],
  ['add a word to the filter', () => `insert into blocked_words values ('rascal')`, moderators],
  ['read the word filter', () => `select from blocked_words`, moderators],
  ['award badges', () => `select award_monthly_badges()`, moderators],
  ['read the moderator log', () => `select from mod_log`, moderators],
  ['write the moderator log', () => `insert into mod_log (action) values ('saw nothing')`, ''],
  ['change the moderator log', () => `update mod_log set action = 'saw nothing' where true returning id`, ''],
  ['empty the moderator log', () => `delete from mod_log where true returning id`, ''],
  ['write the log through its helper', () => `select app.log_action('saw nothing', null, null)`, ''],
  ['name the owner', () => `select app.set_owner('${member}')`, ''],

  [
    'put a picture into another member’s folder',
    () => `insert into storage.objects (bucket_id, name) values ('photos', '${author}/picture2.jpg')`,
    'author',
  ],
  [
    'store a picture for everybody to see',
    () => `insert into storage.objects (bucket_id, name) values ('photos', auth.uid() || '/picture2.jpg')`,
    writers,
  ],
  [
    'store the photo that completes a registration',
    () =>
      `insert into storage.objects (bucket_id, name) values ('photos', auth.uid() || '/avatar-123456.webp')`,
    `newcomer, ${writers}`,
  ],
  [
    'put a page with script beside the pictures',
    () => `insert into storage.objects (bucket_id, name) values ('photos', '${author}/picture2.html')`,
    '',
  ],
  [
    'find a picture to remove it',
    () => `select from storage.objects where name = '${author}/picture1.jpg'`,
    `author, ${moderators}`,
  ],
]

/** What is refused, the statement, and the members whom it must treat alike. */
const secrets: [what: string, statement: string, about: string[]][] = [
  [
    'a photo for another member tells who is under 18',
    `insert into profiles (id, display_name, avatar_path)
     select id, display_name, id || '/avatar-' || repeat('0', 32) || '.webp' from profiles where id = $1`,
    ['grown-up', 'child'],
  ],
  [
    'a name for another member tells their middle name',
    `insert into profiles (id, display_name) values ($1, 'Mary Ann O.')`,
    ['grown-up', 'Mary Ann'],
  ],
  [
    'a warning tells who moderates',
    `insert into warnings (user_id, message) values ($1, 'Hello')`,
    ['grown-up', 'moderator', 'owner'],
  ],
  [
    'a suspension tells who moderates',
    `insert into bans (user_id) values ($1)`,
    ['grown-up', 'moderator', 'owner'],
  ],
]

test.each(secrets)('no refusal of %s', async (_, statement, about) => {
  const ids: Record<string, string> = {
    'grown-up': author,
    child: (await town.member({ born: `${new Date().getFullYear() - 15}-01-01` })).id,
    'Mary Ann': (await town.member({ firstName: 'Mary', surname: 'Ann Obi' })).id,
    moderator,
    owner: people.owner!.claims.sub as string,
  }
  const answers = await Promise.all(about.map((who) => town.try(people.member!, statement, [ids[who]])))
  expect(answers[0]).toBeTypeOf('string')
  expect(new Set(answers)).toHaveLength(1)
})

test.each(rights)('%s', async (_, statement, who) => {
  expect(await town.whoMay(people, statement())).toBe(who)
})

// The change feed would send them an empty message for each change.
test('visitors’ pages listen only to tables that visitors may read', async () => {
  const abouts = import.meta.glob<{ default: About }>('../../src/**/about.ts', { eager: true })
  const heard = Object.values(abouts)
    .filter(({ default: about }) => about.watchFor === 'everybody')
    .flatMap(({ default: { hears = {}, hearsAsMember = [] } }) =>
      Object.values(hears)
        .flat()
        .filter((table) => !hearsAsMember.includes(table)),
    )
  expect(heard).toContain('tav_calendar_news')
  expect(
    await town.sql(
      `select name from unnest($1::text[]) name where not has_any_column_privilege('anon', name, 'select')`,
      [heard],
    ),
  ).toEqual([])
})
