import { expectAccessible } from '../../../tests/support/accessible.ts'
import { untilHearing } from '../../../tests/support/hearing.ts'
import { said } from '../../../tests/support/said.ts'
import { expect, loseAnswers, test } from '../../../tests/support/town.ts'

test('a winner hears of the prize, sends bank details privately and is paid', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/ERR_FAILED .*(submit_prize_details|mark_prize_paid)/)
  await town.sql(`
    delete from app.payouts; delete from prize_runs;
    delete from threads where created_at < '2026-12-01';
    update prize_settings set amount = 50000 where place = 1`)
  const winner = await town.member()
  const second = await town.member({ born: `${new Date().getFullYear() - 15}-01-01` })
  const page = await memberPage(winner)
  await page.goto('/')
  const post = (member: string, title: string) =>
    town.sql(
      `insert into threads (title, body, author_id, created_at) values ('${title}', 'x', '${member}', '2026-11-10')`,
    )
  await post(winner.id, 'One')
  await post(winner.id, 'Two')
  await post(second.id, 'Three')
  const admin = await memberPage(await town.member({ owner: true }))
  await untilHearing(page)
  await town.runJob('monthly-winners', new Date('2026-11-30T23:05Z'))

  // The open page hears of it.
  await expect(page.locator('#notice')).toContainText('🎉 You won a monthly prize!')
  await page.getByRole('button', { name: 'My prizes' }).click()
  const mine = page.locator('#regPrizes')
  await expect(mine.getByRole('heading', { name: 'My prizes' })).toBeInViewport()
  await expect(mine).toContainText('November 2026')
  await mine.getByLabel('Account name').fill('Ada Obi')
  await mine.getByLabel('Bank', { exact: true }).fill('Town Bank')
  await mine.getByRole('button', { name: 'Send privately' }).click()
  await expect(mine.getByRole('alert')).toHaveText('Enter the 10-digit account number.')
  await expect(mine.getByLabel('10-digit account number')).toBeFocused()
  await mine.getByLabel('10-digit account number').fill('01234 56789')
  await loseAnswers(page, '**/rpc/submit_prize_details')
  await mine.getByRole('button', { name: 'Send privately' }).click()
  await expect(mine).toContainText('✓ Your payment details have been received.')
  expect(await page.evaluate(() => JSON.stringify({ ...sessionStorage, ...localStorage }))).not.toContain(
    'Town Bank',
  )

  await admin.goto('/#prizes')
  await expect(admin.getByRole('heading', { name: 'Winners and payouts' })).toBeVisible()
  const row = admin.getByRole('article').filter({ hasText: '₦50,000' })
  await row.getByRole('button', { name: 'Show payment details' }).click()
  await expect(row).toContainText('Private. Viewing this was logged.')
  await expect(row).toContainText('0123456789')
  expect(
    await town.sql(
      `select from mod_log where action = 'viewed the payment details of' and target_user = $1`,
      [winner.id],
    ),
  ).toHaveLength(1)
  await expectAccessible(admin, '#prizesView')
  await row.getByRole('button', { name: 'Mark as paid' }).click()
  await loseAnswers(admin, '**/rpc/mark_prize_paid')
  await row.getByRole('button', { name: "Yes, it's paid" }).click()
  await expect(said(admin)).toHaveText(
    'Marked as paid. The bank details will be deleted automatically in 30 days.',
  )
  await expect(row).not.toContainText('0123456789')
  await expect(mine).toContainText('Your payment details are deleted 30 days after payment.')

  const other = admin.getByRole('article').filter({ hasText: '₦30,000' })
  await expect(other).toContainText('Under 18: pay parent or guardian')
  await other.getByRole('button', { name: 'Disqualify…' }).click()
  await other.getByLabel('Reason').fill('Two accounts')
  await other.getByRole('button', { name: 'Disqualify and move the next member up' }).click()
  await expect(admin.getByText('Disqualified: Two accounts')).toBeVisible()

  await admin.getByLabel('🥇 1st (₦)').fill('60000')
  await admin.getByRole('button', { name: 'Save amounts' }).click()
  await expect(said(admin)).toHaveText('Prize amounts saved')
  expect(await town.sql('select amount from prize_settings order by place')).toMatchObject([
    { amount: 60000 },
    {},
    {},
  ])

  // What only admins may read does not stay for the next one at this screen.
  await admin.getByRole('button', { name: 'Open categories' }).click()
  await admin.getByRole('button', { name: 'Sign out' }).last().click()
  await expect(admin.getByRole('button', { name: 'Join Tavro Arkelo' })).toBeVisible()
  await expect(admin.locator('#prizesView')).toBeEmpty()
})

test('the amounts of the month are told to whoever asks', async ({ page }) => {
  await page.goto('/')
  await page.waitForFunction(() => window.TavroCommunity)
  await expect
    .poll(() => page.evaluate(() => window.TavroCommunity.monthlyPrizes))
    .toEqual([expect.any(Number), expect.any(Number), expect.any(Number)])
})
