/*
 * Plays the word search in a real browser as a signed-in member. The puzzles are random, so the
 * tests read the answers from the round kept in local storage and then enter them by touch, mouse
 * and keyboard. They also check that progress outlives a reload, that the two grid sizes keep
 * separate rounds, and that a damaged round gives way to a new one.
 */
import type { Page } from '@playwright/test'
import { expectAccessible } from '../../../tests/support/accessible.ts'
import { expect, test } from '../../../tests/support/town.ts'
import { openGame } from '../shared/open-game.ts'

/**
 * The storage key of the ten by ten round that a phone gets; the size stands at its end.
 */
const PHONE = 'tavro-wordsearch-v1-10'

/** Where the first and last letter of every word stand, as this browser keeps it. */
const ends = async (page: Page) => {
  // Waits until the game is drawn, because with nothing stored the parse gives null and taking it
  // apart throws.
  await page.locator('.arw-grid').waitFor()
  // The function runs inside the page and can't see this module's constants, so the key goes in as
  // an argument.
  return page.evaluate((key) => {
    const { words, placements } = JSON.parse(localStorage.getItem(key)!)
    return words.map((word: string) => [word, placements[word][0], placements[word].at(-1)])
  }, PHONE) as Promise<[string, number, number][]>
}

const letter = (page: Page, cell: number) => page.locator(`[data-cell="${cell}"]`)
const status = (page: Page) => page.locator('.arw-status')

test('a member finds all eight words by tapping, by dragging and by keyboard', async ({
  town,
  memberPage,
}) => {
  const page = await memberPage(await town.member())
  await openGame(page, 'Word search')
  const [first, second, third, ...others] = await ends(page)

  await letter(page, first![1]).tap()
  await expect(status(page)).toHaveText('Start selected. Tap the last letter of the word.')
  await letter(page, first![2]).tap()
  await expect(status(page)).toHaveText(`${first![0]} found! 7 to go.`)

  // Dragged from the last letter to the first, so the backward reading is covered too. The hover
  // comes first because the mouse button goes down wherever the pointer stands.
  await letter(page, second![2]).hover()
  await page.mouse.down()
  await letter(page, second![1]).hover()
  await page.mouse.up()
  await expect(status(page)).toHaveText(`${second![0]} found! 6 to go.`)

  // It stays lit for a moment.
  await page.clock.install()
  // Time stands still from here, so the highlight can't run out before its class is checked. The
  // clock can only be paused at a later moment, hence the minute ahead.
  await page.clock.pauseAt(Date.now() + 60_000)
  await page.getByRole('button', { name: 'Hint (3)' }).tap()
  await expect(status(page)).toHaveText(`The first letter of ${third![0]} is highlighted.`)
  await expect(letter(page, third![1])).toHaveClass(/arw-hinted/)
  // Timers have to run again for the rest of the test.
  await page.clock.resume()
  await expectAccessible(page, '#arkeloWordGame')

  // The round belongs to this browser and waits there.
  await page.reload()
  await openGame(page, 'Word search')
  await expect(page.getByText('2 / 8 found')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Hint (2)' })).toBeVisible()

  // The hinted word and the five others remain. Enter on one end starts the selection and Enter on
  // the other completes it.
  for (const [, from, to] of [third!, ...others]) {
    for (const cell of [from, to]) {
      await walkTo(page, cell)
      await page.keyboard.press('Enter')
    }
  }
  await expect(status(page)).toHaveText('You found all 8 Arkelo words. Well played!')
  await expect(page.getByText('All eight. One Arkelo. 🎉')).toBeVisible()
  await expectAccessible(page, '#arkeloWordGame')

  // A solved round, too, is replaced only after the question is answered.
  await page.getByRole('button', { name: 'New puzzle' }).tap()
  await page.getByRole('button', { name: 'Start new puzzle' }).tap()
  await expect(page.getByText('0 / 8 found')).toBeVisible()
})

/** Moves with the arrow keys from wherever the keyboard stands in the grid. */
async function walkTo(page: Page, cell: number) {
  // Just one letter has tabindex 0, the one where the keyboard stands. The locator would follow it
  // as it moves, so its cell is read once before the first key press.
  const cursor = page.locator('[data-cell][tabindex="0"]')
  await cursor.focus()
  const at = Number(await cursor.getAttribute('data-cell'))
  // Rows and columns are counted on the phone's grid of ten: from 0 to 23 takes two presses down
  // and three to the right.
  const down = Math.floor(cell / 10) - Math.floor(at / 10)
  const right = (cell % 10) - (at % 10)
  for (let i = 0; i < Math.abs(down); i++) await page.keyboard.press(down > 0 ? 'ArrowDown' : 'ArrowUp')
  for (let i = 0; i < Math.abs(right); i++) await page.keyboard.press(right > 0 ? 'ArrowRight' : 'ArrowLeft')
  // Waits for the focus to arrive, so that the Enter that follows lands on the right letter.
  await expect(letter(page, cell)).toBeFocused()
}

test('each size of grid keeps its own round, and a damaged one is replaced', async ({ town, memberPage }) => {
  const page = await memberPage(await town.member())
  await openGame(page, 'Word search')
  const [[, from, to]] = (await ends(page)) as [[string, number, number]]
  await letter(page, from).tap()
  await letter(page, to).tap()
  // Cell 12 is one row down and two columns across from cell 0, so this is no line. The found word
  // must survive the miss.
  await letter(page, 0).tap()
  await letter(page, 12).tap()
  await expect(status(page)).toHaveText('No match. Choose a straight line across, down or diagonally.')

  // The wide window switches to the grid of twelve, whose own round has nothing found yet. Going
  // back must bring up the phone's round with its one word.
  await page.setViewportSize({ width: 1280, height: 900 })
  await expect(page.getByRole('group', { name: '12 by 12 Arkelo word-search puzzle' })).toBeVisible()
  await expect(page.getByText('0 / 8 found')).toBeVisible()
  await page.setViewportSize({ width: 390, height: 844 })
  await expect(status(page)).toHaveText('Puzzle resized. Your progress for this grid size is restored.')
  await expect(page.getByText('1 / 8 found')).toBeVisible()

  // A phone that loads the page anew by itself is at the game again.
  await page.evaluate((key) => localStorage.setItem(key, '{"grid":["A"],"found":[1,2,3,4,5,6,7,8]}'), PHONE)
  // A grid of one letter fails the check for 100 cells, so the eight entries under `found` are
  // dropped with it and the count starts at 0.
  await page.reload()
  await expect(page.getByText('0 / 8 found')).toBeVisible()
})
