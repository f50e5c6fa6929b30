import type { Page } from '@playwright/test'
import { expectAccessible } from '../../tests/support/accessible'
import { planClass, plays, test } from '../../tests/support/live-class'
import { askForCode, codeFor, setUpTwoSteps } from '../../tests/support/sign-in'
import { expect, type JourneyTown, type Member } from '../../tests/support/town'

const openLive = async (page: Page) => {
  await page.goto('/#live')
  await page.getByRole('button', { name: '🔴 Tavro Live' }).click()
}

async function signInByCode(page: Page, town: JourneyTown, { email }: Member) {
  await askForCode(page, email)
  await page.getByLabel('Sign-in code from the email').fill(await codeFor(town, email))
  await page.getByRole('button', { name: 'Sign in', exact: true }).click()
}

test('a member asks, a moderator agrees, and the guest with the link is let in', async ({
  town,
  memberPage,
}) => {
  const [ada, bola] = [await town.member({ firstName: 'Aduni' }), await town.member({ firstName: 'Bola' })]
  const [host, guest] = [await memberPage(ada), await memberPage(bola)]
  const moderator = await memberPage(await town.member({ moderator: true }))
  await openLive(host)
  await openLive(moderator)

  await host.getByLabel('Topic for this live session').fill('Cocoa farming questions')
  await host.getByRole('button', { name: 'Ask moderator to approve this session' }).click()
  await expect(host.getByText('Your request is waiting for a moderator.')).toBeVisible()
  const link = await host.getByLabel('Private invitation link').inputValue()
  await host.getByRole('button', { name: 'Share link' }).click()
  await expect(host.locator('#toast')).toContainText('Meeting link copied.')

  const request = moderator.locator('.lv-request', { hasText: ada.name })
  await expect(request).toContainText('Cocoa farming questions')
  await expectAccessible(moderator, '#liveView')
  await request.getByRole('button', { name: 'Approve this session' }).click()
  await expect(request).toBeHidden()

  await host.getByRole('button', { name: 'Prepare meeting' }).click()
  await expect(host.getByRole('heading', { name: 'Cocoa farming questions' })).toBeVisible()

  // Before the host says yes, the guest learns neither the topic nor who is there.
  await openLive(guest)
  const pasted = guest.getByPlaceholder('Paste the host’s link')
  await pasted.fill('https://example.org/')
  await guest.getByRole('button', { name: 'Open invitation' }).click()
  await expect(guest.getByText('Ask your host for the current Tavro meeting link.')).toBeVisible()
  await pasted.fill(link)
  await guest.getByRole('button', { name: 'Open invitation' }).click()
  await guest.getByRole('button', { name: 'Join meeting' }).click()
  // The button goes with its line, after a few seconds.
  await expect(host.locator('#toast')).toContainText('1 guest waiting to come in')
  await host.getByRole('button', { name: 'See who' }).click()
  await expect(host.locator('#toast')).toBeHidden()
  await expect(guest.getByText('Waiting for the host to admit you.')).toBeVisible()
  // The phone loads the page anew while another app is open.
  await guest.reload()
  await expect(guest.getByText('Waiting for the host to admit you.')).toBeVisible()
  expect(guest.url()).not.toContain('meeting=')
  await host.getByRole('button', { name: 'Admit', exact: true }).click()
  await expect(guest.getByRole('heading', { name: 'Cocoa farming questions' })).toBeVisible()
  await host.getByRole('button', { name: 'Close People' }).click()

  await host.getByRole('button', { name: 'Go live · Camera & mic' }).click()
  await plays(guest, '.lr-main')

  await host.getByRole('button', { name: 'End the live for everyone' }).click()
  await host.getByLabel('Next meeting').fill('2020-01-01T10:00')
  await host.getByRole('button', { name: 'End session for everyone' }).click()
  await expect(host.getByText('Choose a future meeting date.')).toBeVisible()
  await host.getByLabel('Next meeting').fill('')
  await host.getByRole('button', { name: 'End session for everyone' }).click()
  for (const page of [host, guest]) await expect(page.getByText('This class has ended')).toBeVisible()
})

test('whoever asks with half a profile is led there, and their topic stays', async ({ town, memberPage }) => {
  const page = await memberPage(await town.member({ photo: false }))
  await openLive(page)
  const topic = page.getByLabel('Topic for this live session')
  await topic.fill('Cocoa farming questions')
  await page.getByRole('button', { name: 'Ask moderator to approve this session' }).click()
  await page.getByRole('button', { name: 'Keep browsing' }).click()
  await expect(topic).toHaveValue('Cocoa farming questions')
})

test('a topic of one long word leaves the host’s buttons in their place', async ({ town, memberPage }) => {
  const ada = await town.member()
  const id = await planClass(town, ada, [], { title: 'Yam'.repeat(40) })
  const page = await memberPage(ada)
  await page.goto(`/#live-${id}`)
  await page.getByRole('button', { name: /^Go live/ }).click({ trial: true })
})

test('what waits for a moderator shows as soon as the second step is confirmed', async ({
  town,
  memberPage,
}) => {
  const [host, moderator] = [
    await town.member({ firstName: 'Remilekun' }),
    await town.member({ firstName: 'Jokotade' }),
  ]
  await town.sql('insert into admins (user_id) values ($1)', [moderator.id])
  const asking = await memberPage(host)
  await openLive(asking)
  await asking.getByLabel('Topic for this live session').fill('Dyeing with indigo')
  await asking.getByRole('button', { name: 'Ask moderator to approve this session' }).click()
  await expect(asking.getByText('Your request is waiting for a moderator.')).toBeVisible()

  const page = await memberPage(moderator)
  await openLive(page)
  await setUpTwoSteps(page)
  await expect(page.locator('.lv-request', { hasText: host.name })).toContainText('Dyeing with indigo')
})

test('a guest signs in on the way to a meeting', async ({ town, page }) => {
  const guest = await town.member()
  const id = await planClass(town, await town.member(), [])
  const [invitation] = await town.sql(`select token from app.live_invitations where session_id = '${id}'`)
  // On a slow line the form takes its time, and must not be covered once it is there.
  await page.route(/\/account-[^/]*\.js/, async (route) => {
    await new Promise((done) => setTimeout(done, 1500))
    await route.continue()
  })
  await page.goto(`/#meeting=${invitation!.token}`)
  await page.getByRole('button', { name: 'Sign into Tavro' }).click()
  await signInByCode(page, town, guest)
  await page.getByRole('button', { name: 'Join meeting' }).click()
  await expect(page.getByText('Waiting for the host to admit you.')).toBeVisible()
})

test('guests write beside the picture until the host mutes them', async ({ town, memberPage, faults }) => {
  // A comment that the database refuses.
  faults.expect(/400 .*live_comments/)
  const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
  const id = await planClass(town, ada, [bola])
  await town.sql(
    `update live_sessions set status = 'live', stream = 'youtube', youtube_id = 'abcdefghijk' where id = '${id}'`,
  )
  const [host, guest] = [await memberPage(ada), await memberPage(bola)]
  await Promise.all([host, guest].map((page) => page.goto(`/#live-${id}`)))

  await guest.getByRole('textbox', { name: 'Comment' }).fill('Good evening from Ferun')
  await guest.getByRole('textbox', { name: 'Comment' }).press('Enter')
  await expectAccessible(guest, '#sessionView')
  const said = host.locator('.comment', { hasText: 'Good evening from Ferun' })
  await expect(said).toBeVisible()
  await guest.getByRole('textbox', { name: 'Comment' }).fill('Call 0803 123 4567')
  await guest.getByRole('button', { name: 'Send' }).click()
  await expect(guest.getByText('are not allowed here.')).toBeVisible()
  await expect(guest.getByRole('textbox', { name: 'Comment' })).toHaveValue('Call 0803 123 4567')

  await said.getByRole('button', { name: 'Mute' }).click()
  await expect(host.locator('#toast')).toHaveText(`${bola.name} is muted for this class`)
  await expect(guest.getByText('The host has muted you for this class.')).toBeVisible()
  await said.getByRole('button', { name: 'Delete' }).click()
  await expect(guest.getByText('No comments yet.')).toBeVisible()

  await guest.getByRole('button', { name: 'Report', exact: true }).click()
  await guest.getByRole('button', { name: 'Send report' }).click()
  const moderator = await memberPage(await town.member({ moderator: true }))
  await moderator.goto('/')
  await moderator.locator('[data-action="review"]').first().dispatchEvent('click')
  const reported = moderator.locator(`a[href$="#live-${id}"]`)
  const report = moderator.locator('.rev-item', { has: reported })
  await expect(report).toContainText(ada.name)
  await reported.click()
  await expect(moderator.getByRole('heading', { name: 'Cocoa farming' })).toBeVisible()
})

test('a class on YouTube needs its link, and a moderator clears it away', async ({ town, memberPage }) => {
  const moderator = await town.member({ moderator: true })
  await town.sql(`insert into hosts values ('${moderator.id}')`)
  const page = await memberPage(moderator)
  await openLive(page)

  await page.getByRole('button', { name: 'Schedule a session' }).click()
  await page.getByRole('button', { name: 'Save session' }).click()
  await expect(page.getByLabel('Title')).toBeFocused()
  await page.getByLabel('Title').fill('Yoruba for beginners')
  await page.getByLabel("How you'll stream").selectOption('Through YouTube')
  // The phone loads the page anew while the member looks the link up.
  await page.reload()
  await expect(page.getByLabel('Title')).toHaveValue('Yoruba for beginners')
  await page.getByRole('button', { name: 'Save session' }).click()

  await page.getByRole('button', { name: 'Go live', exact: true }).click()
  await expect(page.getByText('Paste your YouTube live link and save, then press Go live.')).toBeVisible()
  await page.getByLabel('YouTube live link').fill('https://video.example/abcdefghijk')
  await page.getByRole('button', { name: 'Save session' }).click()
  await expect(page.getByText('That doesn’t look like a YouTube link.')).toBeVisible()
  await page.getByLabel('YouTube live link').fill('youtu.be/abcdefghijk')
  await page.getByRole('button', { name: 'Save session' }).click()
  await expect(page.getByLabel('Invitation link')).toHaveValue(/#meeting=[0-9a-f]{64}$/)
  await page.getByRole('button', { name: 'Go live', exact: true }).click()
  await expect(page.getByTitle('Yoruba for beginners')).toBeVisible()

  await page.getByRole('button', { name: 'End session' }).click()
  await page.getByLabel('Short summary').fill('Ẹ káàbọ̀!')
  await page.getByRole('button', { name: 'End session for everyone' }).click()
  await expect(page.getByText('Ẹ káàbọ̀!')).toBeVisible()
  await page.getByRole('button', { name: '← Tavro Live' }).click()
  await page.getByRole('button', { name: 'Delete Yoruba for beginners' }).click()
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  await expect(page.locator('#toast')).toHaveText('Class deleted.')
})

test('a visitor who follows a link to a class is asked to sign in, once', async ({ page, town }) => {
  const [ada, bola] = [await town.member(), await town.member()]
  const id = await planClass(town, ada, [bola])
  await page.goto(`/#live-${id}`)
  const card = page.getByRole('dialog', { name: 'Live session invitation' })
  await card.getByRole('button', { name: 'Maybe later' }).click()
  await expect(card).toBeHidden()
  await expect(page.getByRole('heading', { name: 'Private meeting' })).toBeVisible()
  expect(page.url()).toContain(`#live-${id}`)

  await page.getByRole('button', { name: 'Sign in to join' }).click()
  await signInByCode(page, town, bola)
  await expect(page.getByRole('heading', { name: 'Cocoa farming' })).toBeVisible()
  await expect(page.getByText('No comments yet.')).toBeVisible()

  // The host of another class has let them in meanwhile, through another device.
  const other = await planClass(town, ada, [], { title: 'Yam storage' })
  await page.waitForTimeout(500)
  await town.sql(
    `insert into app.live_people (session_id, member_id, state) values ('${other}', '${bola.id}', 'admitted')`,
  )
  await page.goto(`/#live-${other}`)
  await expect(page.getByRole('heading', { name: 'Yam storage' })).toBeVisible()

  // Later they look for it by who leads it.
  await page.goto('/')
  await page.reload()
  await page.waitForFunction(() => window.TavroSearch)
  await page.evaluate(() => window.TavroSearch!.open())
  await page.getByRole('searchbox').fill(`cocoa ${ada.name.split(' ')[0]}`)
  await expect(page.getByText(`${ada.name} · Starts`)).toBeVisible()
})

test('what happens while a page still joins the change feed is not lost to it', async ({
  town,
  memberPage,
}) => {
  const [ada, bola] = [await town.member(), await town.member()]
  const id = await planClass(town, ada, [bola])
  const page = await memberPage(bola)
  await page.addInitScript(() => {
    const { send } = WebSocket.prototype
    const joined = new Promise((join) => Object.assign(window, { join }))
    WebSocket.prototype.send = function (words) {
      void joined.then(() => send.call(this, words))
    }
  })
  await page.goto(`/#live-${id}`)
  await expect(page.getByText('No comments yet.')).toBeVisible()
  await town.sql(
    `update live_sessions set status = 'live', stream = 'youtube', youtube_id = 'abcdefghijk' where id = '${id}'`,
  )
  await town.as(ada, `insert into live_comments (session_id, body) values ($1, 'Good evening')`, [id])
  await page.evaluate('join()')
  await expect(page.getByTitle('Cocoa farming')).toBeVisible()
  await expect(page.getByText('Good evening')).toBeVisible()
})

test('a class whose first answers were lost shows by itself', async ({ town, memberPage }) => {
  const [ada, bola] = [await town.member(), await town.member()]
  const id = await planClass(town, ada, [bola])
  const page = await memberPage(bola)
  /** The page reads when it opens, and once more when it has joined the change feed. Resolves when it asks again. */
  const insists = (table: string) => {
    let asked = 0
    return new Promise<void>((done) => {
      void page.route(`**/${table}?*`, (route) => {
        if (++asked <= 2) return route.fulfill({ status: 504 })
        done()
        return route.continue()
      })
    })
  }
  const insisted = Promise.all(['live_sessions', 'live_comments'].map(insists))
  await page.goto(`/#live-${id}`)
  await insisted
  await expect(page.getByRole('heading', { name: 'Cocoa farming' })).toBeVisible()
  await expect(page.getByText('No comments yet.')).toBeVisible()
})

test('a guest who waits hears that the class was deleted, and its link is gone', async ({
  town,
  memberPage,
}) => {
  const [ada, bola] = [await town.member(), await town.member()]
  const id = await planClass(town, ada, [])
  const [host, guest] = [await memberPage(ada), await memberPage(bola)]
  await host.goto(`/#live-${id}`)
  const link = await host.getByLabel('Private invitation link').inputValue()
  await guest.goto(link)
  await guest.getByRole('button', { name: 'Join meeting' }).click()
  await expect(guest.getByText('Waiting for the host to admit you.')).toBeVisible()

  await host.getByRole('button', { name: 'Delete class' }).click()
  await host.getByRole('button', { name: 'Delete', exact: true }).click()
  await expect(guest.getByText('This meeting has ended.')).toBeVisible()
  await host.getByRole('button', { name: '🔴 Tavro Live' }).click()
  await expect(host.getByRole('heading', { name: 'Before you go live' })).toBeVisible()
  await expect(host.getByText('Your meeting link')).toBeHidden()
})

test('whoever reads further up in the chat sees what they have just said', async ({ town, memberPage }) => {
  const [ada, bola] = [await town.member(), await town.member()]
  const id = await planClass(town, ada, [bola])
  await town.sql(`
    update live_sessions set status = 'live', stream = 'youtube', youtube_id = 'abcdefghijk' where id = '${id}';
    insert into live_comments (session_id, author_id, body, created_at)
    select '${id}', '${ada.id}', 'Question ' || n, now() - interval '1 hour' + n * interval '1 minute'
    from generate_series(1, 40) n`)
  const page = await memberPage(bola)
  await page.goto(`/#live-${id}`)
  await expect(page.getByText('Question 40')).toBeInViewport()
  await page.getByText('Question 3', { exact: true }).scrollIntoViewIfNeeded()
  await page.getByRole('textbox', { name: 'Comment' }).fill('Six days, in the shade')
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(page.locator('#lcList').getByText('Six days, in the shade')).toBeInViewport()
})
