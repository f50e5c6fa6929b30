/*
 * Plays through the games page in a browser as a signed-in member: choosing a game, signing out,
 * and coming back without a network. Each test makes its own member and page, and its steps build
 * on one another, so their order matters. Fetched code and visible sections serve as evidence that
 * a game is loaded when chosen and put away when it should be.
 */
import { fetchedCode } from '../../tests/support/fetched-code.ts'
import { expect, test } from '../../tests/support/town.ts'
import { workerReady } from '../../tests/support/worker.ts'
import { withoutGraphics } from './adventures/undrawn.ts'
import { openGame, openGames } from './shared/open-game.ts'

test('a member finds six games, one on screen at a time, each fetched when it is chosen', async ({
  town,
  memberPage,
}) => {
  const page = await memberPage(await town.member())
  // An init script takes effect when a document loads, so it is added before the games are opened.
  await page.addInitScript(withoutGraphics)
  await openGames(page)
  const hub = page.getByRole('navigation', { name: 'Choose a game' })
  const welcome = page.getByRole('heading', { name: 'A little adventure from home.' })
  // A list here checks the number of buttons and their order as well as the words.
  await expect(hub.getByRole('button')).toHaveText([
    'Word search',
    'Arkelo Ludo',
    'Arkelo Whot',
    'Ayò Ọlọ́pọ́n',
    'Rovor Ozadu',
    'Vezer Uzidudave',
  ])
  await expect(welcome).toBeVisible()
  await expect(page.locator('#gamesSignIn')).toBeHidden()
  // Together with the same check after the choice, this shows that choosing Ludo is what fetches
  // its code.
  expect(await fetchedCode(page)).not.toContain('ludo')

  await openGame(page, 'Arkelo Ludo')
  await page.getByRole('button', { name: 'Practice on this device' }).click()
  expect(await fetchedCode(page)).toContain('ludo')
  await expect(welcome).toBeHidden()

  await hub.getByRole('button', { name: 'Arkelo Whot' }).click()
  await expect(page.locator('#arkeloLudo')).toBeHidden()
  await expect(page.locator('#arkeloWhot')).toBeVisible()
  await expect(hub.getByRole('button', { pressed: true })).toHaveText('Arkelo Whot')
  await hub.getByRole('button', { name: 'Arkelo Ludo' }).click()
  // Practice was begun before the change to Whot, so this text shows that Ludo was hidden with its
  // state kept.
  await expect(page.getByText('Practice · pass and play')).toBeVisible()

  await page.locator('.brand').click()
  await expect(hub).toBeHidden()
  await openGames(page)
  await expect(welcome).toBeVisible()
  // Leaving the page forgets the choice, so coming back brings the welcome and no pressed button.
  await expect(hub.getByRole('button', { pressed: true })).toHaveCount(0)
})

test('whoever signs out anywhere on the page leaves the games', async ({ town, memberPage }) => {
  const page = await memberPage(await town.member())
  await page.goto('/')
  const root = page.locator('html')
  await expect(root).toHaveAttribute('data-games-locked', 'false')
  await page.evaluate(() => {
    // Listens before signing out, or the event could be missed. The class on the body carries the
    // news out to the test.
    addEventListener('tavro-game-access', () => document.body.classList.add('heard'))
    void window.TavroCommunity.client!.auth.signOut()
  })
  await expect(root).toHaveAttribute('data-games-locked', 'true')
  await expect(page.locator('body')).toHaveClass(/heard/)
})

test('the games lock the moment nobody is signed in', async ({ town, memberPage }) => {
  const page = await memberPage(await town.member())
  await page.addInitScript(withoutGraphics)
  await openGame(page, 'Arkelo Ludo')
  await expect(page.getByRole('button', { name: 'Create room' })).toBeVisible()
  // The promise is handed back, so the test goes on only after the sign-out has settled.
  await page.evaluate(() => window.TavroCommunity.client!.auth.signOut())
  await expect(page.locator('#arkeloLudo')).toBeHidden()
  await page.getByRole('button', { name: 'Cancel' }).click()

  // Even while something still shows them, nothing can be chosen, and the way in stands there.
  const locked = await page.evaluate(() => {
    let heard = 0
    // Counts clicks that bubble up to the document; zero means that the click on the locked game
    // never got that far.
    document.addEventListener('click', () => heard++)
    window.TavroGames!.renderVisibility(true)
    document.querySelector<HTMLElement>('[data-game="whot"]')!.click()
    // An element without a box has no rectangles, so this also catches one whose parent is hidden.
    const seen = ['gamesHub', 'arkeloLudo', 'arkeloWhot', 'gamesWelcome', 'gamesSignIn'].filter(
      (id) => document.getElementById(id)!.getClientRects().length,
    )
    return { heard, seen }
  })
  expect(locked).toEqual({ heard: 0, seen: ['gamesSignIn'] })
})

test.describe('on a device that keeps the page', () => {
  test.use({ serviceWorkers: 'allow' })

  test('a game that was opened once is there without a network', async ({ town, memberPage, faults }) => {
    faults.expect(/ERR_INTERNET_DISCONNECTED|ERR_FAILED|Failed to fetch|WebSocket/)
    const page = await memberPage(await town.member())
    await page.goto('/')
    // A service worker sees only the requests of a page it controls, so it has to be ready before
    // the game is fetched.
    await workerReady(page)
    await openGame(page, 'Word search')
    const heading = page.getByRole('heading', { name: 'Words from home' })
    await expect(heading).toBeVisible()
    // The game's code, its styles and whatever it shares with others.
    const isKept = () =>
      page.evaluate(async () => {
        // The heading is already visible, so the game's files are among these entries.
        // `caches.match` gives undefined for a file that no cache holds, and one such file makes
        // the result false.
        const fetched = performance
          .getEntriesByType('resource')
          .filter(({ name }) => name.includes('/assets/'))
        const kept = await Promise.all(fetched.map(({ name }) => caches.match(name)))
        return kept.every(Boolean)
      })
    // Files may still be on their way into the cache when the heading shows, hence the polling.
    await expect.poll(isKept).toBe(true)
    await page.context().setOffline(true)
    await page.goto('/#games')
    await expect(page.getByRole('button', { name: /Word search/ })).toBeVisible()
    // Going to an address that differs only after the # does not load the document again; the
    // reload does, now without a network.
    await page.reload()
    await page.getByRole('button', { name: /Word search/ }).click()
    await expect(heading).toBeVisible()
    // Ludo was not opened before the network went, so its code cannot be fetched and the hub shows
    // its note instead.
    await page.getByRole('button', { name: /Ludo/ }).click()
    await expect(page.getByText('could not be loaded')).toBeVisible()
  })
})
