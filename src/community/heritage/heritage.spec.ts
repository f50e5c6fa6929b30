import type { Page } from '@playwright/test'
import { seedText } from '../../../scripts/write-heritage'
import { expectAccessible } from '../../../tests/support/accessible'
import { gate } from '../../../tests/support/gate'
import { setUpTwoSteps } from '../../../tests/support/sign-in'
import { expect, type JourneyTown, type Member, test } from '../../../tests/support/town'

const THEN = 'tests/journeys/files/portrait.jpg'
const NOW = 'src/community/heritage/heritage-assets/arkelo-hills-1.webp'

test.beforeEach(({ town }) => town.sql('delete from app.heritage_entries'))

/** The first entries. */
const fill = (town: JourneyTown) => town.sql(seedText())
const publish = async (town: JourneyTown, author: Member, title: string, more = '') => {
  const [entry] = await town.sql<{ id: string }>(
    `insert into app.heritage_entries (title, body, category, account_type, source_name, credit, status, author_id)
     values ($1, $2, 'oriki', 'oral', 'Told by an elder', 'Ada', 'published', $3) returning id`,
    [title, `Sung at the well on the first morning. ${more}`, author.id],
  )
  return entry!.id
}

async function open(page: Page, address = '/#heritage'): Promise<Page> {
  await page.goto(address)
  await expect(page.getByRole('heading', { name: 'Arkelo History & Heroes' })).toBeVisible()
  await expect(page.locator('#htStatus')).toContainText('stor')
  return page
}

async function write(page: Page, title: string, collection = 'History & timeline') {
  await page.getByRole('button', { name: 'Share a memory' }).first().click()
  const form = page.getByRole('dialog')
  await form.getByLabel('Title').fill(title)
  await form.getByLabel('Collection').selectOption(collection)
  await form
    .getByLabel('What would you like to preserve?')
    .fill('The road to the market, before the culvert came.')
  await form.getByLabel('Source / teller and date').fill('My uncle, 3 May')
  await form.getByLabel('Public contributor credit').fill('Family of Ireti')
  await form.getByRole('checkbox').check()
  return form
}

test('two photos go to an editor, and then the town moves between then and now', async ({
  town,
  memberPage,
}) => {
  await fill(town)
  const [ireti, reader] = [
    await town.member({ firstName: 'Ireti' }),
    await town.member({ firstName: 'Olumide' }),
  ]
  const editor = await town.member({ firstName: 'Adunola', moderator: true })
  const page = await open(await memberPage(ireti))
  const form = await write(page, 'The market road', 'Then & now')
  await form.getByLabel('Add up to two files').setInputFiles(THEN)
  await form.getByLabel('Add up to two files').setInputFiles(NOW)
  await form.getByRole('button', { name: 'Send for review' }).click()
  await expect(form.getByText('Describe the media and its source.')).toBeVisible()
  await expect(form.getByLabel('Describe the files')).toBeFocused()
  await form.getByLabel('Describe the files').fill('The road')
  const seen = gate()
  await page.route('**/storage/v1/object/tavro-heritage/**', async (route) => {
    await seen.opened
    await route.continue()
  })
  await form.getByRole('button', { name: 'Send for review' }).click()
  await expect(form.getByText('Uploading file 1 of 2…')).toBeVisible()
  seen.open()
  await form.getByRole('button', { name: 'View my contributions' }).click()
  await expect(form.getByRole('article')).toContainText('Status: pending')

  const other = await open(await memberPage(reader))
  await expect(other.getByText('The market road')).toHaveCount(0)

  const desk = await open(await memberPage(editor))
  await desk.getByRole('button', { name: 'Editorial desk' }).click()
  await desk.getByText('The market road · pending').click()
  await desk.getByRole('button', { name: 'Read & inspect media' }).click()
  await expect(desk.getByLabel('Then and now comparison')).toBeVisible()
  await desk.getByRole('button', { name: '← Editorial desk' }).click()
  await desk.getByRole('button', { name: 'Approve / keep published' }).click()
  await expect(desk.locator('#htReviewStatus')).toHaveText('The market road · published')

  const [entry] = await town.sql<{ id: string }>(
    `select id from app.heritage_entries where title = 'The market road'`,
  )
  const fresh = await open(await memberPage(reader), `/#heritage=${entry!.id}`)
  const slider = fresh.getByRole('dialog', { name: 'The market road' }).getByLabel('Then and now comparison')
  const shown = () =>
    fresh.getByAltText('The road · first / then').evaluate((photo) => getComputedStyle(photo).clipPath)
  await expect.poll(shown).toBe('inset(0px 50% 0px 0px)')
  await slider.focus()
  await fresh.keyboard.press('ArrowRight')
  await expect.poll(shown).toBe('inset(0px 49% 0px 0px)')
  await slider.click({ position: { x: 2, y: 10 } })
  await expect.poll(shown).toBe('inset(0px 100% 0px 0px)')
  await expectAccessible(fresh, 'dialog')
})

test('a search without accents finds the word, and the caret stays where it is', async ({
  town,
  memberPage,
}) => {
  await fill(town)
  const member = await town.member({ firstName: 'Temilade' })
  await publish(town, member, 'Oríkì of the first well')
  const page = await open(await memberPage(member))
  const search = page.getByLabel('Search our archive')
  await search.pressSequentially('ORKI OF THE FIRST')
  await expect(page.getByRole('heading', { name: 'No matching stories' })).toBeVisible()
  await search.evaluate((field: HTMLInputElement) => field.setSelectionRange(2, 2))
  await page.keyboard.type('I')
  await expect(page.locator('#htStatus')).toHaveText('1 story')
  await page.keyboard.type('I')
  await expect(search).toHaveValue('ORIIKI OF THE FIRST')

  await search.fill('')
  await page.getByRole('button', { name: 'Save Oríkì of the first well', exact: true }).click()
  await page.getByRole('button', { name: 'Saved stories' }).click()
  await expect(page.locator('#htStatus')).toHaveText('1 saved story')
  await page.getByRole('button', { name: 'Unsave Oríkì of the first well' }).click()
  await page.getByRole('button', { name: 'Show all stories' }).click()
  await expectAccessible(page, '#heritageView')
})

test('the line breaks while a photo travels: the text is there once, and the photo joins it later', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/ERR_FAILED|ERR_INTERNET/)
  await fill(town)
  const page = await memberPage(await town.member({ firstName: 'Morayo' }))
  // A browser that writes no WebP gives a PNG in its place.
  await page.addInitScript(() => {
    const { toBlob } = HTMLCanvasElement.prototype
    HTMLCanvasElement.prototype.toBlob = function (done, type, quality) {
      toBlob.call(this, done, type === 'image/webp' ? 'image/png' : type, quality)
    }
  })
  await open(page)
  const form = await write(page, 'The old bakery')
  await form.getByLabel('Add up to two files').setInputFiles(THEN)
  await form.getByLabel('Describe the files').fill('The bakery in 1970')
  await page.route('**/storage/v1/object/tavro-heritage/**', (route) => route.abort(), { times: 1 })
  await form.getByRole('button', { name: 'Send for review' }).click()
  const sentence =
    'Your text is saved, but a file could not upload. Check My contributions before resubmitting.'
  await expect(form.getByText(sentence)).toBeVisible()
  const stored = () =>
    town.sql(`
      select right(media -> 0 ->> 'path', 4) as photo, metadata ->> 'mimetype' as type
      from app.heritage_entries left join storage.objects on name = media -> 0 ->> 'path'
      where title = 'The old bakery'`)
  expect(await stored()).toEqual([{ photo: null, type: null }])
  await form.getByRole('button', { name: 'Close heritage panel' }).click()
  await page.getByRole('button', { name: 'My contributions' }).click()
  await expect(page.getByRole('dialog').getByRole('article')).toHaveCount(1)
  await page.getByRole('button', { name: 'Close heritage panel' }).click()

  // What was written is still there. Now the photo arrives, and the line breaks before it joins the text.
  await page.getByRole('button', { name: 'Share a memory' }).first().click()
  await expect(form.getByLabel('Title')).toHaveValue('The old bakery')
  await form.getByRole('checkbox').check()
  await page.route('**/rpc/tav_heritage_attach', (route) => route.abort(), { times: 1 })
  await form.getByRole('button', { name: 'Send for review' }).click()
  await expect(form.getByText(sentence)).toBeVisible()
  await form.getByRole('button', { name: 'Send for review' }).click()
  await expect(form.getByRole('heading', { name: 'Thank you' })).toBeVisible()
  expect(await stored()).toEqual([{ photo: '.jpg', type: 'image/jpeg' }])
})

test('an editor reads a report, corrects the entry, and cannot decide on their own', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/status of 400 .*bookmarks/)
  await fill(town)
  const editor = await town.member({ firstName: 'Abosede', moderator: true })
  const member = await town.member({ firstName: 'Fiyin' })
  await publish(town, member, 'The song of the loom')
  // The desk shows the latest 200 entries, and whatever is reported.
  await town.sql(`
    insert into app.heritage_entries (title, body, category, account_type, source_name, credit, status)
    select 'Draft ' || n, 'Withdrawn long ago.' || n, 'oriki', 'oral', 'An elder', 'Ada', 'withdrawn'
    from generate_series(1, 200) n`)
  await publish(town, editor, 'The song of the mill')

  const page = await open(await memberPage(member))
  await page.getByRole('button', { name: 'The song of the loom', exact: true }).click()
  await page.getByRole('button', { name: 'Report / suggest a correction' }).click()
  await page.getByLabel('What needs attention?').fill('It was sung at dusk.')
  await page.getByRole('button', { name: 'Send to editors' }).click()
  await expect(page.getByRole('heading', { name: 'Report received' })).toBeVisible()

  const desk = await open(await memberPage(editor))
  await desk.getByRole('button', { name: 'Editorial desk' }).click()
  await desk.getByText('The song of the mill · published').click()
  await expect(desk.getByText('Another editor must decide this entry.')).toBeVisible()
  await expect(desk.getByRole('button', { name: 'Approve / keep published' })).toHaveCount(0)
  await desk.getByText('The song of the loom · published Report').click()
  await expect(desk.getByText('Report: It was sung at dusk.')).toBeVisible()
  await desk.getByLabel('Review note').fill('Please name the singer.')
  await desk.getByRole('button', { name: 'Request changes' }).click()
  await expect(desk.getByText('The song of the loom · changes').first()).toBeVisible()
  await expect(desk.getByText('Report: It was sung at dusk.')).toHaveCount(0)

  await page.getByRole('button', { name: 'Close heritage panel' }).click()
  await page.getByRole('button', { name: 'Save The song of the loom' }).click()
  await expect(page.locator('#htStatus')).toHaveText(
    'Could not save this story. This story is no longer in the archive.',
  )
  await page.getByRole('button', { name: 'My contributions' }).click()
  await expect(page.getByText('Editor: Please name the singer.')).toBeVisible()
  await page.getByRole('button', { name: 'Edit' }).click()
  await page.getByLabel('Source / teller and date').fill('Sung by Mama Fiyin')
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: 'Send for review' }).click()
  await page.getByRole('button', { name: 'View my contributions' }).click()
  await expect(page.getByText('Status: pending')).toBeVisible()
})

test('four right answers earn the badge', async ({ town, memberPage }) => {
  await fill(town)
  const member = await town.member({ firstName: 'Ewatomi' })
  const page = await open(await memberPage(member))
  await page.getByRole('button', { name: 'Try the quiz' }).click()
  for (const option of [0, 1, 2, 0]) {
    await page.getByRole('dialog').locator('[data-ht=answer]').nth(option).click()
    await expect(page.locator('#htQuizResult')).toContainText('Correct.')
    await page.getByRole('button', { name: 'Continue' }).click()
  }
  await expect(page.getByText('4 / 4')).toBeVisible()
  const badge = await page.evaluate((id) => localStorage.getItem(`tavro-heritage-badge:${id}`), member.id)
  expect(badge).toBe('Heritage Explorer')
})

test('an editor whose colleague was faster is told so, and finds the entry as it is now', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/status of 400/)
  const author = await town.member({ firstName: 'Bejide' })
  const title = 'The song of the rain'
  const id = await publish(town, author, title)
  const editors = await Promise.all(
    ['Ikeola', 'Motara'].map((firstName) => town.member({ firstName, moderator: true })),
  )
  const [slow, quick] = await Promise.all(editors.map(async (editor) => open(await memberPage(editor))))
  for (const desk of [slow!, quick!]) {
    await desk.getByRole('button', { name: 'Editorial desk' }).click()
    await desk.getByText(`${title} · published`).click()
  }
  await quick!.getByRole('button', { name: 'Request changes' }).click()
  await expect(quick!.locator('#htReviewStatus')).toHaveText(`${title} · changes`)

  await slow!.getByLabel('Review note').fill('Please name the singer.')
  await slow!.getByRole('button', { name: 'Withdraw from archive' }).click()
  await expect(slow!.locator('#htReviewStatus')).toHaveText(
    'This entry changed meanwhile. Open it again and repeat your change.',
  )
  await expect(slow!.locator('#htReviewStatus')).toBeInViewport({ ratio: 1 })
  await slow!.getByText(`${title} · changes`).click()
  await expect(slow!.getByLabel('Review note')).toHaveValue('Please name the singer.')
  await slow!.getByRole('button', { name: 'Withdraw from archive' }).click()
  await expect(slow!.locator('#htReviewStatus')).toHaveText(`${title} · withdrawn`)
  expect(await town.sql('select review_note from app.heritage_entries where id = $1', [id])).toEqual([
    { review_note: 'Please name the singer.' },
  ])
})

test('a link opens its entry, also when it is followed too early or the line was broken', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/ERR_FAILED/)
  const author = await town.member({ firstName: 'Olabimpe' })
  const id = await publish(town, author, 'The song of the ferry')
  const page = await memberPage(author)
  const entry = page.getByRole('dialog', { name: 'The song of the ferry' })

  const late = gate()
  await page.route('**/tav_heritage_entries*', async (route) => {
    await late.opened
    await route.continue()
  })
  const asked = page.waitForRequest('**/tav_heritage_entries*')
  await page.goto('/#heritage')
  await asked
  await page.evaluate((id) => {
    location.hash = `#heritage=${id}`
  }, id)
  await expect(page).toHaveURL(/heritage=/)
  late.open()
  await expect(entry).toBeVisible()

  await page.unroute('**/tav_heritage_entries*')
  await page.goto('/')
  // As long as the page finds out who is here, it also tries again by itself.
  await page.waitForFunction(() => window.TavroCommunity.isRegistered())
  await page.route('**/tav_heritage_staff', (route) => route.abort(), { times: 1 })
  await page.goto(`/#heritage=${id}`)
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(entry).toBeVisible()
})

test('the editorial desk opens as soon as its editor has confirmed the second step', async ({
  town,
  memberPage,
}) => {
  const editor = await town.member({ firstName: 'Olabisi' })
  await town.sql('insert into admins (user_id) values ($1)', [editor.id])
  const page = await open(await memberPage(editor))
  await expect(page.getByRole('button', { name: 'Editorial desk' })).toHaveCount(0)
  await setUpTwoSteps(page)
  await page.getByRole('button', { name: 'Editorial desk' }).click()
  await expect(page.getByRole('dialog')).toContainText('Cultural editorial desk')
})

test('a word far down in a story is found, and a story withdrawn meanwhile leaves the archive', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/ERR_FAILED/)
  const author = await town.member({ firstName: 'Abidemi' })
  const id = await publish(town, author, 'The song of the kiln', `${'La '.repeat(90)} amethyst`)
  const page = await open(await memberPage(author))
  const [status, none] = [
    page.locator('#htStatus'),
    page.getByRole('heading', { name: 'No matching stories' }),
  ]
  const answer = gate()
  await page.route('**/rpc/tav_heritage_found', async (route) => {
    await answer.opened
    await route.abort()
  })
  await page.getByLabel('Search our archive').fill('amethyst')
  await expect(status).toHaveText('Loading…')
  await expect(none).toHaveCount(0)
  answer.open()
  await expect(status).toHaveText('The search could not be finished. Check your connection and try again.')
  await expect(none).toHaveCount(0)
  await page.unroute('**/rpc/tav_heritage_found')
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(status).toHaveText('1 story')

  // What was put back into the field is too short, which browsers do not notice.
  await page.getByRole('button', { name: 'The song of the kiln', exact: true }).click()
  await page.getByRole('button', { name: 'Report / suggest a correction' }).click()
  await page.getByLabel('What needs attention?').fill('abc')
  await page.getByRole('button', { name: 'Close heritage panel' }).click()
  await page.getByRole('button', { name: 'The song of the kiln', exact: true }).click()
  await page.getByRole('button', { name: 'Report / suggest a correction' }).click()
  await page.getByRole('button', { name: 'Send to editors' }).click()
  await expect(page.getByLabel('What needs attention?')).toHaveJSProperty(
    'validationMessage',
    'Write at least 5 characters.',
  )

  await page.reload()
  await expect(status).toHaveText('1 story')
  await town.sql(`update app.heritage_entries set status = 'withdrawn' where id = $1`, [id])
  await page.getByRole('button', { name: 'The song of the kiln', exact: true }).click()
  await expect(status).toHaveText('This story is no longer in the archive.')
  await expect(page.getByRole('article')).toHaveCount(0)
})

test('a long story is printed whole', async ({ town, memberPage }) => {
  const author = await town.member()
  const id = await publish(town, author, 'The long road', 'We walked on until the evening came. '.repeat(200))
  const page = await memberPage(author)
  await page.goto(`/#heritage=${id}`)
  const hidden = () =>
    page.getByRole('dialog', { name: 'The long road' }).evaluate((box) => box.scrollHeight - box.clientHeight)
  await expect.poll(hidden).toBeGreaterThan(1000)
  await page.emulateMedia({ media: 'print' })
  await expect.poll(hidden).toBe(0)
})
