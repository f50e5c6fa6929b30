import { gate } from '../../../tests/support/gate'
import { expect, test } from '../../../tests/support/town'

test('a business pays its advert fee, comes back, and the page tells what became of it', async ({
  town,
  memberPage,
  faults,
}) => {
  const payer = await town.member()
  const page = await memberPage(payer)
  const dialog = page.getByRole('dialog')
  const start = async (amount: string) => {
    await page.evaluate(() => window.TavroPay.sponsor())
    await dialog.getByLabel('Other amount (₦)').fill(amount)
    await dialog.getByRole('button', { name: /^Pay/ }).click()
  }

  await page.goto('/#business')
  // Also for whoever sent the enquiry days ago.
  await page.getByRole('button', { name: '💳 Pay your advert fee' }).click()
  await dialog.getByRole('button', { name: 'Close' }).click()
  await page.getByLabel('Business / organisation').fill('Soriba Bakery')
  await page.getByLabel('Your name').fill('Ada')
  await page.getByLabel('WhatsApp number').fill('0803 123 4567')
  await page.getByRole('button', { name: 'Send request' }).click()
  await page.getByRole('button', { name: '💳 Pay your advert fee' }).click()
  await expect(dialog.getByRole('button', { name: 'Pay ₦10,000' })).toBeVisible()
  await dialog.getByLabel('Other amount (₦)').fill('99')
  await dialog.getByRole('button', { name: 'Pay ₦99' }).click()
  await expect(dialog.getByText('Please enter at least ₦100.')).toBeVisible()
  await dialog.getByLabel('Other amount (₦)').fill('500')
  await dialog.getByRole('button', { name: 'Pay ₦500' }).click()

  // Back from the payment page the member can choose again.
  await expect(page.getByRole('heading', { name: 'NGN 500' })).toBeVisible()
  await page.goBack()
  await start('500')
  await page.getByRole('button', { name: 'Pay', exact: true }).click()
  await expect(dialog.getByRole('heading', { name: 'Thank you!' })).toBeVisible()
  await expect(dialog).toContainText('Your sponsorship of ₦500 is confirmed.')
  expect(
    await town.sql(
      `select details from mod_log where action = 'received an advert fee from' and target_user = $1`,
      [payer.id],
    ),
  ).toEqual([{ details: expect.stringMatching(/^₦500, .+@/) }])
  await expect(page).toHaveURL(({ search }) => search === '')

  let asked = 0
  page.on('request', (request) => {
    if (request.url().endsWith('/tavro-pay')) asked++
  })
  await page.reload()
  await expect(page.getByRole('heading', { level: 1 }).first()).toBeVisible()
  await start('600')
  await page.getByRole('button', { name: 'Abandon' }).click()
  await expect(dialog.getByRole('heading', { name: 'The payment was not completed' })).toBeVisible()
  await expect(dialog).not.toContainText('received')
  // One to begin, one to ask how it ended: the reload had asked nothing.
  expect(asked).toBe(2)

  // The payment service takes no questions for a moment. Who has just paid must not read that it did not work.
  faults.expect(/status of 500 /)
  await page.route('**/tavro-pay', (route) => route.fulfill({ status: 500, json: { error: 'No.' } }))
  await page.goto('/?pay=tav-1')
  await expect(dialog).toContainText('Please check your email for a Paystack receipt, or try again.')
})

test('a payment that is being checked keeps its panel, and whoever leaves it reads the answer all the same', async ({
  page,
}) => {
  const answer = gate()
  await page.route('**/tavro-pay', async (route) => {
    await answer.opened
    await route.fulfill({ json: { status: 'success', purpose: 'sponsorship', amount: 150_000 } })
  })
  await page.goto('/?pay=tav-1')
  const dialog = page.getByRole('dialog')
  await expect(dialog.getByRole('heading', { name: 'Confirming your payment…' })).toBeVisible()
  // The browser lets a page refuse it once or twice, and then closes by itself.
  for (let times = 0; times < 5; times++) await page.keyboard.press('Escape')
  await expect(dialog).toBeVisible()
  // A tap that is part of the one that opened it does not count.
  await expect
    .poll(async () => {
      await page.touchscreen.tap(195, 20)
      return dialog.count()
    })
    .toBe(0)
  answer.open()
  await expect(dialog.getByRole('heading', { name: 'Thank you!' })).toBeVisible()
  await expect(dialog).toContainText('₦1,500')
  await expect(dialog.getByText('Reference: tav-1')).toBeVisible()
  await dialog.locator('.icon-btn[data-tavpay="close"]').click()
  await expect(dialog).toBeHidden()
})
