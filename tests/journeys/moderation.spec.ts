import type { Page, Route } from '@playwright/test'
import { expectAccessible } from '../support/accessible.ts'
import { fetchedCode } from '../support/fetched-code.ts'
import { untilAnswered, untilHearing } from '../support/hearing.ts'
import { openTools } from '../support/moderator-tools.ts'
import { said } from '../support/said.ts'
import { shot } from '../support/shot.ts'
import { expect, type JourneyTown, type Member, test } from '../support/town.ts'

const publish = async (town: JourneyTown, author: Member, body: string) => {
  const [post] = await town.sql(
    'insert into threads (title, body, author_id) values ($1, $1, $2) returning id',
    [body, author.id],
  )
  return (post as { id: string }).id
}

const say = async (town: JourneyTown, author: Member, post: string, body: string) =>
  town.sql('insert into replies (thread_id, body, author_id) values ($1, $2, $3)', [post, body, author.id])

/** The moderator's tools in the header's menu, which stays open. */
async function openReview(page: Page) {
  await page.goto('/')
  const tools = await openTools(page)
  await tools.getByRole('button', { name: /^Reports & review/ }).click()
  await expect(page.getByRole('heading', { name: 'Reports & review' })).toBeVisible()
}

async function openMembers(page: Page) {
  await page.goto('/')
  const tools = await openTools(page)
  await tools.getByRole('button', { name: /^Members/ }).click()
  await expect(page.getByRole('heading', { name: 'Registered members' })).toBeVisible()
  // Its styles come with it, not with the panel in which members sign in.
  await expect(page.locator('#membersView')).toHaveCSS('display', 'grid')
}

const rowOf = (page: Page, member: Member) => page.getByRole('row').filter({ hasText: member.fullName })
const item = (page: Page, text: string) => page.getByRole('article').filter({ hasText: text })

test('a post is reported from its menu on the home page', async ({ town, memberPage }) => {
  await publish(town, await town.member(), 'My cousin doubles your money')
  const page = await memberPage(await town.member())
  await page.goto('/')
  const card = item(page, 'doubles your money')
  await card.getByLabel('Post options').click()
  await card.getByRole('button', { name: 'Report bad language or sexual content' }).click()
  await expect(page.getByRole('heading', { name: 'Report this post' })).toBeVisible()
  await expect(page.getByLabel('Reason')).toBeFocused()
})

test('a reported comment reaches an open moderator page, is hidden and leaves the list', async ({
  town,
  memberPage,
  faults,
}) => {
  // Reporting twice is refused by the database, which the page reads as "already reported".
  faults.expect(/status of 409 .*reports/)
  const rude = await town.member({ surname: 'Rude' })
  const post = await publish(town, await town.member(), 'Who has seen my goat?')
  await say(town, rude, post, 'Your goat is better off without you.')
  // What others have left for the moderators would be counted too.
  await town.sql(`
    update reports set resolved_at = now() where resolved_at is null;
    update threads set status = 'hidden' where status = 'held';
    update replies set status = 'hidden' where status = 'held';
    update challenge_entries set status = 'hidden' where status = 'held'`)
  const moderator = await memberPage(await town.member({ moderator: true }))
  await moderator.goto('/')
  const tools = await openTools(moderator)
  const entry = tools.getByRole('button', { name: /^Reports & review/ })
  await untilHearing(moderator)

  const member = await memberPage(await town.member())
  await member.goto(`/#post-${post}`)
  const comment = member.getByRole('article').filter({ hasText: 'better off' }).last()
  const report = async () => {
    await comment.getByRole('button', { name: 'Report', exact: true }).click()
    await expect(member.getByLabel('Reason')).toBeFocused()
    await member.getByRole('button', { name: 'Send report' }).click()
  }
  await member.getByRole('button', { name: 'Report', exact: true }).first().click()
  await expect(member.getByRole('heading', { name: 'Report this post' })).toBeVisible()
  await comment.getByRole('button', { name: 'Report', exact: true }).click()
  await expect(member.getByRole('heading', { name: 'Report this post' })).toBeHidden()
  await member.getByPlaceholder(/^Anything the moderators/).fill('He says this to everybody.')
  await expectAccessible(member, '#threadView')
  await report()
  await expect(said(member)).toHaveText('Thanks. A moderator will review it.')
  await expect(entry).toHaveText(/review\s*1$/)
  await report()
  await expect(said(member)).toHaveText('You already reported this. A moderator will look at it.')

  await entry.click()
  const reported = item(moderator, 'better off')
  await expect(reported).toContainText('Bad language / bullying')
  await expect(reported).toContainText('He says this to everybody.')
  await expectAccessible(moderator, '#reviewView')
  await reported.getByRole('button', { name: 'Hide' }).click()
  await expect(said(moderator)).toHaveText('Hidden from members')
  await expect(reported).toBeHidden()
  await member.reload()
  await expect(member.getByText('No comments yet')).toBeVisible()
})

test('a post with a filtered word waits until a moderator approves it', async ({ town, memberPage }) => {
  const author = await memberPage(await town.member())
  await author.goto('/')
  await author.getByRole('button', { name: '+ Share a post' }).click()
  await author.getByRole('textbox', { name: 'Details' }).fill('Only an idiot sells yams in June.')
  await author.getByRole('button', { name: 'Publish post' }).click()
  await expect(author.getByText('Your post is waiting for a moderator to check it.').first()).toBeVisible()

  const neighbour = await memberPage(await town.member())
  await neighbour.goto('/')
  await expect(neighbour.getByText('Latest posts')).toBeVisible()
  await untilHearing(neighbour)
  const unseen = await neighbour.evaluate(async () => {
    const { data } = await window.TavroCommunity.client!.from('threads')
      .select('id')
      .like('body', '%yams in June%')
    return data
  })
  expect(unseen).toEqual([])

  const moderator = await memberPage(await town.member({ moderator: true }))
  await openReview(moderator)
  await item(moderator, 'yams in June').getByRole('button', { name: 'Open' }).click()
  await moderator.getByRole('button', { name: '← Reports & review' }).click()
  await item(moderator, 'yams in June').getByRole('button', { name: 'Approve' }).press('Enter')
  await expect(said(moderator)).toHaveText('Approved. Everyone can see it now.')
  await expect(item(moderator, 'yams in June')).toBeHidden()
  await expect(moderator.locator('#reviewView button:focus')).toHaveCount(1)
  await expect(neighbour.getByText('yams in June').first()).toBeVisible()
})

test('what its author changes in the instant of the approval is not published', async ({
  town,
  memberPage,
}) => {
  const author = await town.member()
  const [post] = await town.sql<{ id: string }>(
    `insert into threads (title, body, images, author_id, status)
     values ('Goats', 'Call 0803 123 4567', array[$1 || '/avatar-' || replace($1, '-', '') || '.webp'], $1::uuid, 'held') returning id`,
    [author.id],
  )
  const moderator = await memberPage(await town.member({ moderator: true }))
  await openReview(moderator)
  const waiting = item(moderator, 'Goats')
  await expect(waiting.getByRole('button', { name: 'Open photo' })).toBeVisible()
  await moderator.route(/\/threads\?/, async (route) => {
    if (route.request().method() === 'PATCH')
      await town.as(author, `select tav_edit_update($1, 'You are all idiots')`, [post!.id])
    await route.continue()
  })
  await waiting.getByRole('button', { name: 'Approve' }).click()
  await expect(said(moderator)).toHaveText(
    'This was changed a moment ago. Read it again before you approve it.',
  )
  await expect(waiting).toContainText('You are all idiots')
  expect(await town.sql('select status from threads where id = $1', [post!.id])).toEqual([{ status: 'held' }])
  await moderator.unroute(/\/threads\?/)
  await waiting.getByRole('button', { name: 'Approve' }).click()
  await expect(said(moderator)).toHaveText('Approved. Everyone can see it now.')
})

test('an entry to the weekly challenge that the filter holds back waits beside the posts, and its number shows', async ({
  town,
  memberPage,
}) => {
  const moderator = await memberPage(await town.member({ moderator: true }))
  await moderator.goto('/')
  await expect(moderator.getByText('Latest posts')).toBeVisible()
  await untilHearing(moderator)
  const author = await town.member()
  await town.sql(`
    insert into challenges (id, title, entry_type, starts_on, ends_on)
      values ('96000000-0000-4000-8000-000000000001', 'Market story', 'text', '2026-11-02', '2026-11-08');
    insert into challenge_entries (challenge_id, author_id, body, status)
      values ('96000000-0000-4000-8000-000000000001', '${author.id}', 'The idiot who sold me yams', 'held')`)
  await moderator.getByRole('button', { name: 'Open categories' }).click()
  const fold = moderator.locator('#mobileCategoryPanel summary')
  await expect(fold).toContainText(/Moderator tools\s*\d+ waiting/)
  await fold.click()
  await moderator.locator('#mobileCategoryPanel').getByRole('button', { name: 'Reports & review' }).click()
  const entry = item(moderator, 'sold me yams')
  await shot(moderator, 'moderation-held-entry')
  await entry.getByRole('button', { name: 'Approve' }).click()
  await expect(said(moderator)).toHaveText('Entry approved')
  await expect(entry).toBeHidden()
})

test('a suspension shows on the open page, stops page and database, and can be lifted', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/status of 400 .*replies/)
  const loud = await town.member({ surname: 'Loud' })
  const post = await publish(town, await town.member(), 'The market opens at six.')
  const member = await memberPage(loud)
  await member.goto(`/#post-${post}`)
  await expect(member.getByLabel('Add a comment')).toBeVisible()
  await untilHearing(member)

  const moderator = await memberPage(await town.member({ moderator: true }))
  await openMembers(moderator)
  await rowOf(moderator, loud).getByRole('button', { name: 'Suspend' }).click()
  await expect(moderator.getByLabel('Reason')).toBeFocused()
  await expect(moderator.getByLabel('How long')).toHaveValue('168')
  await moderator.getByLabel('How long').selectOption('1 day')
  await moderator.getByLabel('Reason').fill('Shouting at the elders')
  await expectAccessible(moderator, '#modPanel')
  await moderator.getByRole('button', { name: 'Suspend account' }).click()
  await expect(said(moderator)).toHaveText(`${loud.name} is suspended`)
  const [ban] = await town.sql(
    'select until - now() as left, banned_by is not null as signed from bans where user_id = $1',
    [loud.id],
  )
  expect(ban).toMatchObject({ signed: true })

  await expect(
    member.getByText(/^Your account is suspended until .* Reason: Shouting at the elders$/),
  ).toBeVisible()
  await member.getByLabel('Add a comment').fill('Six is too early!')
  await member.getByRole('button', { name: 'Post comment' }).click()
  await expect(said(member)).toHaveText('Your account is suspended, so you can read but not post.')
  const comment = () =>
    member.evaluate(async (post) => {
      const { error } = await window.TavroCommunity.client!.from('replies').insert({
        thread_id: post,
        body: 'Six!',
      })
      return error?.message
    }, post)
  expect(await comment()).toBe('Your account is suspended, so you can read but not post.')

  await rowOf(moderator, loud).getByRole('button', { name: 'Lift suspension' }).click()
  await expect(said(moderator)).toHaveText(`${loud.name}'s suspension has been lifted`)
  await expect(member.getByText(/^Your account is suspended until/)).toBeHidden()
  expect(await comment()).toBeUndefined()
})

test('reports that could not be read are not shown as none', async ({ town, memberPage, faults }) => {
  faults.expect(/status of 500/)
  const rude = await town.member({ surname: 'Unread' })
  await town.sql(
    "insert into reports (reporter_id, target_type, target_id, reason) values ($1, 'member', $2, 'scam')",
    [(await town.member()).id, rude.id],
  )
  const page = await memberPage(await town.member({ moderator: true }))
  await page.route('**/rest/v1/reports*', (route) => route.fulfill({ status: 500, json: {} }))
  await openReview(page)
  await expect(page.getByRole('alert').filter({ hasText: 'could not be loaded' })).toBeVisible()
  await expect(page.getByText('No open reports.')).toBeHidden()

  await page.unroute('**/rest/v1/reports*')
  await page.getByRole('button', { name: 'Try again' }).click()
  const reported = item(page, rude.name).filter({ hasText: 'Scam or fraud' })
  await reported.getByRole('button', { name: 'Dismiss report' }).first().click()
  await expect(said(page)).toHaveText('Report dismissed')
  await expect(page.getByRole('alert').filter({ hasText: 'could not be loaded' })).toBeHidden()
})

test('what somebody reports in the instant of a dismissal is not dismissed with it', async ({
  town,
  memberPage,
}) => {
  const [girl, boy, man] = [
    await town.member(),
    await town.member(),
    await town.member({ surname: 'Waiting' }),
  ]
  const report = (who: typeof girl, words: string) =>
    town.as(
      who,
      `insert into reports (target_type, target_id, reason, details) values ('member', $1, 'threat', $2)`,
      [man.id, words],
    )
  await report(girl, 'He calls me names')
  const page = await memberPage(await town.member({ moderator: true }))
  await openReview(page)
  await page.route('**/rest/v1/reports*', async (route) => {
    if (route.request().method() === 'PATCH') await report(boy, 'He waits after school')
    await route.continue()
  })
  await item(page, 'He calls me names').getByRole('button', { name: 'Dismiss report' }).click()
  await expect(said(page)).toHaveText('Somebody has reported this once more.')
  await expect(item(page, 'He waits after school')).toBeVisible()
  await expect(page.getByText('He calls me names')).toBeHidden()
})

test('a warning reaches the open page and waits until it is understood', async ({ town, memberPage }) => {
  const ada = await town.member({ surname: 'Warned' })
  await town.sql("insert into warnings (user_id, message) values ($1, 'Be kind to visitors.')", [ada.id])
  const member = await memberPage(ada)
  await member.goto('/')
  await expect(member.getByText('“Be kind to visitors.”')).toBeVisible()
  await untilHearing(member)

  const moderator = await memberPage(await town.member({ moderator: true }))
  await openMembers(moderator)
  await rowOf(moderator, ada).getByRole('button', { name: 'Warn' }).click()
  const message = moderator.getByLabel('Warning message')
  await expect(message).toHaveValue('Please keep to the Community rules: ')
  await message.fill('x')
  await moderator.getByRole('button', { name: 'Send warning' }).click()
  await expect(moderator.locator('#modErr')).toHaveText('Write the warning message.')
  await message.fill('No phone numbers in posts.')
  await moderator.getByRole('button', { name: 'Send warning' }).click()
  await expect(said(moderator)).toHaveText(`Warning sent to ${ada.name}`)

  await member.getByRole('button', { name: 'I understand' }).click()
  await expect(member.getByText('“No phone numbers in posts.”')).toBeVisible()
  await member.getByRole('button', { name: 'I understand' }).click()
  await expect(member.getByText('A moderator has sent you a warning')).toBeHidden()
  const unseen = () => town.sql('select from warnings where user_id = $1 and seen_at is null', [ada.id])
  await expect.poll(unseen).toEqual([])
  await member.reload()
  await expect(member.getByText('Latest posts')).toBeVisible()
  await expect(member.getByText('A moderator has sent you a warning')).toBeHidden()
})

test('what moderators do stands in a log that nobody can write', async ({ town, memberPage, faults }) => {
  faults.expect(/status of (400|403) .*(admins|hosts|mod_log)/)
  const ada = await town.member({ surname: 'Logged' })
  const kunle = await town.member({ moderator: true })
  await town.sql(`insert into staff_roles (user_id, role) values ($1, 'admin')`, [kunle.id])
  const moderator = await memberPage(kunle)
  moderator.on('dialog', (dialog) => dialog.accept())
  await openMembers(moderator)
  const press = async (name: string, answer: string) => {
    await rowOf(moderator, ada).getByRole('button', { name, exact: true }).click()
    await expect(said(moderator)).toHaveText(answer)
  }
  await press('Make host', 'Only verified members aged 18+ can be hosts.')
  await press('Verify', `${ada.name} is now verified`)
  await press('Make host', `${ada.name} can now schedule and host Tavro Live classes`)
  await press('Remove photo', `${ada.name}'s profile photo has been removed`)
  // Full roles are the owner's to give.
  await expect(rowOf(moderator, ada).getByRole('button', { name: 'Make moderator' })).toHaveCount(0)
  await moderator.route('**/rest/v1/profiles*', (route) => route.abort())
  faults.expect(/ERR_FAILED/)
  await press('Unverify', 'That did not work. Check your connection and try again.')
  await moderator.unroute('**/rest/v1/profiles*')

  const owner = await memberPage(await town.member({ owner: true, firstName: 'Folake' }))
  await town.sql(
    "update profiles set avatar_path = id || '/avatar-' || repeat('0', 32) || '.webp' where id = $1",
    [ada.id],
  )
  await openMembers(owner)
  await rowOf(owner, ada).getByRole('button', { name: 'Make moderator' }).click()
  await expect(said(owner)).toContainText(`${ada.name} is now a moderator. Their tools unlock`)
  await expect(rowOf(owner, ada).getByRole('button', { name: 'Make admin' })).toBeVisible()
  await openMembers(moderator)
  await expect(rowOf(moderator, ada)).toContainText('Moderator')
  await expect(rowOf(moderator, ada).getByRole('button', { name: 'Make admin' })).toHaveCount(0)

  await openReview(moderator)
  const word = moderator.getByPlaceholder('Add a word or phrase')
  await word.fill('  Cursed  GOAT ')
  await word.press('Enter')
  await moderator.getByRole('button', { name: 'Remove cursed goat' }).click()
  await expect(moderator.getByRole('button', { name: 'Remove cursed goat' })).toBeHidden()
  const log = moderator.locator('#revLog li')
  for (const line of [
    `${kunle.name} removed a word from the filter`,
    `${kunle.name} added a word to the filter`,
    `Folake O. made a moderator of ${ada.name}`,
    `${kunle.name} removed the photo of ${ada.name}`,
    `${kunle.name} made a host of ${ada.name}`,
    `${kunle.name} verified ${ada.name}`,
  ]) {
    await expect(log.filter({ hasText: line }).filter({ hasText: 'just now' })).toHaveCount(1)
  }

  const entries = () => town.sql('select id, actor_id, action from mod_log order by id')
  const before = await entries()
  const refused = await moderator.evaluate(async () => {
    const log = () => window.TavroCommunity.client!.from('mod_log')
    const answers = await Promise.all([
      log().insert({ action: 'forgot' }),
      log().update({ action: 'forgot' }).gt('id', 0),
      log().delete().gt('id', 0),
    ])
    return answers.map((answer) => answer.error?.code)
  })
  expect(refused).toEqual(['42501', '42501', '42501'])
  expect(await entries()).toEqual(before)
})

test('"Delete my details" takes profile, details and files, and leaves the posts', async ({
  town,
  memberPage,
  faults,
}) => {
  // Until the sign-out has come, the page may still ask for the chats of a member without a profile.
  faults.expect(/status of 400 .*rpc\/(tav_call|tav_chat|member_group)/)
  const ada = await town.member()
  const post = await publish(town, ada, 'The road to Meleku is open.')
  const page = await memberPage(ada)
  await page.goto('/')
  await expect(page.getByRole('heading', { name: 'Ẹ káàbọ̀' })).toBeVisible()
  const [film, picture] = [`review/${ada.id}/${'0'.repeat(32)}.mp4`, `${ada.id}/market.jpg`]
  await page.evaluate(
    async ([film, picture]) => {
      const { storage } = window.TavroCommunity.client!
      const canvas = new OffscreenCanvas(9, 9)
      canvas.getContext('2d')
      const photo = await canvas.convertToBlob({ type: 'image/jpeg' })
      await storage.from('creator-review').upload(film!, new Blob(['…'], { type: 'video/mp4' }))
      await storage.from('photos').upload(picture!, photo)
    },
    [film, picture],
  )
  await town.sql('update threads set images = array[$1] where id::text = $2', [picture, post])
  await page.evaluate(() => window.TavroCommunity.signIn())
  const ask = page.locator('#regExtra').getByRole('button', { name: 'Delete my details' })
  await ask.click()
  await page.getByRole('button', { name: 'Keep', exact: true }).click()
  await expect(page.locator('#deleteMeConfirm')).toBeHidden()
  await ask.click()
  const left = async () =>
    (
      await town.sql(
        `select (select count(*) from profiles where id::text = $1) as profiles,
           (select count(*) from members where user_id::text = $1) as details,
           array(select bucket_id from storage.objects where owner_id = $1 order by name) as files,
           (select count(*) from threads where author_id::text = $1) as posts,
           (select count(*) from auth.users where id::text = $1) as accounts`,
        [ada.id],
      )
    )[0]
  expect(await left()).toEqual({
    profiles: 1,
    details: 1,
    files: ['photos', 'photos', 'creator-review'],
    posts: 1,
    accounts: 1,
  })
  const confirm = page.locator('#deleteMeConfirm').getByRole('button', { name: 'Delete my details' })
  const refuse = (route: Route) =>
    route.request().method() === 'DELETE' ? route.fulfill({ json: [] }) : route.continue()
  await page.route('**/rest/v1/profiles*', refuse)
  await confirm.click()
  await expect(said(page)).toContainText('Your details were not deleted.')
  expect(await left()).toMatchObject({ profiles: 1, details: 1 })
  await page.unroute('**/rest/v1/profiles*', refuse)

  await confirm.click()
  await expect(said(page)).toHaveText('Your details have been deleted and you have been signed out.')
  await expect(page.getByRole('button', { name: 'Join Tavro Arkelo' })).toBeVisible()
  expect(await left()).toEqual({ profiles: 0, details: 0, files: ['photos'], posts: 1, accounts: 1 })
  await page.goto(`/#post-${post}`)
  await expect(page.getByRole('heading', { name: 'The road to Meleku is open.' })).toBeVisible()
  await page.reload()
  await expect(page.getByRole('button', { name: 'View Member profile' }).first()).toBeVisible()
})

test('whoever is no longer a moderator reads no more reports on the open page', async ({
  town,
  memberPage,
}) => {
  const moderator = await town.member({ moderator: true })
  const page = await memberPage(moderator)
  await openReview(page)
  // The page knows what it was told before, and the code that listens for changed duties is there.
  await untilAnswered(page, 'tav_told')
  await expect.poll(() => fetchedCode(page)).toContain('access')
  await untilHearing(page)
  await town.sql('delete from admins where user_id = $1', [moderator.id])
  await expect(page.getByText('This section is for moderators.')).toBeVisible()
  await expect(page.getByRole('heading', { name: 'Reports & review' })).toHaveCount(0)
})
