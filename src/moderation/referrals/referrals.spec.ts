import { expectAccessible } from '../../../tests/support/accessible.ts'
import { untilHearing } from '../../../tests/support/hearing.ts'
import { said } from '../../../tests/support/said.ts'
import { shot } from '../../../tests/support/shot.ts'
import { expect, test } from '../../../tests/support/town.ts'

test('a neighbour follows a link, signs up and joins in: the inviter earns tokens', async ({
  town,
  memberPage,
  page,
}) => {
  const ada = await town.member({ firstName: 'Ada' })
  await town.sql(`update auth.users set created_at = now() - interval '1 year'`)
  const inviter = await memberPage(ada)
  await inviter.goto('/')
  await inviter.getByRole('button', { name: 'Open your tokens and Referral Challenge' }).click()
  const dialog = inviter.getByRole('dialog', { name: 'Referral Challenge' })
  const link = await dialog.getByLabel('Your personal referral link').inputValue()
  expect(link).toMatch(/\/\?ref=[0-9a-f]{32}$/)
  await expectAccessible(inviter, '#referralDialog')

  const code = new URL(link).searchParams.get('ref')
  await page.goto(`/?ref=${code}`)
  await expect.poll(() => page.url()).not.toContain('ref=')
  await page.getByRole('button', { name: 'Join Tavro Arkelo' }).click()
  const email = `ife-${code!.slice(0, 8)}@arkelo.test`
  await page.getByRole('textbox', { name: 'Email' }).fill(email)
  await page.getByRole('button', { name: 'Email me a sign-in link' }).click()
  const letter = async () => (await town.outbox()).find(({ to }) => to === email)?.text ?? ''
  await expect.poll(letter).toContain(`?ref=${code}#`)
  await page.getByLabel('Sign-in code from the email').fill((await letter()).match(/\b\d{6}\b/)![0])
  await page.getByRole('button', { name: 'Sign in', exact: true }).click()
  await expect(said(page)).toContainText('Your referral invitation has been saved.')

  await dialog.getByRole('button', { name: 'Close' }).click()
  await inviter
    .getByRole('button', { name: /Referral Challenge/ })
    .first()
    .click()
  await expect(dialog).toContainText('Waiting for a post or comment')

  // The rest of the registration, and the first post.
  const [{ id }] = (await town.sql(`select id from auth.users where email = '${email}'`)) as [{ id: string }]
  await town.sql(`
    insert into members (user_id, full_name, phone, date_of_birth, age_group) values ('${id}', 'Ife Ojo', '+23481${String(Date.now()).slice(-8)}', '2011-01-01', 'Under 18');
    insert into profiles (id, display_name) values ('${id}', 'Ife O.');
    insert into threads (title, body, author_id) values ('Hello', 'I am new here', '${id}');
    -- It is counted once a minute.
    update app.week_boards set counted_at = '-infinity'`)
  await dialog.getByRole('button', { name: 'Close' }).click()
  await inviter
    .getByRole('button', { name: /Referral Challenge/ })
    .first()
    .click()
  await expect(dialog).toContainText('6 tokens · Activity recorded')
  await expect(inviter.locator('#referralTokenBar')).toContainText('Ref 6')
})

test('an admin reviews the week; the winner says privately where to send the prize, and is paid', async ({
  town,
  memberPage,
}) => {
  const winner = await town.member()
  await town.sql(`delete from app.payouts; delete from app.referral_weeks;
    insert into app.referral_weeks (week_start, winner_id, tokens, status) values ('2026-11-30', '${winner.id}', 42, 'review')`)
  const admin = await memberPage(await town.member({ owner: true }))
  await admin.goto('/')
  await admin.getByRole('button', { name: 'Open your tokens and Referral Challenge' }).click()
  const dialog = admin.getByRole('dialog')
  await dialog.getByRole('button', { name: 'Approve ₦20,000 prize' }).click()
  await expect(dialog).toContainText('Add a short review or payment note first.')
  await dialog.getByLabel('Review / payment note').fill('All invitees are real neighbours')
  await dialog.getByRole('button', { name: 'Approve ₦20,000 prize' }).click()
  await expect(dialog).toContainText('42 referral tokens · approved')

  const page = await memberPage(winner)
  await page.goto('/')
  const notice = page.locator('#notice')
  await expect(notice).toContainText('🎉 You won the weekly Referral Challenge!')
  await notice.getByRole('button', { name: 'My prizes' }).click()
  const mine = page.locator('#regPrizes')
  await expect(mine).toContainText('week of 30 Nov 2026')
  await mine.getByLabel('Account name').fill('Ada Obi')
  await mine.getByLabel('Bank', { exact: true }).fill('Town Bank')
  await mine.getByLabel('10-digit account number').fill('0123456789')
  await shot(page, 'referral-prize')
  await mine.getByRole('button', { name: 'Send privately' }).click()
  await expect(mine).toContainText('✓ Your payment details have been received.')
  // What it asked for is done.
  await expect(notice).not.toContainText('You won')
  await dialog.getByRole('button', { name: 'Prizes', exact: true }).click()
  const row = admin.getByRole('article').filter({ hasText: '₦20,000' })
  await row.getByRole('button', { name: 'Show payment details' }).click()
  await expect(row).toContainText('0123456789')
  await shot(admin, 'referral-payout')
  await admin.getByRole('button', { name: /^Open your tokens/ }).click()
  await dialog.getByLabel('Review / payment note').fill('Sent by bank transfer today')
  admin.on('dialog', (asked) => asked.accept())
  await untilHearing(page)
  await dialog.getByRole('button', { name: 'Mark paid' }).click()
  await expect(dialog).toContainText('42 referral tokens · paid')
  await expect(mine).toContainText('Your payment details are deleted 30 days after payment.')
})
