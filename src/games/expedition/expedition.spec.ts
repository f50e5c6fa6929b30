/*
 * Plays the expedition in a real browser, from the lobby through the briefing into a mission and
 * back, with keys, mouse and raw touches. What a test wants in storage or patched in the page has
 * to be registered before the game is opened. Inside a mission the picture runs on while the test
 * waits, so a watcher is set before the deed that brings the awaited words, and its promise is
 * awaited afterwards.
 */
import type { Page } from '@playwright/test'
import { expectAccessible } from '../../../tests/support/accessible.ts'
import { ask, befriend } from '../../../tests/support/friends.ts'
import { shot } from '../../../tests/support/shot.ts'
import { expect, type Member, test } from '../../../tests/support/town.ts'
import { countInsteadOfDrawing } from '../adventures/undrawn.ts'
import { openGame } from '../shared/open-game.ts'

const section = '#arkeloHillsAdventure'
async function openExpedition(page: Page) {
  // An init script takes effect from the next page load on, so this has to come before the game is
  // opened.
  await page.addInitScript(countInsteadOfDrawing)
  await openGame(page, 'Vezer Uzidudave')
}
const enter = (page: Page) => page.getByRole('button', { name: /ENTER THE FARM/ })
const paused = (page: Page) => page.getByRole('heading', { name: 'Mission paused' })
const keyOf = ({ id }: Member) => `tavro-cocoa-rescue-v1:${id}`
/**
 * Writes the journey before the page's own scripts read storage. It has to be called ahead of
 * openExpedition, and a reload of the page would write the same journey again.
 */
const keep = (page: Page, member: Member, journey: object) =>
  page.addInitScript(
    ([key, saved]) => localStorage.setItem(key!, saved!),
    [keyOf(member), JSON.stringify(journey)],
  )

/** A farm whose guards do not see as far as the camp: whoever is slow there is not shot. */
const easy = { difficulty: 'easy' }

async function arrive(page: Page) {
  const go = page.getByRole('button', { name: 'Enter the farm →' })
  // The click itself waits for the briefing's button, up to a minute, as the mission has to load
  // first.
  await go.click({ timeout: 60_000 })
}

/** Pauses the mission in the very picture that shows these words; what is returned waits for it. */
async function pauseAt(page: Page, words: string) {
  // The promise comes back wrapped in an object. A bare promise would be awaited here, and the
  // test could never go on to cause the words it waits for.
  const watch = await page.evaluateHandle((words) => {
    const pause = (rest: () => void) =>
      new MutationObserver((_, observer) => {
        if (!document.querySelector('.te-hud')?.textContent?.includes(words)) return
        // Pausing changes the page too. Were the observer still on, that change could call it
        // again while the words still stand, and tavroBack would run twice.
        observer.disconnect()
        window.tavroBack()
        rest()
      }).observe(document.body, { subtree: true, childList: true, characterData: true })
    return { rests: new Promise<void>(pause) }
  }, words)
  return () => watch.evaluate(({ rests }) => rests)
}

/** One finger on the screen. */
async function fingerOn(page: Page) {
  // Raw touch events let a test hold a finger down and move it step by step, which a plain tap
  // cannot do. The session speaks the DevTools protocol, so this needs Chromium.
  const line = await page.context().newCDPSession(page)
  return (type: 'touchStart' | 'touchMove' | 'touchEnd', x = 0, y = 0) =>
    line.send('Input.dispatchTouchEvent', { type, touchPoints: type === 'touchEnd' ? [] : [{ x, y }] })
}

test('a member takes up a weapon, fires, leaves and goes on', async ({ town, memberPage }) => {
  test.setTimeout(120_000)
  const ada = await town.member()
  const page = await memberPage(ada)
  await keep(page, ada, easy)
  await openExpedition(page)
  await expect(enter(page)).toContainText('Play')
  await expectAccessible(page, section)
  await shot(page, 'expedition-lobby')

  await enter(page).click()
  await arrive(page)
  // Set before the key goes down, so the message cannot come and go unseen. The key is let go only
  // once the pause has come.
  const isArmed = await pauseAt(page, 'Sidearm collected · F or Fire to shoot.')
  await page.keyboard.down('w')
  await isArmed()
  await page.keyboard.up('w')
  await expect(page.getByText('12 / 48')).toBeVisible()
  await expectAccessible(page, section)
  const hasFired = await pauseAt(page, '11 / 48')
  // Escape toggles the pause, so here it continues the mission that the watcher has halted.
  await page.keyboard.press('Escape')
  await expect(paused(page)).toBeHidden()
  await page.keyboard.press('f')
  await hasFired()

  // The right button of the mouse aims, and a click fires meanwhile.
  await page.keyboard.press('Escape')
  await expect(paused(page)).toBeHidden()
  const hasFiredAgain = await pauseAt(page, '10 / 48')
  await page.mouse.move(200, 90)
  await page.mouse.down({ button: 'right' })
  await expect(page.locator(section)).toHaveClass(/te-aiming/)
  // The weapon takes its time between two shots.
  while (!(await paused(page).isVisible())) {
    // While the right button is held, the left one raises no pointerdown of its own. The controls
    // therefore hear this click through mousedown, which sets the travel back to 0, and mouseup,
    // which asks for the shot.
    await page.mouse.down()
    await page.mouse.up()
  }
  await hasFiredAgain()
  await page.mouse.up({ button: 'right' })

  // After a click on a button the keys belong to the game again.
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Sound on' }).click()
  await expect(page.locator('.aha-canvas')).toBeFocused()
  // Were the sound button still focused, Space would press it again and the label would return to
  // its first wording.
  await page.keyboard.press(' ')
  await expect(page.getByRole('button', { name: 'Sound off' })).toBeVisible()

  await page.keyboard.press('Escape')
  await expect(paused(page)).toBeVisible()
  // The Tab key stays on the card.
  await expect(page.getByRole('button', { name: 'Continue' })).toBeFocused()
  await page.keyboard.press('Tab')
  await expect(page.getByRole('button', { name: 'Save & exit' })).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(enter(page)).toBeFocused()
  await expect(enter(page)).toContainText('Continue')
})

/**
 * A run in the form in which it is stored, so defeated is a plain list here, while a live run
 * keeps a set. Progress 2 stands for the two rescued workers.
 */
const run = {
  version: 2,
  combatVersion: 2,
  chapter: 1,
  progress: 2,
  highest: 2,
  difficulty: 'normal',
  health: 80,
  lives: 2,
  weapon: 'sidearm',
  ammo: 9,
  reserve: 30,
  defeated: [0, 1, 2, 3],
  taken: ['camp-weapon'],
}
const twoRescued = { run, highest: 2 }

test('two rescued workers are not lost to a slip', async ({ town, memberPage }) => {
  const ada = await town.member()
  const page = await memberPage(ada)
  await keep(page, ada, twoRescued)
  await openExpedition(page)
  await expect(enter(page)).toContainText('Continue')
  await page.getByRole('button', { name: 'Missions' }).click()
  await page.getByRole('button', { name: /The Empty Store/ }).click()
  await enter(page).click()
  // Starting another mission has to ask first, because only one run is kept. Declining leaves the
  // player in the lobby with the other mission still chosen.
  const question = page.getByRole('group', { name: /Replace your saved mission at Soriba Ridge Farm/ })
  await question.getByRole('button', { name: 'Keep saved mission' }).click()
  await expect(enter(page)).toContainText('Replay')

  await page.getByRole('button', { name: 'Earlier trail game ↗' }).click()
  await page.getByRole('button', { name: '← Back to Deziv Ererovivu' }).click()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('button', { name: 'Vezer Uzidudave' })).toBeFocused()
  await expect(page.locator(section)).toBeHidden()
})

test('a choice in a second tab leaves what the first has reached', async ({ town, memberPage }) => {
  const ada = await town.member()
  const page = await memberPage(ada)
  await openExpedition(page)
  // A page of the same context shares its local storage, as a second tab does.
  const second = await page.context().newPage()
  await openGame(second, 'Vezer Uzidudave')
  // Written only after both tabs have opened, so the second one loaded without this run. Had it
  // saved its own earlier state along with the new guardian, the run would be gone below.
  await page.evaluate(
    ([key, saved]) => localStorage.setItem(key!, saved!),
    [keyOf(ada), JSON.stringify(twoRescued)],
  )
  await expect(enter(second)).toContainText(/Replay|Continue/)
  await second.getByRole('button', { name: 'Change' }).click()
  await second.getByLabel('Your guardian').selectOption('Tola')
  const kept = await second.evaluate((key) => JSON.parse(localStorage.getItem(key)!), keyOf(ada))
  expect(kept).toMatchObject({ ...twoRescued, hero: 'Tola' })
})

test('an eager second tap does not begin again, and a graphics card lost while loading is told', async ({
  town,
  memberPage,
}) => {
  test.setTimeout(120_000)
  const page = await memberPage(await town.member())
  await page.addInitScript(() => {
    const open = HTMLCanvasElement.prototype.getContext
    // An ordinary function, not an arrow, because the canvas arrives as this.
    HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, ...asked: unknown[]) {
      const card = open.apply(this, asked as [string]) as WebGL2RenderingContext
      // The flag is read at each call, so the loss can be switched on for a later start without
      // loading the page again. The timeout lets the caller receive its context before it is lost.
      if (sessionStorage.getItem('lose') && asked[0] === 'webgl2')
        setTimeout(() => card.getExtension('WEBGL_lose_context')?.loseContext())
      return card
    } as typeof open
  })
  await openExpedition(page)
  await enter(page).tap()
  const back = page.getByRole('button', { name: 'Back to campaign' })
  // A trial click goes through all the checks and waits, but does not press. The button is then
  // known to be ready, and its place can be measured for the raw touches.
  await back.click({ trial: true, timeout: 60_000 })
  const { x, y, width, height } = (await back.boundingBox())!
  const [left, top] = [x + width / 2, y + height / 2]
  const finger = await fingerOn(page)
  const taps = ['touchStart', 'touchEnd', 'touchStart', 'touchEnd'] as const
  // All at once: the second one would come too late from a slow test.
  await Promise.all(taps.map((type) => finger(type, left, top)))
  await expect(enter(page)).toBeVisible()
  // The second tap falls on the same spot after the first has led back to the lobby, and must not
  // start a mission there.
  expect(await page.evaluate(() => window.TavroExpedition!.active)).toBe(false)

  await page.evaluate(() => sessionStorage.setItem('lose', 'yes'))
  await enter(page).tap()
  await expect(page.getByRole('heading', { name: 'Your view paused' })).toBeVisible({ timeout: 60_000 })
  // Without the flag the reloaded hillside keeps its context.
  await page.evaluate(() => sessionStorage.removeItem('lose'))
  await page.getByRole('button', { name: 'Reload hillside' }).tap()
  await expect(page.getByRole('button', { name: 'Enter the farm →' })).toBeVisible({ timeout: 60_000 })
})

test('on an upright phone the farm lies down, a thumb walks, looks and fires, and Back pauses', async ({
  town,
  memberPage,
}) => {
  const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
  test.setTimeout(120_000)
  const page = await memberPage(ada)
  await keep(page, ada, easy)
  await openExpedition(page)
  await enter(page).tap()
  await arrive(page)
  // The canvas is laid out along the phone's long side although the phone stands upright. The
  // client width is that of the layout, before any transform turns it.
  expect(await page.locator('.aha-canvas').evaluate(({ clientWidth }) => clientWidth)).toBe(844)

  const finger = await fingerOn(page)
  // The game's up is the phone's right.
  const stick = (await page.getByRole('group', { name: 'Movement joystick' }).boundingBox())!
  const [x, y] = [stick.x + stick.width / 2, stick.y + stick.height / 2]
  const isArmed = await pauseAt(page, 'Sidearm collected')
  await finger('touchStart', x, y)
  // On the turned screen a movement of (40, 0) becomes (0, -40). That is beyond the stick's reach
  // of 36, so it is cut to (0, -1), which is full speed forward.
  await finger('touchMove', x + 40, y)
  await isArmed()
  await finger('touchEnd')
  await page.getByRole('button', { name: 'Continue' }).tap()
  await expect(paused(page)).toBeHidden()

  const compass = page.getByLabel('Heading')
  await expect(compass).toContainText('N')
  await finger('touchStart', 200, 300)
  // Eight moves of 50 pixels down the phone, which the turned game takes as a look to the side.
  // The travel of 400 is far above the limit of 5 for a tap, so lifting the finger fires nothing
  // and the ammunition stays at 12.
  for (let at = 300; at <= 700; at += 50) await finger('touchMove', 200, at)
  await finger('touchEnd')
  await expect(compass).toHaveText(/WEE/)
  await expect(page.getByText('12 / 48')).toBeVisible()
  // This touch does not travel, so it counts as a tap and costs one round.
  await page.touchscreen.tap(200, 400)
  await expect(page.getByText('11 / 48')).toBeVisible()

  await page.evaluate(() => window.tavroBack())
  await expect(paused(page)).toBeVisible()
  await page.getByRole('button', { name: 'Continue' }).tap()
  await expect(paused(page)).toBeHidden()
  // The friendship is made first, as its result is what the call is started with. The incoming
  // call must pause the mission without any touch.
  await ask(town, bola, 'tav_call_start($1)', await befriend(town, ada, bola))
  await expect(paused(page)).toBeVisible()
})

test('without its ground a mission says so, and the next start tries again', async ({
  town,
  memberPage,
  faults,
}) => {
  test.setTimeout(120_000)
  faults.expect(/granite.*webp|ERR_FAILED/)
  const page = await memberPage(await town.member())
  // The route has to stand before the mission asks for its ground.
  await page.route(/granite-relief/, (route) => route.abort())
  await openExpedition(page)
  await enter(page).click()
  await expect(page.getByRole('heading', { name: 'Your mission could not load' })).toBeVisible({
    timeout: 60_000,
  })
  await page.unrouteAll()
  await page.getByRole('button', { name: 'Back to Games' }).click()
  // The page is not loaded anew in between, so a failure remembered from the first try would show
  // here.
  await enter(page).click()
  await expect(page.getByRole('button', { name: 'Enter the farm →' })).toBeVisible({ timeout: 60_000 })
})
