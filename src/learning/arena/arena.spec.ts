import type { Page } from '@playwright/test'
import { expectAccessible } from '../../../tests/support/accessible.ts'
import { gate } from '../../../tests/support/gate.ts'
import { shot } from '../../../tests/support/shot.ts'
import { expect, type JourneyTown, test } from '../../../tests/support/town.ts'
import { WORDS } from './words.ts'

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).click()
const open = async (page: Page, competition?: string) => {
  await page.goto('/')
  await page.evaluate((id) => window.TavroCommunity.openArena(id), competition)
  await expect(page.getByRole('heading', { name: 'Student Arena' })).toBeVisible()
  await untilAnswered(page)
}
/** The list, or the competition that is open, has come. */
const untilAnswered = (page: Page) => expect(page.locator('#studentArenaView .loading')).toHaveCount(0)
/** One that waits for its students, with its host. */
async function debate(town: JourneyTown) {
  const teacher = await town.member()
  await town.sql('insert into hosts values ($1)', [teacher.id])
  const id = crypto.randomUUID()
  await town.as(teacher, `select tav_arena('create', null, '{"kind": "debate", "title": "Skills"}', $1)`, [
    id,
  ])
  return { teacher, id }
}

test('a host leads a spelling bee, and one student wins', async ({ town, memberPage }) => {
  test.slow()
  const teacher = await town.member({ firstName: 'Halima' })
  await town.sql('insert into hosts values ($1)', [teacher.id])
  const host = await memberPage(teacher)
  await open(host)
  await press(host, /Join a Competition/)
  await press(host, /Spelling Bee/)
  await untilAnswered(host)
  await press(host, '+ Create Spelling Bee')
  await host.getByLabel('Debate topic or competition name').fill('Harvest bee')
  await press(host, 'Create competition')
  await expect(host).toHaveURL(/#arena-[0-9a-f-]{36}$/)
  await expect(host.getByRole('button', { name: 'Join as a speller' })).toHaveCount(0)
  const competition = host.url().slice(-36)

  const students = await Promise.all(
    ['Tolu', 'Ife'].map(async (firstName) => {
      const page = await memberPage(await town.member({ firstName, born: '2011-01-31' }))
      await open(page, competition)
      await press(page, 'Join as a speller')
      await expect(page.getByText('You joined: Speller')).toBeVisible()
      await expect(page.getByRole('heading', { name: 'Host controls' })).toHaveCount(0)
      return page
    }),
  )
  // By itself: nobody tells a page of the arena.
  const row = (page: Page, name: string) => page.getByRole('listitem').filter({ hasText: name })
  await expect(row(host, 'Ife')).toBeVisible()
  await shot(host, 'arena-waiting')
  await press(host, 'Start competition')

  for (const [name, right] of [
    ['Tolu', 2],
    ['Ife', 1],
  ] as const) {
    for (let word = 0; word < 5; word++) {
      await row(host, name).getByRole('button', { name: 'Call next' }).click()
      if (!word) {
        await press(host, 'Pause timer')
        await expect(host.locator('#arenaClockState')).toHaveText('Timer paused')
        await expect(students[0]!.getByText('Now speaking')).toContainText(name)
        await expect(students[0]!.locator('#arenaClock')).toHaveText(/^0:[123]\d$/)
        await shot(host, 'arena-turn')
        await expectAccessible(host, '#studentArenaView')
      }
      await press(host, word < right ? 'Correct · +1' : 'Incorrect / no answer · 0')
      await expect(row(host, name)).toContainText(`${word + 1}/5 words`)
    }
  }
  await press(host, 'Confirm final results')
  for (const page of [host, ...students]) {
    await expect(row(page, 'Tolu')).toContainText('🏅 Arena winner')
    await expect(row(page, 'Ife')).not.toContainText('winner')
  }
  await press(host, 'Share results in Daily Update')
  await expect(host.getByRole('textbox', { name: 'Details' })).toHaveValue(/Winners: Tolu O\.\n/)
})

test('a late answer to the last member’s action shows the next one nothing of theirs', async ({
  town,
  memberPage,
}) => {
  const { teacher, id } = await debate(town)
  const page = await memberPage(teacher)
  await open(page, id)
  await page.route('**/rpc/tav_arena', async (route) => {
    if (route.request().postDataJSON().p_action !== 'cancel') return route.continue()
    const response = await route.fetch()
    await page.evaluate(() => window.TavroCommunity.client!.auth.signOut({ scope: 'local' }))
    await route.fulfill({ response })
  })
  await page.getByText('Cancel this competition').click()
  await press(page, 'Yes, cancel competition')
  await expect.poll(() => page.evaluate(() => window.TavroCommunity.session)).toBeNull()
  await page.evaluate((id) => window.TavroCommunity.openArena(id), id)
  await expect(page.getByText('Sign in to see this competition')).toBeVisible()
  await expect(page.getByText('Host controls')).toHaveCount(0)
})

test('a competition shows before the page has read its people', async ({ town, memberPage }) => {
  const { teacher, id } = await debate(town)
  const page = await memberPage(teacher)
  const people = gate()
  await page.route('**/rpc/tav_board', async (route) => {
    await people.opened
    await route.continue()
  })
  await open(page, id)
  await expect(page.getByRole('heading', { name: 'Host controls' })).toBeVisible()
  people.open()
})

test('a student practises five words, and the page asks nobody meanwhile', async ({ town, memberPage }) => {
  const page = await memberPage(await town.member({ born: '2011-01-31' }))
  await open(page)
  let asked = 0
  page.on('request', (request) => request.url().includes('tav_arena') && asked++)
  await expect.poll(() => page.evaluate(() => window.TavroCommunity.isRegistered())).toBe(true)
  await press(page, /Spelling Practice/)
  await shot(page, 'arena-practice')
  for (let word = 1; word <= 5; word++) {
    const gaps = await page.getByRole('img', { name: 'Word with missing letters' }).textContent()
    const answer = WORDS.find((one) => one.gaps === gaps)!.word
    await page.getByLabel('Type the whole word').fill(word === 3 ? 'yam' : ` ${answer.toUpperCase()} `)
    await press(page, 'Check answer')
    await expect(page.getByText(word === 3 ? `correct spelling is ${answer}.` : 'Well done.')).toBeVisible()
    await expect(page.getByRole('button', { name: word < 5 ? 'Next word →' : 'See my score' })).toBeFocused()
    await page.keyboard.press('Enter')
  }
  await expect(page.getByRole('heading', { name: 'You scored 4 out of 5' })).toBeVisible()
  await page.waitForTimeout(6500)
  expect(asked).toBe(0)
})
