import type { Page } from '@playwright/test'
import { expect, test } from '../../../tests/support/town.ts'
import { seeded } from '../../lib/random'
import { start } from './rules'

interface View {
  code: string
  version: number
  seat: number
  phase: string
  hand: { id: number }[]
  top: { id: number } | null
  players: { cards: number }[]
}

async function openWhot(page: Page) {
  await page.goto('/')
  await page.waitForFunction(() => window.TavroCommunity?.isRegistered())
  // The menu's own way: any control that carries the category.
  await page.evaluate(() => {
    const games = Object.assign(document.createElement('button'), { type: 'button' })
    games.dataset.cat = 'events'
    document.body.append(games)
    games.click()
    games.remove()
  })
  await page.getByRole('button', { name: 'Arkelo Whot' }).click()
  await expect(page.getByRole('heading', { name: 'Arkelo Whot.' })).toBeVisible()
}

test('two members play a whole round, and nobody is told what another holds', async ({
  town,
  memberPage,
  faults,
}) => {
  test.setTimeout(90_000)
  faults.expect(/ERR_FAILED/)
  const [ada, bola, efe] = await Promise.all(
    ['Ada', 'Bola', 'Efe'].map(async (firstName) => memberPage(await town.member({ firstName }))),
  )
  const answers: Promise<View>[] = []
  for (const page of [ada!, bola!]) {
    await page.setViewportSize({ width: 390, height: 700 })
    page.on('response', (response) => {
      // The last look for news may still be on its way when the browser closes.
      if (response.url().endsWith('/rpc/tavro_whot')) answers.push(response.json().catch(() => ({})))
    })
  }

  await openWhot(ada!)
  await ada!.getByRole('button', { name: 'Challenge a friend' }).click()
  const code = (await ada!.locator('.wh-code').textContent())!
  await openWhot(bola!)
  await bola!.getByLabel('Accept challenge').fill(code.toLowerCase())
  await bola!.getByRole('button', { name: 'Accept' }).click()
  await expect(bola!.getByText('Your host will start the game shortly.')).toBeVisible()
  await ada!.getByRole('button', { name: 'Start game' }).click()
  await expect(ada!.getByText('Your private hand 5 cards')).toBeVisible()
  // Own cards come into view for both, also where the browser's bars leave little of the screen.
  for (const page of [ada!, bola!]) await expect(page.locator('.wh-cards')).toBeInViewport({ ratio: 0.9 })

  // Whoever waits at a table without a line is told so, whatever stood there.
  const note = ada!.locator('.gh-note, .status').getByText('Check your connection and try again.')
  await ada!.getByRole('button', { name: 'Copy invitation' }).click()
  await expect(ada!.getByText(/Invitation copied|Join my Arkelo Whot table/)).toBeVisible()
  await ada!.route('**/rpc/tavro_whot', (route) => route.abort())
  await expect(note).toBeVisible()
  await ada!.unrouteAll()
  await expect(note).toBeHidden()

  // A deal in which Ada wins after nine moves, with a Whot, a pick and a visit to the market on the way.
  const { stock, hands, discard, shape } = start(seeded(64232), 1)
  await town.sql(
    `update app.game_rooms set state = state || $1::jsonb || jsonb_build_object('version', version + 1) where code = $2`,
    [JSON.stringify({ stock, hands, discard, shape }), code],
  )
  // Until a page has heard of it, the member would play from the old hand.
  for (const [seat, page] of [ada!, bola!].entries())
    for (const { shape, n } of hands[seat]!)
      await expect(page.getByRole('button', { name: new RegExp(`· ${shape} ${n}\\b`) })).toBeVisible()

  await openWhot(efe!)
  await efe!.getByLabel('Accept challenge').fill(code)
  await efe!.getByRole('button', { name: 'Accept' }).click()
  await expect(efe!.getByText('This game has already started.')).toBeVisible()

  await takeTurn(ada!)
  while (!(await ada!.getByText('Round complete').isVisible())) {
    await takeTurn(bola!)
    await takeTurn(ada!)
  }
  await expect(ada!.getByRole('alertdialog', { name: 'You win' })).toBeVisible()
  await bola!.getByRole('button', { name: 'Refresh room' }).click()
  await expect(bola!.getByRole('alertdialog', { name: 'You Lost' })).toBeVisible()

  const views = (await Promise.all(answers)).filter((answer) => answer.code)
  for (const { hand, top, ...rest } of views) {
    expect(hand).toHaveLength(rest.players[rest.seat]!.cards)
    expect(JSON.stringify(rest)).not.toContain('"id"')
    const others = views.filter((view) => view.version === rest.version && view.seat !== rest.seat)
    const seen = [...hand, ...(top ? [top] : [])].map(({ id }) => id)
    expect(others.flatMap((view) => view.hand).filter(({ id }) => seen.includes(id))).toEqual([])
  }
  expect(new Set(views.map(({ seat }) => seat))).toEqual(new Set([0, 1]))
})

/** Plays the first card that fits until the turn has passed. */
async function takeTurn(page: Page) {
  const button = (name: string | RegExp) => page.getByRole('button', { name }).first()
  await button('Refresh room').click()
  await expect(page.getByText('Tap a raised card')).toBeVisible()
  while (await page.getByText('Tap a raised card').isVisible()) {
    if (await button('📣 Last card').isVisible()) await button('📣 Last card').click()
    else if (await button(/· playable$/).isVisible()) await button(/· playable$/).click()
    else await button(/ from market/).click()
    if (await button('● Circle').isVisible()) await button('● Circle').click()
    await expect(page.locator('.wh-online[disabled]')).toHaveCount(0)
  }
}

/** The page's single random numbers come from this seed, so that no unlucky deal ends the round early. */
function dealTheSame(seed: number) {
  const chance = crypto.getRandomValues.bind(crypto)
  let state = seed
  crypto.getRandomValues = ((numbers: Uint32Array<ArrayBuffer>) => {
    if (!(numbers instanceof Uint32Array) || numbers.length !== 1) return chance(numbers)
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    numbers[0] = state
    return numbers
  }) as typeof crypto.getRandomValues
}

test('a round against the computer is played by keyboard and waits through a reload', async ({
  town,
  memberPage,
}) => {
  const page = await memberPage(await town.member())
  await page.addInitScript(dealTheSame, 7)
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await openWhot(page)
  await page.getByRole('button', { name: 'Deal me in' }).focus()
  await page.keyboard.press('Enter')
  for (let turn = 0; turn < 3; turn++) {
    await expect(page.locator('.wh-status')).toContainText('Your turn')
    // The focus has come back to a card that can be played, or to the market.
    await expect(page.locator('.wh-cards :focus, .wh-market:focus')).toBeEnabled()
    const moves = await movesSoFar(page)
    await page.keyboard.press('Enter')
    if (await page.getByText('Whot! Which shape do you want?').isVisible()) await page.keyboard.press('Enter')
    await expect.poll(() => movesSoFar(page)).toBeGreaterThan(moves)
  }
  await expect(page.locator('.wh-status')).toContainText('Your turn')
  const score = await page.locator('.wh-bar').textContent()
  await openWhot(page)
  await expect(page.locator('.wh-bar')).toHaveText(score!)
  // The game goes on where the member left it, not somewhere below the screen.
  await expect(page.locator('.wh-cards')).toBeInViewport({ ratio: 0.9 })

  // Damaged by another page or by hand: a fresh start instead of a broken table.
  await page.evaluate(() =>
    localStorage.setItem('tavro-whot-v1', '{"phase":"playing","hands":[[],[]],"turn":0}'),
  )
  await openWhot(page)
  await expect(page.getByRole('button', { name: 'Deal me in' })).toBeVisible()
})

const movesSoFar = (page: Page) =>
  page.evaluate(() => JSON.parse(localStorage.getItem('tavro-whot-v1')!).moves as number)
