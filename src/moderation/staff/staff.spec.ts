import type { Page } from '@playwright/test'
import { expectAccessible } from '../../../tests/support/accessible.ts'
import { untilHearing } from '../../../tests/support/hearing.ts'
import { GIVE_AUTHENTICATOR } from '../../../tests/support/members.ts'
import { shot } from '../../../tests/support/shot.ts'
import { setUpTwoSteps } from '../../../tests/support/sign-in.ts'
import { expect, type Member, test } from '../../../tests/support/town.ts'

const tab = (page: Page, name: string) =>
  page.getByRole('group', { name: 'Staff work areas' }).getByRole('button', { name, exact: true })

/** What the workspace says of the last action: under its heading, or for a moment over the page of whoever has scrolled on. */
const told = (page: Page, words: string) => expect(page.locator('body')).toContainText(words)

async function giveDuties(page: Page, member: Member, duties: string[]) {
  await tab(page, 'Team & responsibilities').click()
  await page.getByLabel('Find member by name').fill(member.name)
  await page.getByRole('button', { name: 'Find member' }).click()
  await page.getByRole('button', { name: new RegExp(member.id.slice(0, 8)) }).click()
  await expect(page.getByText(`Selected: ${member.name}`)).toBeVisible()
  await page.getByLabel('Job or responsibility title').fill('Posts assistant')
  for (const duty of duties) await page.getByRole('checkbox', { name: duty }).check()
  await page.getByRole('button', { name: 'Review responsibilities' }).click()
  await expect(page.getByRole('dialog')).toContainText('Posts & reports')
  await page.getByRole('button', { name: 'Confirm' }).click()
  await expect(page.getByText('Waiting for member to accept')).toBeVisible()
}

test('the owner gives a duty; the member accepts it, hides a post and loses it again', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/ERR_FAILED .*tav_staff_self/)
  const author = await town.member()
  await town.sql(`delete from threads where title = 'Market day'`)
  await town.sql(`insert into threads (title, body, author_id) values ('Market day', 'An ugly word', $1)`, [
    author.id,
  ])
  const helper = await town.member({ firstName: 'Helper', surname: 'Olu' })
  const helping = await memberPage(helper)
  await helping.goto('/#staff')
  await expect(helping.getByText('This page is for assigned staff.')).toBeVisible()
  await expect(helping.getByText('No individual feature limits are currently active')).toBeVisible()

  const owner = await memberPage(await town.member({ owner: true }))
  await owner.goto('/#staff')
  await expect(owner.getByRole('heading', { name: 'Owner control centre', exact: true })).toBeVisible()
  await expect(owner.getByText('Owner · protected')).toBeVisible()
  await expectAccessible(owner, '#staffView')
  await giveDuties(owner, helper, ['Posts & reports'])
  await expectAccessible(owner, '#staffView')

  // The open page hears of it, and the notice leads there from anywhere.
  const confirm = helping.getByRole('heading', { name: 'Confirm two-step login' })
  await expect(confirm).toBeVisible()
  await helping.goto('/')
  await helping.getByRole('button', { name: /^Alerts/ }).click()
  await helping.getByRole('link', { name: /You have been given duties\. Open the Staff workspace/ }).click()
  await expect(confirm).toBeVisible()
  await setUpTwoSteps(helping, 'Set up or confirm two-step login')
  await expect(helping.getByRole('heading', { name: 'Posts assistant' })).toBeVisible()
  await helping.getByRole('button', { name: 'Accept responsibilities' }).click()
  await told(helping, 'Tick the responsibility statement first.')
  await helping.getByLabel('I understand and accept these responsibilities.').check()
  await helping.getByRole('button', { name: 'Accept responsibilities' }).click()
  await expect(helping.getByRole('group', { name: 'Staff work areas' }).getByRole('button')).toHaveText([
    'Posts & reports',
  ])

  await helping.getByLabel('Show').selectOption('All recent posts')
  const post = helping.getByRole('article').filter({ hasText: 'An ugly word' })
  await post.getByRole('button', { name: 'Hide' }).click()
  await helping.getByRole('textbox', { name: 'Reason' }).fill('Insults a neighbour')
  await expectAccessible(helping, 'dialog')
  await helping.getByRole('button', { name: 'Confirm' }).click()
  await told(helping, 'Saved and recorded in staff activity.')
  await expect(post).toContainText('hidden')
  await expectAccessible(helping, '#staffView')

  await owner.route('**/rpc/tav_staff_self', (route) => route.abort())
  await owner.getByRole('button', { name: 'Refresh access' }).click()
  await expect(owner.getByText('Unable to check staff access.')).toBeVisible()
  await owner.unrouteAll()
  await owner.getByRole('button', { name: 'Refresh access' }).click()
  await owner.getByText('Staff activity', { exact: true }).click()
  await expect(owner.getByText(/hid a post · Insults a neighbour/).first()).toBeVisible()
  await owner
    .getByRole('article')
    .filter({ hasText: 'Helper O' })
    .getByRole('button', { name: 'Remove responsibilities' })
    .click()
  await owner.getByRole('button', { name: 'Confirm' }).click()
  await expect(helping.getByText('Your staff access is currently unavailable.')).toBeVisible()
})

test('the site’s words change on open pages, and a draft is read by editors alone', async ({
  town,
  page,
  memberPage,
}) => {
  await town.sql('delete from app.site_pages')
  await page.goto('/')
  await untilHearing(page)
  const owner = await memberPage(await town.member({ owner: true }))
  await owner.goto('/#staff')
  await tab(owner, 'Website editor').click()
  await owner.getByLabel('Welcome heading').fill('Welcome home')
  await owner.getByLabel('Show a community notice on Home').check()
  await owner.getByLabel('Notice message').fill('<b>Water</b> is off today')

  // What is typed stays while a page is saved.
  await owner.getByRole('button', { name: 'Create a page' }).click()
  await owner.getByLabel('Page title').fill('Clinic hours')
  await owner.getByRole('textbox', { name: 'Details' }).fill('Eight to four')
  await owner.getByLabel('Show this page in the category menu when published').check()
  await owner.getByRole('button', { name: 'Save page' }).click()
  await expect(owner.getByText('Draft / hidden · Show in menu')).toBeVisible()
  await expect(owner.getByLabel('Notice message')).toHaveValue('<b>Water</b> is off today')
  const [draft] = (await town.sql('select id from app.site_pages')) as { id: string }[]

  await owner.getByRole('button', { name: 'Publish website text' }).click()
  await owner.getByRole('button', { name: 'Confirm' }).click()
  await told(owner, 'Website text published.')
  await expectAccessible(owner, '#staffView')
  await expect(page.getByText('<b>Water</b> is off today')).toBeVisible()
  await expect(page.getByRole('heading', { name: 'Welcome home' })).toBeVisible()

  await page.goto(`/#page-${draft!.id}`)
  await expect(page.getByText('This page is unavailable or has not been published.')).toBeVisible()
  await owner.getByRole('button', { name: 'Edit page' }).click()
  await owner.getByLabel('Publish this page now').check()
  await owner.getByRole('button', { name: 'Save page' }).click()
  await expect(page.getByRole('heading', { name: 'Clinic hours' })).toBeVisible()

  // Whoever needs it may not know where it stands.
  await page.getByRole('link', { name: 'Tavro Arkelo' }).click()
  await page.waitForFunction(() => window.TavroSearch)
  await page.evaluate(() => window.TavroSearch!.open())
  await page.getByRole('searchbox', { name: 'Search Tavro' }).fill('eight clinic')
  await page
    .getByRole('dialog', { name: 'Search Tavro' })
    .getByRole('button', { name: 'Clinic hours' })
    .click()
  await expect(page.getByRole('heading', { name: 'Clinic hours' })).toBeVisible()
  await page.getByRole('button', { name: 'Open categories' }).click()
  await expect(page.getByRole('button', { name: 'Clinic hours' })).toBeVisible()
  await owner.getByRole('button', { name: 'Hide page' }).click()
  await owner.getByRole('button', { name: 'Confirm' }).click()
  await expect(page.getByRole('button', { name: 'Clinic hours' })).toBeHidden()
  // Leaves the town's words as they were for the tests that follow.
  await town.sql(`update app.site_texts set welcome_title = '', notice_enabled = false`)
})

test('a member is restricted, told why, and set free again', async ({ town, memberPage }) => {
  const noisy = await town.member({ firstName: 'Noisy' })
  const owner = await memberPage(await town.member({ owner: true }))
  await owner.goto('/#staff')
  await tab(owner, 'Members & limits').click()
  await owner.getByLabel('Find member by name').fill('noisy')
  await owner.getByRole('button', { name: 'Find member' }).click()
  await owner.getByRole('button', { name: new RegExp(noisy.id.slice(0, 8)) }).click()
  await owner.getByLabel('Commenting').check()
  await owner.getByLabel('Reason shown to the member').fill('Quarrels every evening')
  await expectAccessible(owner, '#staffView')
  await owner.getByLabel('Duration').selectOption('1 year')
  await owner.getByLabel('Maximum posts per day').fill('3')
  await owner.getByLabel('Maximum posts per day').press('Enter')
  await expect(owner.getByRole('dialog', { name: 'Save feature limits?' })).toContainText(
    'Restricted: Commenting.',
  )
  await owner.getByRole('button', { name: 'Confirm' }).click()
  const nextYear = String(new Date().getFullYear() + 1)
  await expect(owner.getByText(/Feature limits end/)).toContainText(nextYear)

  const page = await memberPage(noisy)
  await page.goto('/#staff')
  await expect(page.getByText('Restricted actions: Commenting')).toBeVisible()
  await expect(page.getByText('Contact a moderator if you need')).toContainText(nextYear)
  // A notice leads there, and "Me" says it too.
  await page.goto('/')
  await page.getByRole('button', { name: /^Alerts/ }).click()
  await expect(page.getByRole('link', { name: /Some actions are closed to you for now/ })).toBeVisible()
  await page.evaluate(() => window.TavroCommunity.signIn())
  await expect(page.getByRole('heading', { name: 'Closed to you for now' })).toBeVisible()
  await expect(page.getByText('Restricted actions: Commenting')).toBeVisible()
  await page.getByRole('heading', { name: 'Closed to you for now' }).scrollIntoViewIfNeeded()
  await shot(page, 'staff-limits-in-me')
  await owner.getByRole('button', { name: 'Remove feature limits' }).click()
  await owner.getByRole('button', { name: 'Confirm' }).click()
  await expect(owner.getByText('No saved feature limits')).toBeVisible()
})

test('the owner publishes an opportunity, and trusts somebody with full access', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/ERR_FAILED .*tav_admin_control/)
  await town.sql('delete from app.opportunities')
  const trusted = await town.member({ firstName: 'Trusted' })
  // Signs in with an authenticator, as moderators must.
  await town.sql(GIVE_AUTHENTICATOR, [trusted.id])
  const page = await memberPage(await town.member({ owner: true }))
  // The owner's buttons wait for no list.
  await page.route('**/rpc/tav_admin_control', (route) => route.abort())
  await page.goto('/#staff')
  await expect(
    page.getByRole('status').filter({ hasText: 'The full roles could not be loaded.' }),
  ).toBeVisible()
  await expect(page.getByRole('button', { name: 'Manage Learn' })).toBeVisible()
  await page.unrouteAll()
  await page.getByRole('button', { name: 'Load the full roles again' }).click()
  await expect(page.getByText('Owner · protected')).toBeVisible()
  await page.getByLabel('Find a member for full access').fill('trusted')
  await page.getByRole('button', { name: 'Find member' }).click()
  await page.getByRole('button', { name: new RegExp(trusted.id.slice(0, 8)) }).click()
  await page.getByLabel('Full role').selectOption('Full site administrator')
  await page.getByLabel(/I trust this person/).check()
  await page.getByRole('button', { name: 'Grant full access' }).click()
  await expect(page.locator('#adminFullRoles')).toContainText('Full site administrator')

  await tab(page, 'Learn').click()
  await page.getByRole('button', { name: 'Add opportunity' }).click()
  await page.getByLabel('Opportunity name').fill('Welding course')
  await page.getByLabel('Application or programme link').fill('https://school.example/apply')
  await page.getByLabel('Provider source link').fill('http://school.example')
  await page.getByLabel('What members can get').fill('Three months of training')
  await page.getByLabel(/I checked the provider source/).check()
  await page.getByRole('button', { name: 'Publish opportunity' }).click()
  await expect(page.getByLabel('Provider source link')).toBeFocused()
  await page.getByLabel('Provider source link').fill('https://school.example')
  await page.getByRole('button', { name: 'Publish opportunity' }).click()
  const entry = page.getByRole('article').filter({ hasText: 'Welding course' })
  await expect(entry).toContainText('Published')
  await entry.getByRole('button', { name: 'Hide opportunity' }).click()
  await page.getByRole('textbox', { name: 'Reason' }).fill('The course is full')
  await page.getByRole('button', { name: 'Confirm' }).click()
  await expect(entry).toContainText('Hidden')
})

test('a suspension and duties that run out end on the open page', async ({ town, memberPage }) => {
  const member = await town.member()
  await town.sql(`insert into bans (user_id, until) values ($1, now() + interval '20 minutes')`, [member.id])
  await town.sql(
    `insert into app.staff_access (member_id, title, duties, expires_at)
     values ($1, 'Posts assistant', '{content}', now() + interval '40 minutes')`,
    [member.id],
  )
  const page = await memberPage(member)
  await page.clock.install()
  await page.goto('/')
  const suspended = page.getByText(/^Your account is suspended until/)
  await expect(suspended).toBeVisible()
  await page.clock.fastForward('20:10')
  await expect(suspended).toBeHidden()

  const asked = page.waitForRequest(/tav_staff_self/)
  await page.clock.fastForward('20:00')
  await asked
})
