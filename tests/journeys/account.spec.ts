/*
 * Walks through joining, signing in and finishing a profile in a real browser against a test town
 * with its own database and outbox. Codes and links are read from that outbox, and members that a
 * test does not register by hand are made by the town. Several tests hold back or fake single
 * network answers to force an order of events that would otherwise depend on luck. Others reload
 * the page midway or change the account on the same browser, to see what is kept and for whom.
 * Tests that provoke failed requests announce them through the faults fixture first.
 */
import type { Page } from '@playwright/test'
import * as OTPAuth from 'otpauth'
import { expectAccessible } from '../support/accessible.ts'
import { gate } from '../support/gate.ts'
import { untilHearing } from '../support/hearing.ts'
import { said } from '../support/said.ts'
import { askForCode, codeFor } from '../support/sign-in.ts'
import { expect, type JourneyTown, test } from '../support/town.ts'

/**
 * Fills the details form but does not send it, so that callers can try a refused age or change a
 * field afterwards. The names are in small letters and the phone number in its local form on
 * purpose: the first test checks how both are tidied.
 */
async function fillDetails(page: Page, born: string) {
  await page.getByLabel('First name').fill('mary ann')
  await page.getByLabel('Surname').fill('obi')
  await page.getByLabel('Date of birth').fill(born)
  await page.getByLabel('Phone number').last().fill('0803 123 4567')
  await page.getByLabel('Quarter or community').selectOption('Soriba')
  await page.getByLabel(/I have read and agree/).check()
}

// Whoever was born on the first of January is a year older the evening before: the day has begun somewhere.
const yearsAgo = (years: number) => `${new Date().getFullYear() - years}-01-02`

// Follows one newcomer from the first tap to signing out, in one test because each step needs the
// one before. The 403 announced here comes from the wrong code typed on the way.
test('a newcomer signs in by code, registers, adds a photo and is known', async ({ page, town, faults }) => {
  faults.expect(/status of 403/)
  await page.goto('/')
  await page.getByRole('button', { name: 'Join Tavro Arkelo' }).click()
  await expectAccessible(page)

  // A text that is no address is refused with a message in the form, before any code is asked for.
  await page.getByLabel('Email', { exact: true }).fill('x')
  await page.getByRole('button', { name: 'Email me a sign-in link' }).click()
  await expect(page.getByRole('alert').first()).toHaveText('Enter a valid email address.')

  await askForCode(page, 'mary@arkelo.test')
  await page.getByLabel('Sign-in code from the email').fill('000000')
  await page.getByRole('button', { name: 'Sign in', exact: true }).click()
  await expect(page.locator('#codeErr')).toHaveText(/^That code is wrong or has expired/)
  // The phone loads the page anew while the member reads the e-mail.
  await page.reload()
  // After the reload the page has to return to the step with the code, not to the empty e-mail
  // field, or the member could not use the code just received.
  await expect(page.getByLabel('Sign-in code from the email')).toBeFocused()
  const code = await codeFor(town, 'mary@arkelo.test')
  // The code is typed in two halves with a space between, as people copy it, and must still be
  // accepted.
  await page.getByLabel('Sign-in code from the email').fill(`${code.slice(0, 3)} ${code.slice(3)}`)
  await page.keyboard.press('Enter')

  await page.getByRole('button', { name: 'Finish profile' }).click()
  await fillDetails(page, yearsAgo(34))
  // The preview already shows the public name: "mary ann" gets its capitals and "obi" is cut to
  // "O.".
  await expect(page.locator('#reg-preview')).toHaveText('Members will see you as “Mary Ann O.”.')
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Save details & continue' }).click()
  await expect(page.locator('#registerLede')).toHaveText(/^Your details are saved. Add your profile photo/)

  await page.setInputFiles('#ppFile', 'tests/journeys/files/portrait.jpg')
  await page.getByRole('button', { name: 'Save photo' }).click()
  await expect(page.getByRole('heading', { name: 'Ẹ káàbọ̀, Mary' })).toBeVisible()
  await expect(page.getByText('Finish your profile')).toBeHidden()

  // Looks past the page at what was stored. 0803 123 4567 loses its leading zero and gains +234.
  // Born on 2 January 34 years back, she is 34, or 33 on New Year's Day itself, and both fall into
  // 31–35.
  const [stored] = await town.sql(
    `select full_name, phone, age_group, display_name, area, avatar_path is not null as photo
     from members join profiles on id = user_id where display_name = 'Mary Ann O.'`,
  )
  expect(stored).toEqual({
    full_name: 'Mary Ann Obi',
    phone: '+2348031234567',
    age_group: '31–35',
    display_name: 'Mary Ann O.',
    area: 'Soriba',
    photo: true,
  })

  await page.getByRole('button', { name: 'Open categories' }).click()
  await page
    .getByRole('navigation', { name: 'All categories' })
    .getByRole('button', { name: 'Sign out' })
    .click()
  await expect(page.getByRole('button', { name: 'Join Tavro Arkelo' })).toBeVisible()
})

test('the way through the sign-in leads on to the place asked for, also when the phone loads the page anew', async ({
  page,
  town,
}) => {
  const { email } = await town.member()
  // The calendar is asked for before signing in. Its place in the address has to outlast the code
  // step and the reload, since the last lines expect to end there.
  await page.goto('/#calendar')
  await askForCode(page, email)
  await page.reload()
  await page.getByLabel('Sign-in code from the email').fill(await codeFor(town, email))
  await page.keyboard.press('Enter')
  await expect(page.locator('#calendarView')).toBeVisible()
  await expect(page).toHaveURL(/#calendar$/)
})

// Registers the same journey twice, once straight through and once with a reload in the middle.
// The second shows that the wish to write a post is kept somewhere that outlives the page's
// memory.
for (const isLoadedAnew of [false, true]) {
  const also = isLoadedAnew ? ', also when the phone loads the page anew' : ''
  test(`who had to finish the profile before a first post goes on to write it${also}`, async ({
    town,
    memberPage,
  }) => {
    // This member has given the details already and lacks only the photo, so the form goes
    // straight to choosing a file.
    const page = await memberPage(await town.member({ photo: false }))
    await page.goto('/')
    await expect(page.getByRole('button', { name: 'Finish profile' })).toBeVisible()
    await page.getByRole('button', { name: '+ Share a post' }).click()
    // Following the link to the rules leaves the form halfway. The wish to write a post must not
    // be lost by this detour.
    await page.locator('#registerForm').getByRole('link', { name: 'Community rules' }).click()
    await expect(page.getByRole('heading', { name: 'Privacy & Community Rules' })).toBeVisible()
    if (isLoadedAnew) await page.reload()
    await page.getByRole('button', { name: 'Finish profile' }).click()
    await page.setInputFiles('#ppFile', 'tests/journeys/files/portrait.jpg')
    await page.getByRole('button', { name: 'Save photo' }).click()
    // The focus in the post's text field proves that the member was led on to writing, not merely
    // back to the home page.
    await expect(page.getByRole('textbox', { name: 'Details' })).toBeFocused()
  })
}

test('a name changed while the details are saved is not lost behind the photo', async ({
  town,
  memberPage,
}) => {
  const page = await memberPage(await town.member({ registered: false }))
  // The gate holds the saving of the details until the test has changed the name again, so the
  // change surely falls between sending and answer.
  const answer = gate()
  await page.route('**/rest/v1/members*', async (route) => {
    // Only the POST waits. Other requests to the same table go on at once, or the page might not
    // get as far as the form.
    if (route.request().method() === 'POST') await answer.opened
    await route.continue()
  })
  await page.goto('/')
  await page.getByRole('button', { name: 'Finish profile' }).click()
  await fillDetails(page, yearsAgo(34))
  await page.getByRole('button', { name: 'Save details & continue' }).click()
  // The request on its way already carries "mary ann", so this new name exists only in the form
  // when the answer comes.
  await page.getByLabel('First name').fill('Marietta')
  answer.open()
  await expect(page.locator('#registerLede')).toHaveText(/^Your details are saved. Add your profile photo/)
  await page.setInputFiles('#ppFile', 'tests/journeys/files/portrait.jpg')
  await page.getByRole('button', { name: 'Save photo' }).click()
  // Saving the photo would normally finish the profile and close the form. Here it must stay open,
  // with the focus on the field that differs from what was stored, until the change is saved too.
  await expect(page.getByText('Your last changes are not saved yet.')).toBeVisible()
  await expect(page.getByLabel('First name')).toBeFocused()
  await page.getByRole('button', { name: 'Save changes' }).click()
  await expect(page.getByRole('heading', { name: 'Ẹ káàbọ̀, Marietta' })).toBeVisible()
})

test('an answer from before the photo was saved does not take it away again', async ({
  town,
  memberPage,
}) => {
  const ada = await town.member({ photo: false })
  const page = await memberPage(ada)
  await page.goto('/')
  await page.getByRole('button', { name: 'Finish profile' }).click()
  // The SQL update further down has to make the page fetch the profile anew. A page that does not
  // listen yet would miss it, and the test would wait for a request that does not come.
  await untilHearing(page)
  // Two gates fix the order: "asked" opens once the old answer has been fetched, "late" lets that
  // answer through to the page after the photo is saved.
  const [asked, late] = [gate(), gate()]
  // Catches one request only, so that later ones for the profile get fresh answers without delay.
  await page.route(
    '**/rest/v1/profiles?*',
    async (route) => {
      // The answer is fetched before the wait, not after it. It therefore still shows the profile
      // without a photo, however late it arrives.
      const response = await route.fetch()
      asked.open()
      await late.opened
      await route.fulfill({ response })
    },
    { times: 1 },
  )
  await town.sql(`update profiles set interests = '{Sports}' where id = $1`, [ada.id])
  await asked.opened
  await page.setInputFiles('#ppFile', 'tests/journeys/files/portrait.jpg')
  await page.getByRole('button', { name: 'Save photo' }).click()
  await expect(said(page)).toHaveText(/^Profile photo saved/)
  // The waiting for the response starts before the gate opens. The other way round, the answer
  // could pass before anyone was looking.
  const answered = page.waitForResponse('**/rest/v1/profiles?*')
  late.open()
  await answered
  // Gives the page a frame to work the late answer in. Without it the next check could pass simply
  // because nothing had been drawn yet.
  await page.evaluate(() => new Promise(requestAnimationFrame))
  await expect(page.getByText('Finish your profile')).toBeHidden()
  expect(await page.evaluate(() => window.TavroCommunity.isRegistered())).toBe(true)
})

test('someone of 16 is kept safe, someone of 12 is refused by page and database', async ({
  town,
  memberPage,
  faults,
}) => {
  // The 400 comes from the direct insert below, which the database refuses.
  faults.expect(/status of 400 .*members/)
  const young = await town.member({ registered: false })
  const page = await memberPage(young)
  await page.goto('/')
  await page.getByRole('button', { name: 'Finish profile' }).click()
  await fillDetails(page, yearsAgo(12))
  await page.getByRole('button', { name: 'Save details & continue' }).click()
  await expect(page.getByText('You must be 13 or older to join Tavro Arkelo.')).toBeInViewport()
  await expect(page.getByLabel('Date of birth')).toBeFocused()

  // Goes round the form and inserts with the page's own client, as the signed-in member. The age
  // group claims 18–24 while the date of birth says 12, so the refusal has to rest on the date.
  const refused = await page.evaluate(
    async ([id, born]) => {
      const { error } = await window.TavroCommunity.client!.from('members').insert({
        user_id: id,
        full_name: 'Mary Obi',
        phone: '+2348031234567',
        date_of_birth: born,
        age_group: '18–24',
        quarter: 'Soriba',
      })
      return error?.message
    },
    [young.id, yearsAgo(12)] as const,
  )
  expect(refused).toBe('You must be 13 or older to join Tavro Arkelo.')

  // The form still holds the other values, so only the date changes. At 16 the member is welcomed
  // at once, without the step for the photo that adults go through.
  await page.getByLabel('Date of birth').fill(yearsAgo(16))
  await page.getByRole('button', { name: 'Save details & continue' }).click()
  await expect(page.getByRole('heading', { name: 'Ẹ káàbọ̀, Mary' })).toBeVisible()
  // The quarter Soriba was chosen in the form, yet the profile, unlike that of the adult in the
  // first test, shows an empty area and no photo.
  expect(await town.sql('select area, avatar_path from profiles where id = $1', [young.id])).toEqual([
    { area: '', avatar_path: null },
  ])
  await page.getByAltText('Your profile photo').waitFor()
  // For a member who is signed in and registered, this call opens their own profile form instead
  // of a sign-in.
  await page.evaluate(() => window.TavroCommunity.signIn())
  await expect(page.locator('#ppHelp')).toHaveText(/^Members under 18 keep their coloured initials/)
  await expect(page.getByText('Choose a photo')).toBeHidden()
})

test('a half-filled form keeps its values for the same member only', async ({ town, memberPage }) => {
  const page = await memberPage(await town.member({ registered: false }))
  await page.goto('/')
  await page.getByRole('button', { name: 'Finish profile' }).click()
  await page.getByLabel('First name').fill('Bola')
  // Closing and opening the form comes first, the reload after it: the value has to survive both,
  // and the second needs more than the page's memory.
  await page.getByRole('button', { name: 'Keep browsing' }).click()
  await page.getByRole('button', { name: 'Finish profile' }).click()
  await expect(page.getByLabel('First name')).toHaveValue('Bola')
  // Phones load the page anew by themselves.
  await page.reload()
  await page.getByRole('button', { name: 'Finish profile' }).click()
  await expect(page.getByLabel('First name')).toHaveValue('Bola')

  // The same browser now goes to another account. What the first member typed must not show up in
  // the second one's form.
  await page.getByRole('button', { name: 'Sign out' }).last().click()
  await page.getByRole('button', { name: 'Join Tavro Arkelo' }).click()
  await askForCode(page, 'another@arkelo.test')
  await page.getByLabel('Sign-in code from the email').fill(await codeFor(town, 'another@arkelo.test'))
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Finish profile' }).click()
  await expect(page.getByLabel('First name')).toHaveValue('')
})

// Leaves traces in two places, a begun post and a search, and then changes the member without
// loading the page anew.
test('what one member had begun is gone for the next on the same phone', async ({ town, memberPage }) => {
  const page = await memberPage(await town.member())
  await page.goto('/')
  await page.getByRole('button', { name: 'Share a post' }).click()
  await page.getByLabel('Details', { exact: true }).fill('A secret')
  await page.getByRole('link', { name: 'Tavro Arkelo' }).click()
  // The search arrives after the page itself, so it cannot be opened until its object is there.
  await page.waitForFunction(() => window.TavroSearch)
  await page.evaluate(() => window.TavroSearch!.open())
  await page.getByLabel('Search Tavro').last().fill('secret')
  await page.keyboard.press('Escape')

  // Signs out through the client and not by the button, so the clearing has to follow from the end
  // of the session, not from a tap. The local scope ends the session on this browser only.
  await page.evaluate(() => window.TavroCommunity.client!.auth.signOut({ scope: 'local' }))
  await page.getByRole('button', { name: 'Join Tavro Arkelo' }).click()
  const next = await town.member({ firstName: 'Sade' })
  await askForCode(page, next.email)
  await page.getByLabel('Sign-in code from the email').fill(await codeFor(town, next.email))
  await page.keyboard.press('Enter')
  await expect(page.getByRole('heading', { name: 'Ẹ káàbọ̀, Sade' })).toBeVisible()
  // Looks through the inputs and text areas of the document, hidden ones included. The "@" also
  // catches an e-mail address left behind in the sign-in form.
  expect(
    await page.evaluate(() =>
      [...document.querySelectorAll<HTMLInputElement>('input, textarea')]
        .map((field) => field.value)
        .join(' '),
    ),
  ).not.toMatch(/secret|@/)
})

/** The address behind the button of the newest e-mail. */
const linkFor = async (town: JourneyTown, email: string) =>
  /https?:\S+#sign-in=\S+/.exec((await town.outbox()).find(({ to }) => to === email)!.text)![0]

// Opens one link in two separate browsers and uses it in one of them. The 403 belongs to the used
// link, the 429 to the faked answer below.
test('only a tap uses a link up, and a used one offers the next', async ({
  page,
  town,
  faults,
  visitorPage,
}) => {
  faults.expect(/status of 4(03|29) /)
  // The plus sign is there because it turns into a space when an address is decoded carelessly.
  const email = 'late+link@arkelo.test'
  await page.goto('/#calendar')
  await askForCode(page, email)
  const link = await linkFor(town, email)
  // The member's mail service looks where it leads.
  const service = await visitorPage()
  // Opening the link only asks a question. This tab stays at it until the end, when the link has
  // been used elsewhere.
  await service.goto(link)
  await expect(service.getByRole('dialog', { name: `Continue as ${email}?` })).toBeVisible()

  // A second tab in the same browser shares its storage with the first, which is how the tab that
  // asked can learn of the sign-in.
  const other = await page.context().newPage()
  await other.goto(link)
  const question = other.getByRole('dialog', { name: `Continue as ${email}?` })
  // The first attempt gets a made-up "too many requests" that does not reach the backend. The link
  // is thus still unused, and the same button must work when tapped again.
  await other.route('**/auth/v1/verify', (route) => route.fulfill({ status: 429, json: {} }), { times: 1 })
  const go = question.getByRole('button', { name: 'Continue', exact: true })
  await go.click()
  await expect(question.getByRole('alert')).toHaveText(/^That did not work just now/)
  await go.click()
  await expect(other.getByRole('button', { name: 'Finish profile' })).toBeVisible()
  // The secret must not be copied with the address, and the way leads on to the place asked for.
  expect(await other.evaluate(() => [location.href, history.length])).toEqual([
    `${town.siteUrl}/#calendar`,
    2,
  ])
  // The tab that asked for the link waits no longer.
  await expect(page.getByRole('button', { name: 'Finish profile' })).toBeVisible()

  // Only now does the other browser tap. It learns that the link is spent and is offered a new
  // one, with the address already filled in.
  await service.getByRole('button', { name: 'Continue', exact: true }).click()
  await expect(service.getByRole('alert').first()).toHaveText(
    /^This link has been used or is more than an hour old/,
  )
  await expectAccessible(service)
  await service.getByRole('button', { name: 'Ask for a new link' }).click()
  await expect(service.getByLabel('Email', { exact: true })).toHaveValue(email)
})

// Ada is signed in when links for other accounts are opened in her browser. Each must ask by name
// first, and neither refusing nor a failed try may cost her own session.
test('a stranger’s link signs nobody in without a word', async ({
  town,
  memberPage,
  page: asking,
  faults,
}) => {
  faults.expect(/status of 403 /)
  const [ada, stranger] = [await town.member(), await town.member()]
  await asking.goto('/')
  await asking.getByRole('button', { name: 'Join Tavro Arkelo' }).click()
  await askForCode(asking, stranger.email)
  // Without the site's address the link begins with "/#", so it opens in Ada's own page. Below,
  // slice(1) takes off the slash to put a query before the "#".
  const link = (await linkFor(town, stranger.email)).replace(town.siteUrl, '')
  const page = await memberPage(ada)
  // Returns who is signed in and what follows the "#". Polled after each answer, it shows that Ada
  // is still herself and that the secret has left the address.
  const here = () => page.evaluate(() => [window.TavroCommunity.session?.user.id, location.hash])
  await page.goto(link)
  const question = page.getByRole('dialog', { name: `Continue as ${stranger.email}?` })
  await question.getByRole('button', { name: 'Not my account' }).click()
  await expect.poll(here).toEqual([ada.id, ''])

  // The letter was asked for with the stranger's link as the way back.
  await page.goto(`/?again${link.slice(1)}&more=#sign-in=another&as=own@arkelo.test`)
  // Two sign-in parts now stand in one address, and the last one counts. The new query also makes
  // the browser load the page afresh, which a change after the "#" alone would not.
  await expect(page.getByRole('dialog', { name: 'Continue as own@arkelo.test?' })).toBeVisible()

  // Made to look like another member's own.
  const victim = 'victim@arkelo.test'
  // Only the address is swapped, while the secret is still the one sent to the stranger. The
  // question names the victim, but the backend does not accept the pair, so nobody new is signed
  // in.
  await page.goto(`/?forged${link.slice(1).replace(encodeURIComponent(stranger.email), victim)}`)
  await page
    .getByRole('dialog', { name: `Continue as ${victim}?` })
    .getByRole('button', { name: 'Continue' })
    .click()
  await expect(page.getByRole('dialog').getByRole('alert')).toHaveText(/^This link has been used/)
  await expect.poll(here).toEqual([ada.id, ''])
})

test('a code that is out already can be typed, and pasted with its spaces', async ({
  page,
  town,
  faults,
  visitorPage,
}) => {
  faults.expect(/status of (403|429|500) /)
  // As long as some are: it must not push the buttons out of sight.
  const { email } = await town.member({ email: 'oluwaseun.adeyemi-williams@arkelo-descendants.test' })
  // Answers the next request for a code with the given failure, once. The request after it reaches
  // the backend again unless this is called anew.
  const refuse = (status: number, message: string) =>
    page.route(
      '**/auth/v1/otp*',
      (route) => route.fulfill({ status, json: { error_code: 'over_email_send_rate_limit', msg: message } }),
      { times: 1 },
    )
  await page.goto('/')
  await page.getByRole('button', { name: 'Join Tavro Arkelo' }).click()
  await page.getByLabel('Email', { exact: true }).fill(email)
  const ask = page.getByRole('button', { name: 'Email me a sign-in link' })
  // A 500 is put into the page's own words, while the 429 that follows is shown as the backend
  // worded it. Both carry the same error code here, so the page has to tell them apart by other
  // means.
  await refuse(500, 'Error sending magic link email')
  await ask.click()
  await expect(page.locator('#authErr')).toHaveText(
    'The email could not be sent. Check the address, or try again later.',
  )
  await refuse(429, 'email rate limit exceeded')
  await ask.click()
  await expect(page.locator('#authErr')).toHaveText('email rate limit exceeded')

  // From another device.
  const elsewhere = await visitorPage()
  await elsewhere.goto('/')
  await elsewhere.getByRole('button', { name: 'Join Tavro Arkelo' }).click()
  await askForCode(elsewhere, email)
  // This refusal names a wait, which means that an e-mail has gone out already. The page therefore
  // leads on to the code field instead of stopping at an error.
  await refuse(429, 'For security purposes, you can only request this after 58 seconds.')
  await ask.click()
  const field = page.getByLabel('Sign-in code from the email')
  await expect(field).toBeFocused()
  // A ratio of 1 asks for the button as a whole, not just an edge of it, below the long address.
  await expect(page.getByRole('button', { name: 'Sign in', exact: true })).toBeInViewport({ ratio: 1 })
  // Somebody may have used it up there.
  await field.fill('000000')
  await page.keyboard.press('Enter')
  await expect(page.locator('#codeErr')).toContainText('That takes a minute after the last email.')
  await field.fill('')
  const code = await codeFor(town, email)
  // Inserts the text in one go, as pasting does. Six digits with spaces make eleven characters, so
  // a field that cut at six before removing the spaces would keep only three digits.
  await page.keyboard.insertText([...code].join(' '))
  await expect(field).toHaveValue(code)
  await page.keyboard.press('Enter')
  await expect(page.getByRole('heading', { name: /^Ẹ káàbọ̀/ })).toBeVisible()
})

// Being listed as a moderator is not enough: the tools stay hidden until a second step is
// confirmed in this session.
test('a moderator confirms with an authenticator and the tools appear', async ({ town, memberPage }) => {
  const member = await town.member()
  await town.sql('insert into admins (user_id) values ($1)', [member.id])
  const page = await memberPage(member)
  await page.goto('/')
  const menu = page.getByRole('button', { name: 'Open categories' })
  // The menu is opened just to see that the entry is missing, and the second tap closes it again.
  await menu.click()
  await expect(page.getByText('Members', { exact: true })).toBeHidden()
  await menu.click()

  await page.getByRole('button', { name: 'Set up two-step login' }).click()
  const key = await page.locator('.steps code').innerText()
  await expectAccessible(page)
  // Five digits are refused with a message of the form's own before a real code is tried.
  await page.getByLabel(/6-digit code/).fill('12345')
  await page.getByRole('button', { name: 'Confirm' }).click()
  await expect(page.locator('#mfaErr')).toHaveText('Enter the 6-digit code.')
  // The code is worked out from the key shown on the page and the present time, as an
  // authenticator app does. It is made right before typing because it is valid only briefly.
  await page.getByLabel(/6-digit code/).fill(new OTPAuth.TOTP({ secret: key }).generate())
  await page.getByRole('button', { name: 'Confirm' }).click()

  await expect(said(page)).toHaveText('Two-step login is on. Moderator tools are unlocked.')
  await menu.click()
  await page.getByText('Moderator tools').first().click()
  await page
    .getByRole('button', { name: /^Members/ })
    .first()
    .click()
  await expect(page.getByRole('heading', { name: 'Registered members' })).toBeVisible()
  await expect(page.getByText(member.fullName).first()).toBeVisible()
  await expectAccessible(page, '#membersView')
})

// Spoils the stored session and loads the page again. The expected outcome is a visitor's page
// that can be read, not one stuck on failed requests.
test('a session that the backend no longer knows ends, and the page can be read again', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/status of 40[013] /)
  const page = await memberPage(await town.member({ firstName: 'Dunni' }))
  await page.goto('/')
  await expect(page.getByRole('heading', { name: 'Ẹ káàbọ̀, Dunni' })).toBeVisible()
  // As after the town was begun anew: neither of the two tokens is known.
  await page.evaluate(() => {
    // The client names its storage entry after the first part of the backend's host, here 127 from
    // the local address.
    const session = JSON.parse(localStorage.getItem('sb-127-auth-token')!)
    // Both tokens have to be wrong. With a good refresh token the client could quietly fetch a new
    // access token, and the session would go on.
    const foreign = { access_token: `${session.access_token}x`, refresh_token: 'unknown' }
    localStorage.setItem('sb-127-auth-token', JSON.stringify({ ...session, ...foreign }))
  })
  await page.reload()
  await expect(page.getByRole('button', { name: 'Join Tavro Arkelo' })).toBeVisible()
  await expect(page.getByText('could not load')).toHaveCount(0)
})

test('a check for humans that something blocks says so, and is quiet again once it works', async ({
  page,
}) => {
  // The line is added behind the real configuration, since the object it changes must exist by
  // then. The rest of the settings stays as served.
  await page.route('**/config.js', async (route) => {
    const response = await route.fetch()
    const body = `${await response.text()}\nwindow.FORUM_CONFIG.turnstileSiteKey = 'a key'`
    await route.fulfill({ response, body })
  })
  // Stands in for Cloudflare's script, so the test needs no outside network. Its render keeps the
  // page's callbacks on window, returns an id, and the script then reports itself as loaded.
  await page.route('https://challenges.cloudflare.com/**', (route) =>
    route.fulfill({
      contentType: 'text/javascript',
      body: `window.turnstile = { render: (box, options) => Object.assign(window, { options }) && 'widget' }
        onTurnstileLoad()`,
    }),
  )
  await page.goto('/')
  await page.getByRole('button', { name: 'Join Tavro Arkelo' }).click()
  // Calls one of the callbacks that the page handed to render, as the widget would. It waits
  // first, because they exist only once the page has drawn the check.
  const say = async (what: string) => {
    await page.waitForFunction(() => 'options' in window)
    await page.evaluate((name) => (window as never as { options: Calls }).options[name]!('a token'), what)
  }
  await say('error-callback')
  await expect(page.locator('#authErr')).toContainText('An ad blocker or a VPN may stop it')
  await say('callback')
  await expect(page.locator('#authErr')).toBeEmpty()
})
/**
 * The callbacks kept by the fake script, by name. The page declares no such field on window, hence
 * the cast where it is read.
 */
type Calls = Record<string, (told: string) => unknown>
