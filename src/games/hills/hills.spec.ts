/*
 * Plays the game in a browser the way members do, from the list of trails to the canvas and back.
 * The tests cover saving and going on, touch control on an upright phone with a call coming in,
 * and recovery from a failed load or a lost graphics context. They read the state from the page
 * itself: the card, the coin count, the hearts and the progress bar. The engine's own rules are
 * not tried here in detail.
 */
import type { Page } from '@playwright/test'
import { expectAccessible } from '../../../tests/support/accessible.ts'
import { ask, befriend } from '../../../tests/support/friends.ts'
import { expect, test } from '../../../tests/support/town.ts'
import { countInsteadOfDrawing } from '../adventures/undrawn.ts'
import { openGame } from '../shared/open-game.ts'

const card = (page: Page) => page.locator('.aha-card')
const coins = (page: Page) => page.locator('[data-aha-pods]')
/** How far the runner has come, in hundredths of the trail. */
const progress = (page: Page) =>
  page.locator('[data-aha-progress]').evaluate((bar: HTMLElement) => Number.parseFloat(bar.style.width))

async function openHills(page: Page) {
  // Has to come before the game opens, as an init script runs ahead of the page's own scripts. It
  // runs again after a reload, so it need not be added twice.
  await page.addInitScript(countInsteadOfDrawing)
  await openGame(page, 'Vezer Uzidudave')
  await openTrails(page)
}

/** Starts the chosen trail and waits until it stands, which takes a busy machine its time. */
async function play(page: Page, name: 'Play this trail →' | 'Continue trail →' = 'Play this trail →') {
  // The button's name depends on whether a run is saved, so the caller also states which of the
  // two is expected.
  await page.getByRole('button', { name }).tap()
  await expect(page.locator('.aha-canvas')).toBeVisible()
  await expect(card(page)).toBeHidden({ timeout: 60_000 })
}

/** The rescue expedition shares the place, and stands before the trails. */
const openTrails = (page: Page) => page.getByRole('button', { name: 'Earlier trail game ↗' }).tap()

test('a member runs, pauses, leaves, and goes on from the banner after a reload', async ({
  town,
  memberPage,
}) => {
  // Waiting for a trail alone may take up to 60 seconds, so the whole test needs more than that.
  test.setTimeout(120_000)
  const ada = await town.member()
  const page = await memberPage(ada)
  await openHills(page)
  await expectAccessible(page, '#arkeloHillsAdventure')
  await page.getByRole('button', { name: 'Back to Deziv Ererovivu' }).tap()
  await openTrails(page)

  // The page itself looks out for the message, which goes after a moment.
  const mission = page.waitForFunction(
    () =>
      document.querySelector('.aha-message')?.textContent ===
      'Collect cocoa and find your feet on the village trail.',
    null,
    { timeout: 60_000 },
  )
  await play(page)
  // The wait was begun before the start. Begun only now, it could miss a message that has already
  // gone.
  await mission
  await page.keyboard.down('ArrowRight')
  await expect(coins(page)).not.toHaveText('0/37')
  await page.keyboard.press('p')
  await expect(card(page)).toContainText('The hills can wait.')
  await expectAccessible(page, '#arkeloHillsAdventure')
  await page.getByRole('button', { name: 'Save & exit' }).tap()
  await openTrails(page)
  await expect(page.getByRole('button', { name: 'Continue trail →' })).toBeVisible()

  // The banner halfway was reached.
  await page.evaluate((key) => {
    // Changes the stored run instead of playing half a trail: at the banner, with two hearts, and
    // with further trails to choose from. The rest of the save stays as the game wrote it.
    const kept = JSON.parse(localStorage.getItem(key)!)
    localStorage.setItem(
      key,
      JSON.stringify({ ...kept, highest: 3, run: { ...kept.run, checkpoint: 1, health: 2 } }),
    )
  }, `tavro-hills-adventure-v1:${ada.id}`)
  // Makes the game read the changed save from storage.
  await page.reload()
  // Another trail would replace this run.
  await page.getByLabel('Your trail').selectOption('3. Arkelo Cloud Walk')
  await page.getByRole('button', { name: 'Play this trail →' }).tap()
  // Starting another trail must ask first, and keeping the saved run must leave it ready to go on
  // below.
  await expect(page.getByText('Replace the saved run on 1. Kuve Cocoa Trail?')).toBeVisible()
  await page.getByRole('button', { name: 'Keep saved run' }).tap()
  await page.getByLabel('Your trail').selectOption('1. Kuve Cocoa Trail')
  await play(page, 'Continue trail →')
  await expect(page.getByRole('img', { name: '2 of 3 hearts' })).toBeVisible()
  // The first trail has its banner at 47 of 92, about 51 hundredths, so a run begun at the start
  // would fail here.
  expect(await progress(page)).toBeGreaterThan(50)

  // The phone's Back leaves the run first, then the games.
  await page.evaluate(() => window.tavroBack())
  await openTrails(page)
  await expect(page.getByLabel('Your trail')).toBeVisible()
})

test('an upright phone shows the trail lying down, one thumb runs while the other jumps, and a call pauses the run', async ({
  town,
  memberPage,
}) => {
  test.setTimeout(120_000)
  const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
  // The two are made friends first, which gives the chat that the call below is made in.
  const chat = await befriend(town, ada, bola)
  const page = await memberPage(ada)
  await openHills(page)
  await play(page)
  const canvas = (await page.locator('.aha-canvas').boundingBox())!
  expect([canvas.width, canvas.height].map(Math.round)).toEqual([390, 844])
  // The box above is measured as it appears on the screen, 390 wide. `clientWidth` ignores
  // transforms, so 844 shows that the canvas is laid out wide and then turned.
  expect(await page.locator('.aha-canvas').evaluate(({ clientWidth }) => clientWidth)).toBe(844)

  // A `tap` lifts the finger at once. Raw touch events can keep one thumb down while another comes
  // and goes.
  const line = await page.context().newCDPSession(page)
  const thumb = async (name: string, id: number) => {
    const { x, y, width, height } = (await page.getByRole('button', { name, exact: true }).boundingBox())!
    // The middle of the button. The id tells the browser which finger is which from one event to
    // the next.
    return { x: x + width / 2, y: y + height / 2, id }
  }
  const [runs, jumps] = [await thumb('Run right', 1), await thumb('Jump', 2)]
  await line.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [runs] })
  // The list names every finger on the glass, so the running thumb is sent again beside the new
  // one.
  await line.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [runs, jumps] })
  // The other thumb is lifted.
  await line.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: [runs] })
  // Progress after the jumping thumb has gone shows that lifting it did not stop the running one.
  await expect.poll(() => progress(page)).toBeGreaterThan(4)

  await ask(town, bola, 'tav_call_start($1)', chat)
  await expect(page.getByRole('alertdialog')).toContainText('Incoming call')
  await expect(card(page)).toContainText('Paused for your call.')
  const stopped = await progress(page)
  await page.getByRole('alertdialog').getByRole('button', { name: 'Decline' }).tap()
  // Declining the call must not set the run going by itself; that takes the button below.
  expect(await progress(page)).toBe(stopped)
  await page.getByRole('button', { name: 'Resume' }).tap()
  await expect(card(page)).toBeHidden()
})

test('a trail that does not load, or loses the graphics card, can be tried again', async ({
  town,
  memberPage,
  faults,
}) => {
  test.setTimeout(120_000)
  // The request stopped below is reported by the browser as an error, so it is announced as
  // expected.
  faults.expect(/ERR_FAILED/)
  const page = await memberPage(await town.member())
  await openHills(page)
  // Stops only the scene's script, so the page and its card still work and can tell of the
  // failure.
  await page.route(/scene-[^/]*\.js/, (route) => route.abort())
  await page.getByRole('button', { name: 'Play this trail →' }).tap()
  await expect(card(page)).toContainText('Check your connection, then try again.')
  // Lets the script through again; otherwise the second try would fail like the first.
  await page.unrouteAll()
  await page.getByRole('button', { name: 'Return to Games' }).tap()
  await openTrails(page)
  // The run was already kept although its trail never stood, so the button now offers to continue.
  await play(page, 'Continue trail →')

  await page.locator('canvas').evaluate((canvas: HTMLCanvasElement) => {
    // Asking for the same kind of context again returns the one the game draws with, so this takes
    // away the real one.
    canvas.getContext('webgl2')!.getExtension('WEBGL_lose_context')!.loseContext()
  })
  await expect(card(page)).toContainText('Reload at your safe checkpoint')
  // The pause key must not replace this card, or the button to reload would be gone.
  await page.keyboard.press('p')
  await page.getByRole('button', { name: 'Reload 3D trail' }).tap()
  await expect(card(page)).toBeHidden({ timeout: 60_000 })
})
