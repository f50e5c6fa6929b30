/*
 * Checks how the site behaves as an app: offline, when searching, with the Back button, and when
 * feedback is turned into a post. Members and posts come from the test town, some of them written
 * straight into its database. Where the order of answers matters, a gate or an aborted request
 * decides it instead of chance. Several tests call functions that the page puts on window, so they
 * first wait until the code behind them has loaded.
 */
import { expectAccessible } from '../support/accessible.ts'
import { gate } from '../support/gate.ts'
import { said } from '../support/said.ts'
import { expect, test } from '../support/town.ts'
import { workerReady } from '../support/worker.ts'

test.describe('the installed app', () => {
  // The tests in this group need the service worker, which keeps the files for use without a
  // network.
  test.use({ serviceWorkers: 'allow', permissions: ['notifications'] })

  test('opens without a network, and keeps nothing private', async ({ town, memberPage, faults }) => {
    // Going offline makes requests and the live connection fail, so these messages are announced
    // beforehand.
    faults.expect(/ERR_INTERNET_DISCONNECTED|ERR_FAILED|Failed to fetch|WebSocket/)
    const page = await memberPage(await town.member({ firstName: 'Kemi' }))
    // The query is a trap: no kept address may contain it, as checked below.
    await page.goto('/?ref=0123456789abcdef0123456789abcdef')
    await expect(page.getByRole('heading', { name: 'Ẹ káàbọ̀, Kemi' })).toBeVisible()
    await workerReady(page)
    // The first visit installs the worker. The second load shows that the page also opens with it
    // in place.
    await page.reload()
    await expect(page.getByRole('heading', { name: 'Ẹ káàbọ̀, Kemi' })).toBeVisible()

    const kept = await page.evaluate(async () => {
      const stores = await Promise.all((await caches.keys()).map((name) => caches.open(name)))
      const requests = (await Promise.all(stores.map((store) => store.keys()))).flat()
      return requests.map((request) => request.url)
    })
    // An empty cache would pass the next check without proving anything, so there must be
    // something in it first.
    expect(kept.length).toBeGreaterThan(10)
    // Lists what should not have been kept: addresses outside the site, and those with a query.
    // The list has to be empty.
    expect(kept.filter((url) => !url.startsWith(`${town.siteUrl}/`) || url.includes('?'))).toEqual([])

    await page.context().setOffline(true)
    await expect(said(page)).toHaveText(/^You're offline. Posts and chat will come back/)
    // An hour later the session has to be renewed, which needs the network.
    await page.evaluate(() => {
      const session = JSON.parse(localStorage.getItem('sb-127-auth-token')!)
      // The time counts in seconds since 1970, so 1 is long past and the client must try to renew
      // the session. That fails offline, yet the page still has to open and show the rules.
      localStorage.setItem('sb-127-auth-token', JSON.stringify({ ...session, expires_at: 1 }))
    })
    await page.reload()
    await expect(page.getByText('The forum could not load.')).toBeVisible()
    await page.getByRole('button', { name: 'Open categories' }).click()
    await page.getByRole('button', { name: 'Privacy & Community Rules' }).first().click()
    await expect(page.getByRole('heading', { name: 'Privacy policy' })).toBeVisible()
    await page.context().setOffline(false)
    await expect(said(page)).toHaveText('Back online')
    await page.getByRole('link', { name: 'Tavro Arkelo' }).click()
    await expect(page.getByRole('heading', { name: 'Ẹ káàbọ̀, Kemi' })).toBeVisible()

    // Empties the caches but leaves the worker installed. The notice at an address not visited
    // before thus cannot come from a kept page.
    await page.evaluate(async () => {
      for (const name of await caches.keys()) await caches.delete(name)
    })
    await page.context().setOffline(true)
    await page.goto('/nowhere')
    await expect(page.getByRole('heading', { name: "You're offline" })).toBeVisible()
    await page.context().setOffline(false)
  })

  test('passes the browser’s checks for installing', async ({ page }) => {
    await page.goto('/')
    await workerReady(page)
    // The question goes to the browser itself over the DevTools protocol, which only Chromium
    // offers.
    const browser = await page.context().newCDPSession(page)
    const { installabilityErrors } = await browser.send('Page.getInstallabilityErrors')
    // A private window installs nothing; every other reason would be ours.
    expect(installabilityErrors.filter((one) => one.errorId !== 'in-incognito')).toEqual([])
  })
})

test('a member finds a post by a word without its accents, by keyboard alone', async ({
  town,
  memberPage,
}) => {
  // Nobody else in the town is called so.
  const ada = await town.member({ firstName: 'Aduke' })
  await town.sql(
    `insert into threads (title, body, author_id) values ('Café by the market', 'Opens on Monday.', $1)`,
    [ada.id],
  )
  const page = await memberPage(ada)
  await page.goto('/')
  await expect(page.getByText('Café by the market')).toBeVisible()
  await page.waitForFunction(() => window.TavroSearch)
  // The slash opens the search from anywhere on the page, and typing goes straight into its field
  // without a click.
  await page.keyboard.press('/')
  await page.keyboard.type('cafe')
  await expect(page.getByRole('button', { name: /Café by the market/ }).last()).toBeVisible()
  await expect(page.getByRole('dialog').getByRole('status')).toHaveText(/Posts \d/)
  await expectAccessible(page, '.ss-overlay')
  // From the field, the arrow moves to the first result and Enter opens it, which also has to
  // close the search.
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('dialog', { name: 'Search Tavro' })).toBeHidden()
  await expect(page).toHaveURL(/#post-/)

  // The keys lead on from a member to what they wrote.
  await page.keyboard.press('/')
  await page.keyboard.type(ada.name)
  await page.locator('[data-ss-member]').first().focus()
  await page.keyboard.press('Enter')
  // Choosing a member replaces the results with what that member wrote. The focus must land inside
  // the new list, or the arrow keys would have nowhere to start.
  await expect(page.getByRole('button', { name: '← Back to results' })).toBeFocused()
  const found = page.getByRole('dialog').getByRole('button', { name: /Café by the market/ })
  await expect(found).toBeVisible()
  await page.keyboard.press('ArrowDown')
  await expect(found).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog', { name: 'Search Tavro' })).toBeHidden()
})

test('posts are found above events, whoever answers first; the last row can be reached, and others are counted', async ({
  town,
  memberPage,
  faults,
}) => {
  const member = await town.member()
  await town.sql(
    `insert into town_events (kind, title, starts_at, status) values ('festival', 'Zamba night', now(), 'published')`,
  )
  await town.sql(
    `insert into threads (title, body, author_id) select 'Zamba ' || n, 'Again', $1 from generate_series(1, 10) n`,
    [member.id],
  )
  const page = await memberPage(member)
  // Holds back the answer for posts, so that the events, which do not need this request, are sure
  // to appear first.
  const answer = gate()
  await page.route(/rpc\/tav_search$/, async (route) => {
    await answer.opened
    await route.continue()
  })
  await page.goto('/')
  await page.waitForFunction(() => window.TavroSearch)
  await page.evaluate(() => window.TavroSearch!.open())
  await page.getByLabel('Search Tavro').last().fill('zamba')
  const sections = page.getByRole('dialog').getByRole('heading')
  await expect(sections).toHaveText(['Festivals & events 1'])
  answer.open()
  // The late posts go above the events that are already shown. Ten were found and two are only
  // counted, so eight have rows.
  await expect(sections).toHaveText(['Posts 10', 'Festivals & events 1'])
  await expect(page.getByText('and 2 more.')).toBeVisible()
  const last = page.getByRole('dialog').locator('.ss-row').last()
  await last.scrollIntoViewIfNeeded()
  await expect(last).toBeInViewport({ ratio: 1 })

  // Over a broken line nothing that was found for other words stays, and the question is asked again.
  faults.expect(/ERR_FAILED/)
  // Playwright asks the newest matching route first, so this one takes over from the gate above.
  await page.route(/rpc\/tav_search$/, (route) => route.abort())
  await page.getByLabel('Search Tavro').last().fill('again')
  await expect(page.getByText('Posts and members could not be searched.').last()).toBeVisible()
  // The results for "zamba" have to vanish although the new search failed. Otherwise they would
  // look like answers to "again".
  await expect(sections).toHaveCount(0)
  await page.unrouteAll()
  // The network was not really gone, so the event is sent by hand. The same words are searched
  // again, and only the ten posts have "Again" in their text.
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await expect(sections).toHaveText(['Posts 10'])
})

// Three calls in a row: the first closes the form, the second goes from the rules to the home
// page, and the third returns false because nothing is left to go back from.
test('Back closes what is open, then goes home, then leaves', async ({ town, memberPage }) => {
  const page = await memberPage(await town.member())
  await page.goto('/#privacy')
  await page.evaluate(() => window.TavroCommunity.signIn())
  await page.getByLabel('First name').fill('Changed')
  const back = () => page.evaluate(() => window.tavroBack())
  expect(await back()).toBe(true)
  await expect(page.getByRole('heading', { name: 'Privacy & Community Rules' })).toBeVisible()
  expect(await back()).toBe(true)
  await expect(page.getByRole('heading', { name: /^Ẹ káàbọ̀/ })).toBeVisible()
  // At home with nothing open, the app may be replaced by an update. With the changed form open,
  // the last line expects the opposite.
  await expect.poll(() => page.evaluate(() => window.tavroCanApplyAndroidUpdate())).toBe(true)
  expect(await back()).toBe(false)

  await page.evaluate(() => window.TavroCommunity.signIn())
  await expect(page.getByLabel('First name')).toBeVisible()
  // The name was not saved before Back closed the form, so it must have been kept as a draft.
  await expect(page.getByLabel('First name')).toHaveValue('Changed')
  expect(await page.evaluate(() => window.tavroCanApplyAndroidUpdate())).toBe(false)
})

test('the phone’s own Back leads from a post to where the reading stopped, and keeps a half-written one', async ({
  town,
  memberPage,
}) => {
  const ada = await town.member()
  await town.sql(
    `insert into threads (title, body, author_id)
     select 'Letter ' || n, repeat('Line by line. ', 60), $1 from generate_series(1, 8) n`,
    [ada.id],
  )
  const page = await memberPage(ada)
  // Escape asks the browser to close something, as Back does; only Back comes without a key.
  await page.addInitScript(() => {
    // Runs before the page's own scripts and stops key events at the window. The page's handlers
    // do not see Escape, and only the browser's own request to close remains, as with Back on a
    // phone.
    addEventListener('keydown', (event) => event.stopImmediatePropagation(), true)
  })
  const back = () => page.keyboard.press('Escape')
  await page.goto('/')
  await page.waitForFunction(() => window.tavroBack)
  // The fifth of eight long posts lies far enough down that the page has to scroll to reach it.
  const letter = page.locator('[data-open]').nth(4)
  await letter.scrollIntoViewIfNeeded()
  // The box is measured from the edge of the window, so the same values afterwards mean that the
  // page is scrolled to the same spot.
  const before = await letter.boundingBox()
  await letter.tap()
  await expect(page).toHaveURL(/#post-/)
  await back()
  await expect(page).toHaveURL(/\/$/)
  await expect.poll(() => letter.boundingBox()).toEqual(before)

  // Back also closes a post being written. Its text must be there when the form is opened again.
  await page.getByRole('button', { name: 'Share a post' }).tap()
  await page.locator('#post-body').fill('Half a story')
  await back()
  await expect(page.locator('#post-body')).toBeHidden()
  await page.getByRole('button', { name: 'Share a post' }).tap()
  await expect(page.locator('#post-body')).toHaveValue('Half a story')
})

test('the help with installing is in view on a small phone', async ({ town, memberPage }) => {
  const page = await memberPage(await town.member())
  // On a window this low, help that opens below the button could lie out of sight, so the last
  // line asks for it to be in view in full.
  await page.setViewportSize({ width: 390, height: 700 })
  await page.goto('/')
  await page.waitForFunction(() => window.TavroCommunity?.isRegistered())
  await page.evaluate(() => window.TavroCommunity.signIn())
  await page.getByRole('button', { name: '📲 Install the app' }).click()
  await expect(page.locator('#installHelp')).toBeInViewport({ ratio: 1 })
})

test('feedback becomes a post that the member checks first', async ({ town, memberPage, faults }) => {
  faults.expect(/ERR_FAILED/)
  const page = await memberPage(await town.member())
  // The composer's code does not come for now.
  await page.route(/\/assets\/feed-[^/]+\.js$/, (route) => route.abort())
  await page.goto('/')
  await page.getByRole('button', { name: 'Open categories' }).click()
  await page.getByRole('button', { name: 'Feedback' }).first().click()
  await page.getByLabel('What would you like to share?').selectOption('Problem')
  // Six characters with the spaces, but only two without them. The limit of five therefore has to
  // count after trimming.
  await page.getByLabel('Your opinion').fill('    ab')
  await page.getByRole('button', { name: 'Review my feedback' }).click()
  await expect(page.getByRole('alert').last()).toHaveText('Please write at least 5 characters.')
  await page.getByLabel('Your opinion').fill('The clock is late.')
  // The phone loads the page anew.
  await page.reload()
  // The menu and the form are opened anew after the reload, but the opinion is not typed again,
  // since it must have been kept.
  await page.getByRole('button', { name: 'Open categories' }).click()
  await page.getByRole('button', { name: 'Feedback' }).first().click()
  await page.getByRole('button', { name: 'Review my feedback' }).click()
  await expect(page.locator('#feedbackMessage')).toHaveText(/^This could not be loaded\. /)
  await expect(page.getByLabel('Your opinion')).toHaveValue('The clock is late.')
  await page.unrouteAll()
  // With the file within reach again, the same button works without another reload and passes the
  // text on to the composer.
  await page.getByRole('button', { name: 'Review my feedback' }).click()
  await expect(page.locator('#post-body')).toHaveValue('The clock is late.')
  // Only this tap publishes. The title is put together from the kind chosen in the feedback form.
  await page.getByRole('button', { name: 'Publish post' }).click()
  await expect(page.getByRole('heading', { name: '[Website feedback] Problem' })).toBeVisible()
})
