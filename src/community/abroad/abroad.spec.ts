import type { Page, Route } from '@playwright/test'
import { expectAccessible } from '../../../tests/support/accessible.ts'
import { ask } from '../../../tests/support/friends.ts'
import { gate } from '../../../tests/support/gate.ts'
import { untilHearing } from '../../../tests/support/hearing.ts'
import { shot } from '../../../tests/support/shot.ts'
import { expect, test } from '../../../tests/support/town.ts'

test.beforeEach(({ town }) =>
  town.sql(`delete from app.home_abroad_members; delete from threads where title like '[Home & Abroad]%'`),
)

const openHub = async (page: Page, tab?: string) => {
  await page.goto('/#home-abroad')
  await page.getByRole('button', { name: tab ?? 'Meet people' }).click()
}
const introduce = async (page: Page, group: string, about: string) => {
  await page.getByRole('button', { name: `Join this group: ${group}` }).click()
  await page.getByLabel('About me (optional)').fill(about)
  await page.getByRole('checkbox', { name: /^I agree to show/ }).check()
  await page.getByRole('button', { name: 'Save & join group' }).click()
}

test('two members meet in a group', async ({ town, memberPage, faults }) => {
  faults.expect(/status of 400 .*home_abroad/)
  const [dara, eniola] = [
    await memberPage(await town.member({ firstName: 'Daramola' })),
    await memberPage(await town.member({ firstName: 'Eniola' })),
  ]
  await openHub(dara, 'Join a group')
  await introduce(dara, 'Arkelo culture', 'Call me on 0803 123 4567')
  await expect(dara.getByText('Keep phone numbers out of your introduction.')).toBeVisible()
  // The phone loads the page anew by itself.
  await dara.reload()
  await dara.getByRole('button', { name: 'Introduce myself' }).click()
  await expect(dara.getByLabel('Choose my group')).toHaveValue('heritage')
  await dara.getByRole('button', { name: 'Save & join group' }).click()
  await expect(dara.getByText('Keep phone numbers out of your introduction.')).toBeVisible()
  await expectAccessible(dara, '#homeAbroadView')
  await shot(dara, 'introduction')
  await dara.getByLabel('About me (optional)').fill('I drum.')
  await dara.getByRole('button', { name: 'Save & join group' }).click()
  await expect(dara.getByText('Your details are saved. Welcome to your group!')).toBeVisible()
  await expect(dara.getByText('1 in Arkelo · 0 abroad')).toBeVisible()
  await expect(dara.getByText('No messages yet. Say hello to your group.')).toBeVisible()

  // The page is still reading while the introduction is saved.
  await openHub(eniola, 'Join a group')
  await expect(eniola.getByText('1 in Arkelo')).toBeVisible()
  const saved = gate()
  const late = async (route: Route) => {
    const response = await route.fetch()
    await saved.opened
    await route.fulfill({ response })
  }
  await eniola.route('**/rpc/home_abroad_data', late, { times: 1 })
  const reading = eniola.waitForRequest('**/rpc/home_abroad_data')
  await eniola.goto('/#calendar')
  await eniola.goto('/#home-abroad')
  await reading
  const saving = eniola.waitForResponse('**/rpc/home_abroad_save')
  await introduce(eniola, 'Arkelo culture', '')
  await saving
  saved.open()
  await expect(eniola.getByText('2 in Arkelo')).toBeVisible()
  await expect(eniola.getByText('No messages yet.')).toBeVisible()
  await dara.getByRole('button', { name: 'Add 👋' }).click()
  await dara.getByLabel('Message', { exact: true }).pressSequentially(' Who dances?')
  await dara.getByRole('button', { name: 'Send' }).click()
  await expect(dara.getByLabel('Message', { exact: true })).toHaveValue('')
  await expect(eniola.getByText('👋 Who dances?')).toBeVisible()
  await eniola.getByText('See group members').click()
  await expect(eniola.getByText('Daramola O. · Arkelo')).toBeVisible()

  await eniola.getByRole('button', { name: 'Report' }).click()
  await expect(eniola.getByText('Your report has been sent for review.')).toBeVisible()
  await expect(eniola.getByRole('button', { name: 'Reported' })).toBeDisabled()
  await shot(eniola, 'group')
  await expectAccessible(eniola, '#homeAbroadView')
  await dara.getByRole('button', { name: 'Remove message' }).click()
  await dara.getByRole('alertdialog').getByRole('button', { name: 'Remove message' }).click()
  await expect(eniola.getByText('Message removed')).toBeVisible()

  // Nothing of it stays for the next one at this screen.
  await eniola.getByRole('button', { name: 'Open categories' }).click()
  await eniola.getByRole('button', { name: 'Sign out' }).last().click()
  await expect(eniola.getByRole('button', { name: 'Join Tavro Arkelo' })).toBeVisible()
  await expect(eniola.locator('#homeAbroadView')).toBeEmpty()

  await dara.getByRole('button', { name: 'Edit my introduction' }).click()
  await dara.getByRole('button', { name: 'Hide my details & leave group' }).click()
  await dara.getByRole('button', { name: 'Yes, hide & leave' }).click()
  await expect(dara.getByText('Your details are hidden. You have left the group.')).toBeVisible()
  await expect(dara.getByRole('button', { name: 'Open my group' })).toHaveCount(0)
})

test('who is in a group is found by others, who read nothing of what is said there', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/status of 400 .*home_abroad/)
  const drummer = {
    enabled: true,
    circle: 'heritage',
    side: 'arkelo',
    introduction: 'I drum.',
    country: '',
    teach: '',
    learn: '',
    timezone: 'Africa/Lagos',
    availability: 'flexible',
  }
  await ask(town, await town.member({ firstName: 'Daramola' }), 'home_abroad_save($1)', drummer)
  const fola = await memberPage(await town.member({ firstName: 'Folarin' }))
  await openHub(fola, 'Join a group')
  await expect(fola.getByText('Join a group to start chatting.')).toBeVisible()
  const answer = await fola.evaluate(() =>
    window.TavroCommunity.client!.rpc('home_abroad_circle', { p_action: 'read', p_circle: 'heritage' }),
  )
  expect(answer).toMatchObject({ data: null, error: { message: /^Join this group/ } })
  await fola.getByRole('button', { name: 'People' }).click()
  await fola.getByPlaceholder('Search names, interests or skills').fill('drum')
  await expect(fola.getByRole('article')).toHaveCount(1)
  await expect(fola.getByRole('article')).toHaveText(/Daramola O\./)
})

test('whoever changes group on one device is in it on the other', async ({ town, memberPage }) => {
  const kola = await town.member({ firstName: 'Kolawole' })
  const introduced = { enabled: true, circle: 'heritage', side: 'arkelo' }
  await ask(town, kola, 'home_abroad_save($1)', introduced)
  const page = await memberPage(kola)
  await openHub(page, 'Join a group')
  await expect(page.getByText('No messages yet.')).toBeVisible()
  await untilHearing(page)
  await ask(town, kola, 'home_abroad_save($1)', { ...introduced, circle: 'technology' })
  // Nothing is asked of the group that the member has left: a refusal on the console would fail the test.
  await expect(page.getByRole('heading', { name: 'Digital skills · Your group' })).toBeVisible()
  await expect(page.getByText('No messages yet.')).toBeVisible()
  await ask(town, kola, 'home_abroad_save($1)', { enabled: false })
  await expect(page.getByText('Join a group to start chatting.')).toBeVisible()
})

test('a visit home is announced through the composer, and others ask for a chat', async ({
  town,
  memberPage,
}) => {
  const [gbemi, habib] = [
    await memberPage(await town.member({ firstName: 'Gbemisola' })),
    await memberPage(await town.member({ firstName: 'Habib' })),
  ]
  // On a slow line the messages come late, and so does what the page knows of the member.
  const late = gate()
  await habib.route(/\/threads\?.*home|\/members\?/i, async (route) => {
    await late.opened
    await route.fallback()
  })
  await openHub(habib, 'Share a message')
  await expect(habib.locator('#homeAbroadView').getByText('Loading…')).toBeVisible()
  await expect(habib.getByText('No messages here yet.')).toHaveCount(0)
  await habib.getByRole('button', { name: 'Introduce myself' }).click()
  await expect(habib.getByText('Loading your details.')).toBeVisible()
  late.open()
  await expect(habib.getByRole('heading', { name: 'Introduce yourself' })).toBeVisible()
  await habib.getByRole('button', { name: 'Cancel' }).click()
  await expect(habib.getByText('No messages here yet.')).toBeVisible()

  await openHub(gbemi, 'Share a message')
  await gbemi.getByLabel('What is your message about?').selectOption('A visit to Arkelo')
  await gbemi.getByRole('button', { name: 'Write a message' }).click()
  const form = gbemi.getByRole('dialog', { name: 'Coming home' })
  const month = new Date(Date.now() + 40 * 86_400_000).toISOString().slice(0, 7)
  await form.getByLabel('Month I plan to visit').fill(month)
  await form.getByLabel('What can you help with?').fill('A maths workshop')
  await form.getByLabel('A few details').fill('Bring a pencil.')
  await shot(gbemi, 'message-form')
  await form.getByRole('button', { name: 'Continue to post' }).click()
  await expect(form).toBeHidden()
  const body = `Coming home in: ${month}\nI can help with: A maths workshop\n\nBring a pencil.`
  await expect(gbemi.locator('#post-body')).toHaveValue(body)
  await expect(gbemi.locator('#post-body')).toBeFocused()
  expect(await town.sql(`select from threads where title like '[Home & Abroad] Visit%'`)).toEqual([])

  // A second message waits until the first is published, and keeps what was written.
  await gbemi.getByLabel('What is your message about?').selectOption('An Arkelo story')
  await gbemi.getByRole('button', { name: 'Write a message' }).click()
  const story = gbemi.getByRole('dialog', { name: 'Arkelo stories' })
  await story.getByLabel('Story title').fill('The old bridge')
  await story.getByLabel('Who shared this story?').fill('My aunt')
  await story.getByLabel('Your story').fill('It sang when it rained.')
  await story.getByRole('button', { name: 'Continue to post' }).click()
  await expect(story.getByText('What you wrote here stays')).toBeVisible()
  await story.getByRole('button', { name: 'Close form' }).click()

  await untilHearing(habib)
  await gbemi.getByRole('button', { name: 'Publish post' }).click()
  const post = habib.getByRole('article').filter({ hasText: 'A maths workshop' })
  await expect(post).toContainText('Coming home')
  await expect(post.getByRole('heading')).toHaveText(`${month} · A maths workshop`)
  await expect(post.getByRole('button', { name: 'Read & reply' })).toBeVisible()
  await shot(habib, 'board')
  await expectAccessible(habib, '#homeAbroadView')

  // The board is where it was left.
  await gbemi.goto('/#home-abroad')
  const own = gbemi.getByRole('article').filter({ hasText: 'A maths workshop' })
  await expect(own.getByRole('button')).toHaveText(['Read & reply'])
  await gbemi.getByLabel('What is your message about?').selectOption('An Arkelo story')
  await gbemi.getByRole('button', { name: 'Write a message' }).click()
  await expect(story.getByLabel('Your story')).toHaveValue('It sang when it rained.')

  // Who has read a message goes on with the next.
  await post.getByRole('button', { name: 'Read & reply' }).click()
  await habib.getByRole('button', { name: '← Home & Abroad' }).click()
  await post.getByRole('button', { name: 'Request private chat' }).click()
  await expect(habib).toHaveURL(/#tav-chat-direct-/)
})

test('an older message shows although many ideas came after it, and who hides leaves the list of people', async ({
  town,
  memberPage,
}) => {
  const author = await town.member({ firstName: 'Ibironke' })
  await town.sql(
    `insert into threads (title, body, author_id, created_at)
     select case n when 0 then '[Home & Abroad] Story: The old ferry' else '[Home & Abroad] Project idea ' || n end,
       'Come early', $1, now() - interval '1 day' + n * interval '1 minute'
     from generate_series(0, 70) n`,
    [author.id],
  )
  const page = await memberPage(await town.member())
  await page.clock.install()
  const older = gate()
  await page.route('**/threads?*offset=60*', async (route) => {
    await older.opened
    await route.continue()
  })
  const asked = page.waitForRequest('**/threads?*offset=60*')
  await openHub(page, 'Share a message')
  await asked
  await expect(page.locator('#homeAbroadView').getByText('Loading…')).toBeVisible()
  older.open()
  await expect(page.getByRole('heading', { name: 'The old ferry' })).toBeVisible()

  const introduced = {
    enabled: true,
    circle: 'heritage',
    side: 'arkelo',
    timezone: 'UTC',
    availability: 'flexible',
  }
  await ask(town, author, 'home_abroad_save($1)', introduced)
  await page.getByRole('button', { name: 'People' }).click()
  const people = page.getByRole('article')
  await expect(people).toHaveText(/Ibironke/)
  await ask(town, author, 'home_abroad_save($1)', { enabled: false })
  await page.clock.runFor('01:30')
  await expect(people).toHaveCount(0)
})
