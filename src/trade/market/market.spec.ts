import { gate } from '../../../tests/support/gate'
import { said } from '../../../tests/support/said'
import { shot } from '../../../tests/support/shot'
import { expect, test } from '../../../tests/support/town'

test.beforeEach(({ town }) => town.sql('delete from tav_market_items'))

test('a phone photo becomes a listing, its seller is one tap away, and what is sold is gone', async ({
  town,
  memberPage,
  faults,
}) => {
  const seller = await town.member({ firstName: 'Ada' })
  const [ada, bola] = [await memberPage(seller), await memberPage(await town.member({ firstName: 'Bola' }))]
  await ada.goto('/#buy-sell')
  await ada.getByRole('button', { name: 'Sell an item' }).click()
  const form = ada.getByRole('dialog')
  await form.getByLabel('Item name').fill('Carved stool')
  await form.getByLabel('Price per unit').fill('7500')
  await form.getByLabel('Pickup town / meeting point').fill('Kuve market')
  await form
    .getByLabel('Photos (up to 4)')
    .setInputFiles('supabase/demo/photos/00000000-0000-4000-8000-000000000013/weaving-07500800.webp')
  await expect(form.getByRole('button', { name: 'Remove photo' })).toBeVisible()
  // Too many stay chosen, and nothing is published until one is taken out.
  await form
    .getByLabel('Photos (up to 4)')
    .setInputFiles(
      Array(4).fill('supabase/demo/photos/00000000-0000-4000-8000-000000000013/weaving-07500800.webp'),
    )
  await expect(form.getByText('Choose up to 4 photos.')).toBeVisible()
  await form.getByRole('button', { name: 'Publish listing' }).click()
  await expect(form.getByText('Choose up to 4 photos.')).toBeVisible()
  await expect(form.getByRole('button', { name: 'Remove photo' })).toHaveCount(5)
  await shot(ada, 'market-five-photos')
  for (let left = 5; left > 1; left--) await form.getByRole('button', { name: 'Remove photo' }).last().click()
  await form.getByLabel('Contact phone').fill('0803 123 4567')
  await form.getByRole('button', { name: 'Publish listing' }).click()
  await expect(
    form.getByText('Tick the public-phone box, or leave the phone blank to use chat only.'),
  ).toBeVisible()
  await form.getByLabel('Contact phone').fill('')
  // The answer gets lost: that makes no second listing, and costs no photo.
  faults.expect(/ERR_FAILED .*tav_market_save/)
  await ada.route('**/rpc/tav_market_save', async (route) => {
    await route.fetch()
    await route.abort()
    await ada.unroute('**/rpc/tav_market_save')
  })
  await form.getByRole('button', { name: 'Publish listing' }).click()
  await expect(form).toBeHidden()
  await expect(ada.getByRole('article').filter({ hasText: 'Carved stool' })).toHaveCount(1)

  await bola.goto('/#buy-sell')
  await bola.getByLabel('What are you looking for?').fill('kuve')
  const card = bola.getByRole('article')
  await expect(card).toContainText('₦7,500 / piece')
  await expect
    .poll(() =>
      card.getByAltText('Carved stool · photo 1').evaluate((photo: HTMLImageElement) => photo.naturalWidth),
    )
    .toBeGreaterThan(0)
  await card.getByRole('button', { name: 'Chat with seller' }).click()
  await expect(bola.getByRole('textbox', { name: /message/i })).toHaveValue(
    /interested in your Tavro listing: Carved stool/,
  )

  // The card that tells her lies over the head of the page.
  await ada.getByRole('button', { name: 'Dismiss' }).click()
  await ada.getByRole('button', { name: 'Remove listing' }).click()
  await shot(ada, 'market-remove')
  await ada.getByRole('dialog').getByRole('button', { name: 'Keep it' }).click()
  await ada.getByRole('button', { name: 'Mark sold' }).click()
  await expect(ada.getByText('Carved stool')).toBeHidden()
  await ada.getByRole('button', { name: 'My items' }).click()
  await expect(ada.getByRole('article')).toContainText('Completed')
  await ada.getByRole('button', { name: 'Remove listing' }).click()
  await ada.getByRole('dialog').getByRole('button', { name: 'Remove listing' }).click()
  await expect(ada.getByRole('article')).toContainText('Removed')
  await bola.goto('/#buy-sell')
  await expect(bola.getByText('No matching items.')).toBeVisible()
})

test('what comes after a listing without an answer is another one', async ({ town, memberPage, faults }) => {
  faults.expect(/ERR_FAILED .*tav_market_/)
  const seller = await town.member()
  const page = await memberPage(seller)
  const form = page.getByRole('dialog')
  const offer = async (item: string) => {
    await form.getByLabel('Item name').fill(item)
    await form.getByLabel('Pickup town / meeting point').fill('Ferun')
    await form.getByRole('button', { name: 'Publish listing' }).click()
  }
  await page.goto('/#buy-sell')
  await expect(page.getByText('0 listings')).toBeVisible()
  await page.route('**/rpc/tav_market_*', async (route) => {
    if (route.request().url().endsWith('_save')) await route.fetch()
    await route.abort()
  })
  await page.getByRole('button', { name: 'Sell an item' }).click()
  await offer('Clay pot')
  await expect(form.getByText('Could not save. Please try again.')).toBeVisible()
  await form.getByRole('button', { name: 'Close' }).click()

  await page.unroute('**/rpc/tav_market_*')
  await page.getByRole('button', { name: 'Sell an item' }).click()
  await offer('Clay lamp')
  await expect(form).toBeHidden()
  await expect(page.getByRole('heading', { name: 'Clay pot' })).toBeVisible()
  // The list knows the last one by now.
  await page.getByRole('button', { name: 'Sell an item' }).click()
  await expect(form.getByLabel('Item name')).toHaveValue('')
  expect(
    await town.sql('select title from tav_market_items where seller_id = $1 order by created_at', [
      seller.id,
    ]),
  ).toEqual([{ title: 'Clay pot' }, { title: 'Clay lamp' }])
})

test('a shared link leads to its listing, in its market, also through the sign-in', async ({
  town,
  memberPage,
  page: friend,
}) => {
  const seller = await town.member()
  const [listing] = await town.sql<{ id: string }>(
    `insert into tav_market_items (seller_id, trade, category, title, unit, location)
     values ($1, 'sell', 'wood', 'Teak boards', 'm3', 'Ferun') returning id`,
    [seller.id],
  )
  const page = await memberPage(await town.member())
  await page.goto('/#buy-sell')
  const timber = page.getByRole('button', { name: 'Wood & timber' })
  await timber.click()
  await expect(timber, 'the chosen tab comes into sight').toBeInViewport({ ratio: 1 })
  await page.getByRole('button', { name: 'Share Teak boards' }).click()
  const text = await page.getByLabel('Product details and link').inputValue()
  expect(text).toContain('Price to be agreed')
  const address = text.split('\n').pop()!
  expect(address).toContain(`?market_item=${listing!.id}#buy-sell`)

  const { email } = await town.member()
  await friend.goto(address)
  await friend.getByRole('textbox', { name: 'Email' }).fill(email)
  await friend.getByRole('button', { name: 'Email me a sign-in link' }).click()
  await expect.poll(async () => (await town.outbox()).find(({ to }) => to === email)?.text).toBeTruthy()
  // The e-mailed link opens another tab.
  const letter = (await town.outbox()).find(({ to }) => to === email)!
  await friend.goto(letter.text.match(/https?:\/\/\S+/)![0])
  await friend.getByRole('button', { name: 'Continue', exact: true }).click()
  await expect(friend.getByRole('button', { name: 'Wood & timber' })).toHaveAttribute('aria-pressed', 'true')
  await expect(friend.locator(`[data-market-item="${listing!.id}"]`)).toBeFocused()
})

test('a listing that is being published keeps its form, which says why it was refused', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/status of 400 .*tav_market_save/)
  const page = await memberPage(await town.member())
  const answer = gate()
  const refused = { code: 'P0001', message: 'Wait a little before you add more.' }
  await page.route(
    '**/rpc/tav_market_save',
    async (route) => {
      await answer.opened
      await route.fulfill({ status: 400, json: refused })
    },
    { times: 1 },
  )
  await page.goto('/#buy-sell')
  // Whoever looks for something else is led to what they have posted.
  await page.getByLabel('What are you looking for?').fill('yam')
  await page.getByRole('button', { name: 'Sell an item' }).click()
  const form = page.getByRole('dialog')
  await form.getByLabel('Item name').fill('Clay pot')
  await form.getByLabel('Pickup town / meeting point').fill('Ferun')
  await form.getByRole('button', { name: 'Publish listing' }).click()
  await expect(form.getByText('Saving your listing…')).toBeVisible()
  for (let times = 0; times < 5; times++) await page.keyboard.press('Escape')
  answer.open()
  await expect(form.getByText(refused.message)).toBeVisible()
  await expect(form.getByLabel('Item name')).toHaveValue('Clay pot')

  await form.getByRole('button', { name: 'Publish listing' }).click()
  await expect(form).toBeHidden()
  await expect(page.getByLabel('What are you looking for?')).toHaveValue('yam')
  await said(page).getByRole('button', { name: 'Show it' }).click()
  await expect(page.getByRole('article').filter({ hasText: 'Clay pot' })).toBeFocused()
})

test('the market says how many items it offers before all have come', async ({ town, memberPage }) => {
  const member = await town.member()
  await town.sql(
    `insert into tav_market_items (seller_id, trade, category, title, unit, location, status)
     select $1, 'sell', case when n <= 10 then 'cocoa' else 'farm' end, 'Yam ' || n, 'piece', 'Ferun',
       case when n > 90 then 'sold' else 'active' end
     from generate_series(1, 100) n`,
    [member.id],
  )
  const page = await memberPage(await town.member())
  const others = gate()
  await page.route('**/tav_market_items*limit=300*', async (route) => {
    await others.opened
    await route.continue()
  })
  await page.goto('/#buy-sell')
  await expect(page.getByText('80 listings')).toBeVisible()
  others.open()
})

test('listings that a broken line kept away come by themselves once it is back', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/Failed to load resource|ERR_INTERNET_DISCONNECTED/)
  const page = await memberPage(await town.member())
  await page.route('**/tav_market_items?*', (route) => route.abort())
  await page.goto('/#buy-sell')
  const notRead = page.getByText('Please use Refresh to try again.')
  await expect(notRead).toBeVisible()
  await page.context().setOffline(true)
  await page.unroute('**/tav_market_items?*')
  await page.context().setOffline(false)
  await expect(notRead).toBeHidden()
})
