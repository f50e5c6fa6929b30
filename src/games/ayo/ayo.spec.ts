/*
 * Plays Ayò through the page as a member would, once by keyboard against the computer and once by
 * touch with a friend. Both tests take over the page's clock: the first to skip the computer's
 * pauses, the second to stop a move halfway. What is on the board is read from the text of the
 * pits.
 */
import type { Page } from '@playwright/test'
import { expectAccessible } from '../../../tests/support/accessible.ts'
import { expect, test } from '../../../tests/support/town.ts'
import { openGame } from '../shared/open-game.ts'

const status = (page: Page) => page.locator('.ayo-status')
const board = (page: Page) =>
  page.locator('.ayo-pit').evaluateAll((pits) => pits.map((pit) => pit.textContent!.trim()))

test('a member plays a whole game against the computer by keyboard', async ({ town, memberPage }) => {
  const page = await memberPage(await town.member())
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await openGame(page, 'Ayò')
  const rules = page.getByLabel('Rules', { exact: true })
  // Chosen twice on purpose: picking a side sets the rules back to the relay, which the lines
  // below prove before choosing again.
  await rules.selectOption('Two-or-three capture')
  await page.getByLabel('Your Arkelo side').selectOption('Ferun')
  // The rules are what the member chose last.
  await expect(rules).toHaveValue('relay')
  await rules.selectOption('Two-or-three capture')
  await page.getByRole('button', { name: 'Start game' }).focus()
  await page.keyboard.press('Enter')
  await expect(status(page)).toHaveText('The board is ready. Ferun · You starts.')
  await expect(page.locator('.ayo-rim')).toContainText('2 & 3 CAPTURE')
  await expectAccessible(page, '#arkeloAyo')

  await page.locator('.ayo-legal').first().focus()
  // Needed for `runFor` below, which carries the page past the 650 ms that the computer waits
  // before it moves.
  await page.clock.install()
  const ended = page.getByText('Well played. Start a new game to play again.')
  while (!(await ended.isVisible())) {
    // After every answer of the computer the focus is back on a pit that can be played.
    await expect(ended.or(page.locator('.ayo-legal:focus'))).toBeVisible()
    await page.keyboard.press('Enter')
    // The computer seems to think for a while.
    await page.clock.runFor(1000)
  }
  await expect(page.locator('.ayo-end')).toContainText(/wins!|An even match!/)
  await expectAccessible(page, '#arkeloAyo')
})

test('a game with a friend is played by touch, seed by seed, and waits for the same member', async ({
  town,
  memberPage,
  signIn,
}) => {
  const page = await memberPage(await town.member())
  await openGame(page, 'Ayò')
  await page.getByLabel('Play with').selectOption('A friend · share this device')
  await page.getByRole('button', { name: 'Start game' }).tap()
  // A move that nobody sees to its end was never made.
  await page.clock.install()
  // The time to stop at has to lie ahead of the page's own clock. Once it stands still, the sowing
  // can't finish, and the seeds stay in hand.
  await page.clock.pauseAt(Date.now() + 60_000)
  await page.getByRole('button', { name: 'Kuve · Player 1, pit 3, 4 seeds, choose this pit' }).tap()
  await expect(page.getByText(/Sowing seeds… \d seeds? in hand\./)).toBeVisible()
  // Leaves for another game in the middle of the sowing and comes back.
  await page.getByRole('button', { name: 'Word search' }).click()
  await page.getByRole('navigation', { name: 'Choose a game' }).getByRole('button', { name: 'Ayò' }).click()
  await expect(page.getByRole('button', { name: 'New game' })).toBeVisible()
  // A set with the single member '4' means that all pits hold four seeds again, as at the start.
  expect(new Set(await board(page))).toEqual(new Set(['4']))
  await page.clock.resume()

  await page.getByRole('button', { name: /Player 1, pit 3/ }).tap()
  await expect(page.getByText('Arkelo · Player 2: choose a glowing pit on your row.')).toBeVisible()
  // From here on the board must outlast a reload, and also the question whether to give the game
  // up.
  const left = await board(page)
  expect(left).not.toContain('48')
  await page.reload()
  await openGame(page, 'Ayò')
  await expect(status(page)).toHaveText('Your saved game is ready.')
  expect(await board(page)).toEqual(left)

  await page.getByRole('button', { name: 'New game' }).tap()
  await page.getByRole('button', { name: 'Keep playing' }).tap()
  expect(await board(page)).toEqual(left)

  // Games are stored under the member's id, so somebody else on the same device finds an empty
  // table.
  await signIn(page, await town.member())
  await page.reload()
  await openGame(page, 'Ayò')
  await expect(status(page)).toHaveText('Choose your side and start a game.')
})
