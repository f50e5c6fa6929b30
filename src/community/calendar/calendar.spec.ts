import { readFile } from 'node:fs/promises'
import { expectAccessible } from '../../../tests/support/accessible.ts'
import { gate } from '../../../tests/support/gate.ts'
import { untilHearing } from '../../../tests/support/hearing.ts'
import { shot } from '../../../tests/support/shot.ts'
import { expect, loseAnswers, test } from '../../../tests/support/town.ts'

test.beforeEach(({ town }) => town.sql('delete from town_events'))

test('a moderator adds a festival; it ticks for a visitor, and members say that they come', async ({
  town,
  page,
  memberPage,
}) => {
  const moderator = await memberPage(await town.member({ moderator: true }))
  await moderator.goto('/#calendar')
  await shot(moderator, 'calendar-start')
  await moderator.getByRole('button', { name: 'Add or review events' }).click()
  await moderator.getByLabel('Title').fill('Arkelo Day')
  await moderator.getByRole('button', { name: 'Add event' }).click()
  await expect(moderator.getByText('Please choose when it starts.')).toBeVisible()
  await expect(moderator.getByLabel('Starts (Arkelo time)')).toBeFocused()
  const day = new Date(Date.now() + 3 * 86_400_000).toISOString().slice(0, 10)
  await moderator.getByLabel('Starts (Arkelo time)').fill(`${day}T10:00`)
  await moderator.getByLabel('Place').fill('Town hall, Soriba')
  await shot(moderator, 'calendar-form')
  await expectAccessible(moderator, '#calendarView')
  await moderator.getByRole('button', { name: 'Add event' }).click()
  await expect(moderator.getByText('Added to the calendar.')).toBeVisible()

  await page.goto('/')
  const card = page.locator('#calHomeSlot')
  await expect(card).toContainText('Arkelo Day')
  const seconds = card.locator('.countdown b').last()
  const before = await seconds.textContent()
  await expect(seconds).not.toHaveText(before!)
  await shot(page, 'calendar-home')
  await card.getByRole('button').click()
  await expect(page.getByRole('heading', { name: 'Sign in to take part' })).toBeVisible()

  const member = await memberPage(await town.member())
  await member.goto('/')
  await member.locator('#calHomeSlot button').click()
  await member.getByRole('button', { name: 'I’m coming' }).click()
  await member.getByRole('button', { name: 'From abroad' }).click()
  await expect(member.getByText('Wonderful — see you there!')).toBeVisible()
  await expect(member.getByText('1 coming · 1 from abroad')).toBeVisible()
  await shot(member, 'calendar-event')
  await expectAccessible(member, '#calendarView')

  // Taken back on another device meanwhile: the next answer counts all the same, and once.
  await town.sql('delete from town_event_rsvps')
  await member.getByRole('button', { name: '✓ I’m coming · from abroad' }).click()
  await member.getByRole('button', { name: 'From Arkelo' }).click()
  await expect(member.getByText('Updated.')).toBeVisible()
  await member.reload()
  await expect(member.getByRole('button', { name: '✓ I’m coming · from Arkelo' })).toBeVisible()
  await expect(member.getByText('1 coming')).toBeVisible()

  const download = member.waitForEvent('download')
  await member.getByRole('button', { name: 'Add to my calendar' }).click()
  const file = await download
  expect(file.suggestedFilename()).toBe('Arkelo-Day.ics')
  const text = await readFile(await file.path(), 'utf8')
  expect(text).toContain('LOCATION:Town hall\\, Soriba\\, Arkelo')
  expect(text).toContain(`DTSTART:${day.replaceAll('-', '')}T090000Z`)

  // The open page hears of it.
  await untilHearing(member)
  await town.sql(`update town_events set place = 'Market square'`)
  await expect(member.getByText('Market square')).toBeVisible()
})

test('a suggestion waits for a moderator, and what is typed outlives news and a reload', async ({
  town,
  memberPage,
  faults,
}) => {
  const ada = await town.member()
  const page = await memberPage(ada)
  await page.goto('/#calendar')
  await page.getByRole('button', { name: 'Suggest an event' }).click()
  await page.getByLabel('Title').fill('Quiz night')
  await page.getByLabel('Starts (Arkelo time)').fill('2040-05-01T18:00')
  await page.evaluate(() => window.TavroCalendar.reload())
  await expect(page.getByLabel('Title')).toHaveValue('Quiz night')
  await page.reload()
  await page.getByRole('button', { name: 'Suggest an event' }).click()
  await expect(page.getByLabel('Title')).toHaveValue('Quiz night')
  // It has arrived, but nobody hears of it, and the phone loads the page anew.
  faults.expect(/ERR_FAILED|409/)
  await loseAnswers(page, '**/rest/v1/town_events?*')
  await page.getByRole('button', { name: 'Send suggestion' }).click()
  await expect(page.getByText('That didn’t work. Check your connection and try again.')).toBeVisible()
  await page.unrouteAll()
  await page.reload()
  await page.getByRole('button', { name: 'Suggest an event' }).click()
  await page.getByLabel('Place').fill('Library')
  await page.getByRole('button', { name: 'Send suggestion' }).click()
  await expect(page.getByText('Thank you! A moderator will check your suggestion.')).toBeVisible()
  expect(await town.sql('select title, place from town_events')).toEqual([
    { title: 'Quiz night', place: 'Library' },
  ])

  const moderator = await memberPage(await town.member({ moderator: true }))
  await moderator.goto('/#calendar')
  await moderator.getByRole('button', { name: 'Add or review events' }).click()
  const waiting = moderator.locator('article', { hasText: 'Quiz night' })
  await waiting.getByText('View event details').click()
  // Deleted while the request is on its way: nothing is called published.
  await moderator.route('**/rest/v1/town_events?*', async (route) => {
    if (route.request().method() === 'PATCH') await town.sql('delete from town_events')
    await route.continue()
  })
  await waiting.getByRole('button', { name: 'Publish' }).click()
  await expect(moderator.getByText('This event is no longer on the calendar.')).toBeVisible()
})

test('a member buys a ticket, leaves the list and comes back to it without paying again', async ({
  town,
  memberPage,
}) => {
  const [event] = await town.sql<{ id: string }>(
    `insert into town_events (kind, title, starts_at, status, price_kobo)
     values ('other', 'Harvest dinner', now() + interval '2 days', 'published', 150000) returning id`,
  )
  const page = await memberPage(await town.member())
  await page.goto(`/#event-${event!.id}`)
  await page.getByRole('button', { name: '🎟️ Buy ticket · ₦1,500' }).click()
  await page.getByRole('dialog').getByRole('button', { name: /1,500/ }).click()
  await page.getByRole('button', { name: 'Pay', exact: true }).click()
  await expect(page.getByRole('dialog')).toContainText('₦1,500')
  await page.getByRole('button', { name: 'Done' }).click()
  await expect(page).toHaveURL(new RegExp(`#event-${event!.id}$`))
  await page.getByRole('button', { name: '✓ I’m coming · from Arkelo' }).click()
  await page.getByRole('button', { name: 'I’m not coming' }).click()
  await expect(page.getByText('Okay, we’ve taken you off the list.')).toBeVisible()
  await page.getByRole('button', { name: 'I’m coming' }).click()
  await page.getByRole('button', { name: 'From elsewhere in Nigeria' }).click()
  await expect(page.getByText('1 coming · 1 from elsewhere in Nigeria')).toBeVisible()
})

test('a result of the search brings its event into view, however far down the calendar', async ({
  town,
  memberPage,
}) => {
  await town.sql(
    `insert into town_events (kind, title, starts_at, status)
     select 'other', 'Regatta ' || day, now() + day * interval '1 day', 'published' from generate_series(1, 12) day`,
  )
  const page = await memberPage(await town.member())
  await page.goto('/#calendar')
  await expect(page.getByRole('button', { name: /Suggest an event/ })).toBeVisible()
  await page.getByRole('button', { name: 'Open categories' }).click()
  await page.getByRole('button', { name: 'Search', exact: true }).click()
  await page.getByRole('searchbox', { name: 'Search Tavro' }).fill('regatta 12')
  await page.getByRole('button', { name: /Regatta 12/ }).click()
  await expect(page.getByRole('heading', { name: 'Regatta 12' })).toBeInViewport()
})

test('the past comes in full, a hundred events at a time, and is not called empty before', async ({
  town,
  memberPage,
}) => {
  await town.sql(
    `insert into town_events (kind, title, starts_at, status)
     select 'other', 'Regatta ' || day, now() - day * interval '1 day', 'published' from generate_series(1, 130) day`,
  )
  const page = await memberPage(await town.member())
  const answer = gate()
  await page.route('**/town_events?*starts_at.desc*', async (route) => {
    await answer.opened
    await route.continue()
  })
  await page.goto('/#calendar')
  await page.getByRole('button', { name: 'Upcoming events' }).click()
  await expect(page.getByText('No upcoming events in this list yet.')).toBeVisible()
  await page.getByLabel('Show').selectOption('past')
  await expect(page.getByText('Loading events…')).toBeVisible()
  answer.open()
  const events = page.locator('.cal-event')
  await expect(events).toHaveCount(100)
  await events.last().scrollIntoViewIfNeeded()
  await expect(events).toHaveCount(130)

  const [oldest] = await town.sql<{ id: string }>(`select id from town_events where title = 'Regatta 130'`)
  await page.goto(`/#event-${oldest!.id}`)
  await page.reload()
  await expect(page.getByRole('heading', { name: 'Regatta 130' })).toBeInViewport()
  await expect(events).toHaveCount(101)
})

test('a suspended member leaves an event’s list', async ({ town, memberPage }) => {
  const ada = await town.member({ suspended: true })
  await town.sql(
    `insert into town_events (kind, title, starts_at, status)
     values ('other', 'Harvest dinner', now() + interval '2 days', 'published')`,
  )
  await town.sql(`insert into town_event_rsvps select id, $1, 'arkelo' from town_events`, [ada.id])
  const page = await memberPage(ada)
  await page.goto('/#calendar')
  await page.getByRole('button', { name: 'Upcoming events' }).click()
  await page.getByText('View event details').click()
  await page.getByRole('button', { name: '✓ I’m coming · from Arkelo' }).click()
  await page.getByRole('button', { name: 'I’m not coming' }).click()
  await expect(page.getByText('Okay, we’ve taken you off the list.')).toBeVisible()
  await expect(page.getByText('Be the first to say you’re coming')).toBeVisible()
})

test('who paid for a ticket hears that the money comes back, and the moderator reads what deleting costs', async ({
  town,
  memberPage,
}) => {
  const starts = `now() + interval '2 days'`
  const [event] = await town.sql<{ id: string }>(
    `insert into town_events (kind, title, starts_at, status, price_kobo)
     values ('other', 'Harvest dinner', ${starts}, 'published', 150000) returning id`,
  )
  const [ada, ben] = [await town.member(), await town.member()]
  await town.sql(
    `insert into app.payments (payer_id, email, purpose, target, amount, state)
     values ('${ada.id}', 'ada@arkelo.test', 'event_fee', '${event!.id}', 150000, 'settled')`,
  )
  // Ben stands at the payment page while the event goes.
  const late = await memberPage(ben)
  await late.goto('/#calendar')
  await late.getByRole('button', { name: /Upcoming events/ }).click()
  await late.getByText('View event details').click()
  await late.getByRole('button', { name: '🎟️ Buy ticket · ₦1,500' }).click()
  await late.getByRole('dialog').getByRole('button', { name: /1,500/ }).click()
  await expect(late.getByRole('button', { name: 'Pay', exact: true })).toBeVisible()

  const moderator = await memberPage(await town.member({ moderator: true }))
  await moderator.goto(`/#event-${event!.id}`)
  await moderator.getByRole('button', { name: 'Delete' }).click()
  await expect(
    moderator.getByText('1 ticket sold. Each payer hears that the money comes back.'),
  ).toBeVisible()
  await shot(moderator, 'calendar-delete')
  await moderator
    .getByRole('group', { name: 'Are you sure?' })
    .getByRole('button', { name: 'Delete' })
    .click()
  await expect(moderator.getByText('Deleted.')).toBeVisible()

  await late.getByRole('button', { name: 'Pay', exact: true }).click()
  await expect(late.getByRole('dialog', { name: 'Your money comes back' })).toContainText(
    'The team sends your ₦1,500 back to you.',
  )
  await shot(late, 'calendar-late-payment')
  const payer = await memberPage(ada)
  await payer.goto('/')
  await payer.getByRole('button', { name: /notification/i }).click()
  await expect(payer.getByText('Your ₦1,500 for “Harvest dinner” comes back')).toBeVisible()
  await expect(payer.getByText('The event was taken off the calendar.')).toBeVisible()
  await shot(payer, 'calendar-money-back')
})
