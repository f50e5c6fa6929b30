import { readFile } from 'node:fs/promises'
import { expectAccessible } from '../../../tests/support/accessible.ts'
import { shot } from '../../../tests/support/shot.ts'
import { expect, test } from '../../../tests/support/town.ts'

test('a need becomes a post, and the summary counts without names or words', async ({ town, memberPage }) => {
  await town.sql(`delete from threads where title like '[Community Voice]%'`)
  const page = await memberPage(await town.member({ firstName: 'Nkechi' }))
  await page.goto('/')
  await page.evaluate(() => window.TavroCommunity.openVoice())
  await page.getByRole('button', { name: 'Share a notice' }).click()
  const notice = page.getByRole('dialog', { name: 'Share a useful notice' })
  await notice.getByLabel('Short title').fill('Bursary')
  await notice.getByLabel('Area').selectOption('Abroad')
  await notice.getByLabel('Original source link').fill('http://example.org/')
  await notice.getByLabel('Who is it for?').fill('Students')
  await notice.getByLabel('Explain the notice in simple words').fill('Ask before June.')
  await notice.getByRole('button', { name: 'Review my post' }).click()
  await expect(notice.getByText('Use a full https:// link to the original source.')).toBeVisible()
  await notice.getByRole('button', { name: 'Cancel' }).click()

  await page.getByRole('button', { name: 'Share a need' }).click()
  const need = page.getByRole('dialog', { name: 'Share a local need' })
  await need.getByLabel('Short title').fill('A tap for the school')
  await need.getByLabel('Area').selectOption('Kuve')
  await need.getByLabel('Topic').selectOption('Water')
  await need.getByLabel('What is needed, and who would it help?').fill('Two hundred children.')
  await need.getByRole('button', { name: 'Review my post' }).click()
  await page.getByRole('button', { name: 'Publish post' }).click()
  await page.evaluate(() => window.TavroCommunity.openVoice())

  const card = page.getByRole('article')
  await expect(card.getByRole('heading')).toHaveText('A tap for the school')
  await expect(card).toContainText('Two hundred children.')
  await expect(card).not.toContainText('Area: ')
  await expectAccessible(page, '#communityVoiceView')
  await shot(page, 'voice')

  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: 'Download summary' }).click(),
  ])
  expect(download.suggestedFilename()).toBe('tavro-community-summary.csv')
  const lines = (await readFile(await download.path(), 'utf8')).split('\r\n')
  expect(lines[0]).toMatch(/^\uFEFF"Tavro Community Voice/)
  expect(lines.slice(3)).toEqual(['"Type","Area","Topic","Post count"', '"Local need","Kuve","Water","1"'])
})

test('totals and summary count the whole board', async ({ town, memberPage }) => {
  await town.sql(`delete from threads where title like '[Community Voice]%'`)
  await town.sql(
    `insert into threads (title, body, author_id)
     select '[Community Voice] Need: Tap ' || n, E'Area: Kuve\\nTopic: Water', $1 from generate_series(1, 80) n`,
    [(await town.member()).id],
  )
  const page = await memberPage(await town.member())
  await page.goto('/')
  await page.evaluate(() => window.TavroCommunity.openVoice())
  await expect(page.locator('#voiceCount')).toHaveText('80 posts')
  await expect(page.locator('#voiceTotals')).toContainText(/Local needs\s*80/)
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: 'Download summary' }).click(),
  ])
  expect(await readFile(await download.path(), 'utf8')).toContain('"Local need","Kuve","Water","80"')
})
