import type { Page } from '@playwright/test'
import { expectAccessible } from '../../../tests/support/accessible.ts'
import { untilHearing } from '../../../tests/support/hearing.ts'
import { openTools } from '../../../tests/support/moderator-tools.ts'
import { said } from '../../../tests/support/said.ts'
import { expect, type JourneyTown, loseAnswers, test } from '../../../tests/support/town.ts'

test.beforeEach(({ town }) =>
  town.sql(`delete from challenges; delete from threads where title = 'Challenge winners'`),
)

const move = (town: JourneyTown, opens: number, closes: number) =>
  town.sql(
    `update challenges set opens_at = now() + interval '${opens} days', closes_at = now() + interval '${closes} days'`,
  )

test('a moderator plans a challenge; once it opens, the home page asks everybody to take part', async ({
  town,
  memberPage,
  page,
  faults,
}) => {
  faults.expect(/(ERR_FAILED|status of 409) .*challenges/)
  const moderator = await memberPage(await town.member({ moderator: true }))
  await moderator.goto('/#challenge')
  await moderator.getByRole('button', { name: 'Schedule a challenge' }).click()
  await expect(moderator.getByLabel('Title')).toBeFocused()
  await moderator.getByRole('button', { name: 'Schedule challenge' }).click()
  await expect(moderator.getByText('Give the challenge a title.')).toBeVisible()
  await moderator.getByLabel('Title').fill('Grandmother’s best story')
  await moderator.getByLabel('Entry type').selectOption('Text')
  // News from elsewhere draws the place anew.
  await untilHearing(moderator)
  await town.sql(
    `insert into challenges (title, entry_type, starts_on, ends_on) values ('Later', 'text', '2040-01-02', '2040-01-08')`,
  )
  await expect(moderator.getByText('Later')).toBeVisible()
  await expect(moderator.getByLabel('Title')).toHaveValue('Grandmother’s best story')
  // It has arrived, but nobody hears of it, and the phone loads the page anew.
  await loseAnswers(moderator, '**/rest/v1/challenges*')
  await moderator.getByRole('button', { name: 'Schedule challenge' }).click()
  await expect(moderator.getByText('It was not saved.')).toBeVisible()
  await moderator.unrouteAll()
  await moderator.reload()
  await moderator.getByRole('button', { name: 'Schedule a challenge' }).click()
  await moderator.getByRole('button', { name: 'Schedule challenge' }).click()
  await expect(said(moderator)).toHaveText('Saved. It opens automatically at 8am on its Monday.')
  expect(await town.sql(`select from challenges where title <> 'Later'`)).toHaveLength(1)
  await town.sql(`delete from challenges where title = 'Later'`)

  await move(town, -1, 6)
  await page.goto('/')
  await expect(page.getByRole('region', { name: "This week's challenge" })).toContainText('Open now')
})

test('three entries, votes that move, and after the close the winners', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/ERR_FAILED .*(challenge_votes|confirm_challenge_winners)/)
  await town.sql(`
    insert into challenges (id, title, entry_type, starts_on, ends_on)
      values ('32000000-0000-4000-8000-000000000002', 'Best story', 'text', '2026-11-02', '2026-11-08')`)
  await move(town, -1, 6)
  const [ada, bola, chidi] = await Promise.all([town.member(), town.member(), town.member()])
  await town.as(
    chidi,
    `insert into challenge_entries (challenge_id, body) values ('32000000-0000-4000-8000-000000000002', 'Story 3')`,
  )
  const pages = [await memberPage(ada), await memberPage(bola)] as [Page, Page]
  for (const [n, member] of pages.entries()) {
    await member.goto('/')
    await member.getByRole('button', { name: 'Take part' }).click()
    await member.getByLabel('Your entry').fill(`Story ${n + 1}`)
    if (n === 0) {
      // A phone reloads a page by itself when another app needs room.
      await member.reload()
      await expect(member.getByLabel('Your entry')).toHaveValue('Story 1')
      await expectAccessible(member, '#challengeView')
    }
    await member.getByRole('button', { name: 'Submit entry' }).click()
    await expect(said(member)).toHaveText("You're in! Good luck.")
    await expect(member.getByText("✓ You've entered this challenge.")).toBeVisible()
    await untilHearing(member)
  }

  const entryOf = (member: Page, n: number) => member.getByRole('article').filter({ hasText: `Story ${n}` })
  const [adas, bolas] = pages
  await loseAnswers(adas, '**/rest/v1/challenge_votes?on_conflict*')
  await entryOf(adas, 2).getByRole('button', { name: 'Vote' }).click()
  await expect(said(adas)).toHaveText('Vote counted. You can change it until the challenge closes.')
  await adas.unrouteAll()
  await entryOf(adas, 3).getByRole('button', { name: 'Vote' }).click()
  await expect(entryOf(adas, 3).getByRole('button', { name: '✓ Your vote' })).toBeVisible()
  await expect(entryOf(adas, 2).getByRole('button', { name: 'Vote', exact: true })).toBeVisible()
  await entryOf(bolas, 3).getByRole('button', { name: 'Vote' }).click()
  await expect(entryOf(bolas, 3).getByRole('button', { name: '✓ Your vote' })).toBeVisible()
  await expect(bolas.getByText(/\d votes?$/)).toHaveCount(0)
  expect(await town.sql('select from challenge_votes')).toHaveLength(2)

  await move(town, -8, -1)
  const moderator = await memberPage(await town.member({ moderator: true }))
  await moderator.goto('/#challenge')
  await expect(entryOf(moderator, 3)).toContainText('2 votes')
  await moderator.getByRole('button', { name: 'Confirm winners' }).click()
  await loseAnswers(moderator, '**/rpc/confirm_challenge_winners')
  await moderator.getByRole('button', { name: 'Yes, confirm winners' }).click()
  await expect(said(moderator)).toHaveText(
    'Winners confirmed and the shout-out is posted. Points have been added.',
  )
  await expect(entryOf(moderator, 3)).toContainText('🥇 1st')

  // Open pages hear of it.
  await expect(bolas.getByText(`Winners: 🥇 ${chidi.name}`).first()).toBeVisible()
  expect(await town.sql(`select from threads where title = 'Challenge winners'`)).toHaveLength(1)
})

test('a photo with a caption is entered and withdrawn; a poll shows its answers after the close', async ({
  town,
  memberPage,
}) => {
  await town.sql(`
    insert into challenges (id, title, entry_type, starts_on, ends_on)
      values ('32000000-0000-4000-8000-000000000001', 'The hills', 'photo', '2026-11-02', '2026-11-08');
    update challenges set opens_at = now() - interval '1 day', closes_at = now() + interval '1 day'`)
  const page = await memberPage(await town.member())
  await page.goto('/#challenge')
  await page.getByRole('button', { name: 'Submit entry' }).click()
  await expect(page.getByRole('alert')).toHaveText('Choose a photo.')
  // The entry is sent while the phone is still making its photo smaller.
  await page.evaluate(() => {
    const decode = createImageBitmap.bind(window)
    const slowly = async (photo: Blob) => {
      await new Promise((done) => setTimeout(done, 1000))
      return decode(photo)
    }
    Object.assign(window, { createImageBitmap: slowly })
  })
  await page.getByLabel('Choose your photo').setInputFiles('tests/journeys/files/portrait.jpg')
  await page.getByLabel('Caption').fill('From my window')
  await page.getByRole('button', { name: 'Submit entry' }).click()
  const own = page.getByRole('article').filter({ hasText: 'From my window' })
  await expect(own.getByRole('button', { name: 'Open photo' })).toBeVisible()
  const files = () => town.sql(`select from challenge_entries join storage.objects on name = photo`)
  expect(await files()).toHaveLength(1)

  const neighbour = await memberPage(await town.member())
  await neighbour.goto('/#challenge')
  await neighbour.getByRole('button', { name: 'Report' }).click()
  await neighbour.getByRole('button', { name: 'Send report' }).click()
  await expect(said(neighbour)).toHaveText('Thanks. A moderator will review it.')
  const moderator = await memberPage(await town.member({ moderator: true }))
  await moderator.goto('/')
  await (await openTools(moderator)).getByRole('button', { name: /^Reports & review/ }).click()
  await untilHearing(page)
  await untilHearing(neighbour)
  await moderator.getByRole('button', { name: 'Hide entry' }).click()
  await expect(said(moderator)).toHaveText('Entry hidden. It no longer counts.')
  await expect(moderator.getByRole('button', { name: 'Hide entry' })).toHaveCount(0)
  await expect(own).toContainText('Hidden by a moderator')
  await expect(neighbour.getByText('From my window')).toBeHidden()

  await own.getByRole('button', { name: 'Withdraw' }).click()
  await expect(said(page)).toHaveText("Entry withdrawn. You can enter again while it's open.")
  await expect(own).toBeHidden()

  await town.sql(`update challenges set entry_type = 'poll', poll_options = '{Yam,Rice}'`)
  await page.reload()
  await page.getByLabel('Rice').check()
  await page.getByRole('button', { name: 'Send my answer' }).click()
  await expect(page.getByText('You chose: Rice.')).toBeVisible()
  await expect(page.getByText('1 answer so far. Results appear when it closes.')).toBeVisible()
  // The open page hears of the end by itself.
  await untilHearing(page)
  await town.sql(`update challenges set closes_at = now() - interval '1 minute'`)
  await expect(page.getByText('Rice · 1 (100%)')).toBeVisible()
})
