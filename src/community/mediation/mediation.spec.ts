import type { Page, Route } from '@playwright/test'
import { expectAccessible } from '../../../tests/support/accessible.ts'
import { ask } from '../../../tests/support/friends.ts'
import { said } from '../../../tests/support/said.ts'
import { shot } from '../../../tests/support/shot.ts'
import { codeFor, setUpTwoSteps } from '../../../tests/support/sign-in.ts'
import { expect, type JourneyTown, type Member, test } from '../../../tests/support/town.ts'

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const open = async (page: Page) => {
  await page.goto('/#common-ground')
  await expect(page.getByRole('heading', { name: 'Settle a matter' })).toBeVisible()
}

/** Does this when the page takes the next step of that name. In between it reads the room by itself. */
async function atStep(page: Page, step: string, act: (route: Route) => Promise<unknown>): Promise<void> {
  let isTaken = false
  await page.route('**/rpc/tav_ground', (route) => {
    if (isTaken || route.request().postDataJSON().p_action !== step) return route.continue()
    isTaken = true
    return act(route)
  })
}

async function tell(page: Page, account: string): Promise<void> {
  await page.getByLabel('What happened, in your own words?').fill(account)
  await page.getByLabel('Point 1').fill('The ladder was lent in May')
  await page.getByLabel('Point 3 (optional)').fill('It came back broken')
  await page.getByLabel('What outcome would you like?').fill('A ladder that holds')
  await page.getByLabel(/I have checked my words/).check()
}

test('two members settle a matter: each tells their side unseen, and both accept the same words', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/(status of 400|ERR_FAILED) .*tav_ground/)
  const [ada, bola] = [await town.member({ firstName: 'Abeni' }), await town.member({ firstName: 'Bankole' })]
  const [one, other] = [await memberPage(ada), await memberPage(bola)]
  await one.goto('/')
  await press(one, 'Open categories')
  await press(one, 'Me')
  await press(one, 'Open Settle a matter')
  await expect(one.getByText('No rooms yet.')).toBeVisible()
  await shot(one, 'ground-list')
  await one.getByRole('button', { name: 'Open a private room' }).click()
  const dialog = one.getByRole('dialog')
  await dialog.getByLabel('Borrowed item').check()
  await dialog.getByLabel(/^I am an adult/).check()
  await expectAccessible(one, 'dialog')
  await shot(one, 'ground-create')
  await press(one, 'Create private room')
  const code = await one.locator('code').innerText()
  await expect(one.getByRole('heading', { name: 'Settle a matter' })).toBeFocused()
  expect(code).toMatch(/^[0-9a-f]{32}$/)

  await open(other)
  await other.getByRole('button', { name: 'Join with a code' }).click()
  const join = other.getByRole('dialog')
  await join.getByLabel('Invitation code').fill(code.slice(0, 12))
  expect(
    await join.getByLabel('Invitation code').evaluate((field: HTMLInputElement) => field.validationMessage),
  ).toBe('The code has 32 letters and digits. Copy the whole of it.')
  await join.getByLabel('Invitation code').fill('0'.repeat(32))
  await join.getByLabel(/^I am an adult/).check()
  await press(other, 'Ask to join')
  await expect(join.getByRole('alert')).toContainText('No open invitation has this code.')
  // As it comes out of a chat.
  await join.getByLabel('Invitation code').fill(` ${code.toUpperCase().replace(/(.{8})/g, '$1 - ')}`)
  await expect(join.getByLabel('Invitation code')).toHaveValue(code)
  await press(other, 'Ask to join')
  await expect(other.getByText('must confirm your name')).toBeVisible()

  await expect(one.getByText('Is Bankole O. the person you invited?')).toBeVisible()
  await shot(one, 'ground-confirm')
  await press(one, 'Yes, confirm this person')
  await tell(one, 'I lent him my good ladder and got back firewood.')
  await shot(one, 'ground-statement')

  // What is typed stays through news of the room and a look at the list.
  await other.getByLabel('What happened, in your own words?').fill('The ladder was already old')
  // The line breaks once the account has arrived, and only the answer gets lost.
  await atStep(one, 'statement', async (route) => {
    await route.fetch()
    await route.abort()
  })
  await press(one, 'Submit my side')
  await expect(one.getByText('Your account is submitted.')).toBeVisible()
  await expect(one.locator('#groundStatus')).toHaveText('')
  await press(other, '← My rooms')
  await other.getByRole('button', { name: /^Borrowed item/ }).click()
  await expect(other.getByLabel('What happened, in your own words?')).toHaveValue(
    'The ladder was already old',
  )
  await expect(other.getByText('firewood')).toHaveCount(0)
  await tell(other, 'The ladder was old, and the step broke under me.')
  await press(other, 'Submit my side')
  await expect(other.getByText('firewood')).toBeVisible()

  await one.getByRole('button', { name: 'I agree' }).nth(1).click()
  await expect(one.getByRole('heading', { name: '1 point marked as shared ground' })).toBeVisible()
  await expect(other.getByText('Both participants agree on this statement')).toBeVisible()

  const plan = (page: Page) => page.getByLabel('Propose or revise a plan')
  const accept = (page: Page) => page.getByRole('button', { name: 'I have read and accept this plan' })
  await plan(one).fill('Bankole mends the step by Friday.')
  await press(one, 'Share proposed plan')
  await accept(one).click()
  await expect(one.getByText('Abeni O.: accepted')).toBeVisible()
  await expect(other.getByText('Abeni O.: accepted')).toBeVisible()
  await plan(other).fill('Bankole mends the step by Sunday.')
  await accept(other).click()
  await expect(other.getByText('Share your revised wording or clear that draft')).toBeVisible()
  // What is written while the plan is on its way stays.
  await atStep(other, 'plan', async (route) => {
    await plan(other).fill('I bring the wood.')
    await route.continue()
  })
  await press(other, 'Share proposed plan')
  await expect(other.getByText('Bankole O.: not accepted yet')).toBeVisible()
  await expect(other.getByText('Bankole mends the step by Sunday.')).toBeVisible()
  await expect(plan(other)).toHaveValue('I bring the wood.')
  await plan(other).fill('')
  await expect(one.getByText('Abeni O.: not accepted yet')).toBeVisible()
  await shot(one, 'ground-plan')
  await expectAccessible(one, '#commonGroundView')
  await accept(one).click()
  await accept(other).click()
  for (const page of [one, other]) {
    await expect(page.getByText('✓ Both participants accepted this exact wording on Tavro.')).toBeVisible()
    await expect(plan(page)).toHaveCount(0)
  }
  await shot(one, 'ground-agreed')

  // The next member on this phone finds nothing of it, not even out of sight.
  await one.evaluate(() => window.TavroCommunity.client!.auth.signOut({ scope: 'local' }))
  await expect(one.locator('#commonGroundView')).not.toContainText('firewood')
})

/** A room in which both have told their side and asked for help. */
async function troubledRoom(town: JourneyTown, one: Member, other: Member): Promise<string> {
  const step = (who: Member, action: string, room: string | null, data: object = {}) =>
    ask<Record<'id' | 'invite_code', string>>(town, who, 'tav_ground($1, $2, $3)', action, room, data)
  const yes = { consent: true, neutral: true }
  const { id, invite_code } = await step(one, 'create', null, { ...yes, kind: 'neighbours' })
  await step(other, 'join', null, { ...yes, code: invite_code })
  await step(one, 'confirm', id)
  for (const who of [one, other]) {
    await step(who, 'statement', id, {
      account: `${who.name} hears drums every night.`,
      point1: 'There are drums',
      point2: '',
      point3: '',
      wanted: 'Quiet nights',
      share_consent: 'on',
    })
  }
  for (const who of [one, other]) await step(who, 'request', id)
  return id
}

test('a reviewer comes by the link of an e-mail, reads with two-step login, and is sent out again', async ({
  town,
  memberPage,
  visitorPage,
  faults,
}) => {
  faults.expect(/status of 400 .*tav_ground/)
  const [ada, bola] = [
    await town.member({ firstName: 'Adunni' }),
    await town.member({ firstName: 'Babajide' }),
  ]
  const [wise, moderator] = [
    await town.member({ firstName: 'Wuraola' }),
    await town.member({ moderator: true }),
  ]
  const room = await troubledRoom(town, ada, bola)
  const letter = async (subject: RegExp) =>
    (await town.outbox()).find((mail) => mail.to === wise.email && subject.test(mail.subject))?.text ?? ''
  const invitation = () => letter(/help settle a matter/)

  const desk = await memberPage(moderator)
  await open(desk)
  await press(desk, 'Refer by email')
  await desk.getByLabel('Reviewer’s email').fill(wise.email)
  await desk.getByLabel(/I checked this address/).check()
  await press(desk, 'Ask participants to approve')
  const row = desk.locator('#groundReferralQueue')
  await expect(row).toContainText('pending · A: waiting · B: waiting · Email: not sent')
  await shot(desk, 'ground-desk')

  const [referral] = await town.sql<{ id: string }>(
    'select id from app.ground_referrals where room_id = $1',
    [room],
  )
  const consent = { consent: true, neutral: true }
  await ask(town, bola, `tav_ground_referral('approve', $1, $2, $3)`, room, referral!.id, consent)
  expect(await invitation()).toBe('')
  const one = await memberPage(ada)
  await open(one)
  await one.getByRole('button', { name: /^Neighbours/ }).click()
  await one.getByLabel(/I freely approve/).check()
  await shot(one, 'ground-approve')
  await press(one, 'Approve this reviewer')
  await expect(row).toContainText('ready · A: approved · B: approved')
  await expect.poll(invitation).toMatch(/\?review=/)
  const address = new URL(/https?:\S+/.exec(await invitation())![0])

  await press(desk, 'Manage referral')
  await expect(desk.getByRole('dialog')).toContainText(
    'ready · Participant A: approved · Participant B: approved',
  )
  await desk.keyboard.press('Escape')

  const guest = await visitorPage()
  await guest.goto(`/${address.search}`)
  await guest.getByRole('textbox', { name: 'Email' }).fill(wise.email)
  await press(guest, 'Email me a sign-in link')
  await expect.poll(() => letter(/sign/i)).toMatch(/https?:/)
  await guest.goto(/https?:\S+/.exec(await letter(/sign/i))![0])
  await press(guest, 'Continue')
  await expect(guest.getByText('No rooms yet.')).toBeVisible()
  const accept = async () => {
    await guest.getByLabel(/I am neutral/).check()
    await press(guest, 'Accept and open assigned room')
  }
  await accept()
  await expect(guest.getByText('Confirm two-step login first.')).toBeVisible()
  await shot(guest, 'ground-invitation')
  await setUpTwoSteps(guest, 'Confirm two-step login')
  await expect(said(guest)).toHaveText('Two-step login is on.')
  await accept()
  await expect(guest.getByText('Adunni O. hears drums every night.')).toBeVisible()
  await expect(guest).toHaveURL(({ search }) => search === '')
  await expect(guest.getByRole('button', { name: /accept this plan|I agree/ })).toHaveCount(0)

  await expect(one.getByText('The reviewer has accepted.')).toBeVisible()
  await press(one, 'Remove reviewer access')
  await one.getByRole('dialog').getByRole('button', { name: 'Remove reviewer access' }).click()
  await expect(one.getByText('Reviewer access was removed.')).toBeVisible()
  await expect(guest.getByText('This room is private.')).toBeVisible()
  await expect(guest.getByText('drums')).toHaveCount(0)

  // A moderator reads along only after both have asked for help, and by name.
  await press(desk, 'Review neutrality & help')
  await desk
    .getByRole('dialog')
    .getByLabel(/I am neutral/)
    .check()
  await press(desk, 'Accept mediation request')
  await expect(desk.getByText('Adunni O. hears drums every night.')).toBeVisible()
  await expect(one.getByText(`Helper: ${moderator.name}`)).toBeVisible()
})

test('an invitation leads through the sign-in by code as well, and another account learns nothing', async ({
  town,
  page,
  faults,
}) => {
  faults.expect(/status of 400 .*tav_ground_referral/)
  const { email } = await town.member()
  await page.goto('/?review=95000000-0000-4000-8000-00000000abcd')
  await page.getByRole('textbox', { name: 'Email' }).fill(email)
  await press(page, 'Email me a sign-in link')
  const code = () => codeFor(town, email)
  await expect.poll(code).toBeTruthy()
  await page.getByLabel('Sign-in code from the email').fill(await code())
  await page.keyboard.press('Enter')
  const card = page.locator('#groundReviewerInvitation')
  await expect(card).toContainText('This invitation is for another e-mail address.')
  await expect(page.getByText('No rooms yet.')).toBeVisible()
})

test('a moderator’s queue that could not be read is not called empty, and comes by itself', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/status of 500 .*tav_ground_referral/)
  const page = await memberPage(await town.member({ moderator: true }))
  await page.clock.install()
  await page.route('**/rpc/tav_ground_referral', (route) => route.fulfill({ status: 500 }), { times: 1 })
  const failed = page.waitForResponse('**/rpc/tav_ground_referral')
  await open(page)
  await failed
  const queue = page.locator('#groundReferralQueue')
  await expect(queue).toContainText('Loading…')
  await page.clock.runFor('00:12')
  await expect(queue).toContainText('No current reviewer invitations.')
})
