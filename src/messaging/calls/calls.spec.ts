/*
 * Drives private calls and group voice calls from end to end, with a browser page for each member
 * and a town that holds the accounts and the database. A test starts from friends or choir, which
 * create the members and their chat or group, then presses buttons on one page and checks what
 * another page shows. Whether devices are on is read from window.devices, which countDevices
 * fills; it has to be installed before a page is loaded. Sound and picture are measured in the
 * page itself, since a call can read as connected before media flows.
 */
import type { Page } from '@playwright/test'
import { expectAccessible } from '../../../tests/support/accessible.ts'
import { ask, befriend, foundGroup } from '../../../tests/support/friends.ts'
import { planClass, plays, test } from '../../../tests/support/live-class.ts'
import { shot } from '../../../tests/support/shot.ts'
import { signOutInAnotherTab } from '../../../tests/support/sign-in.ts'
import { untilHeard } from '../../../tests/support/sound.ts'
import { expect, type JourneyTown, type Member } from '../../../tests/support/town.ts'

/** Ada in her chat with Bola, and Bola somewhere else on the site. */
async function friends(town: JourneyTown, memberPage: (member: Member) => Promise<Page>) {
  // The awaits within the array run one after the other, so Ada exists before Bola is created.
  const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
  const chat = await befriend(town, ada, bola)
  const [adas, bolas] = [await memberPage(ada), await memberPage(bola)]
  // An init script takes effect with the next document, so it has to be in place before the goto
  // below. Without it window.devices stays undefined and devicesOn throws.
  await Promise.all([adas, bolas].map(countDevices))
  await Promise.all([adas.goto(`/#tav-chat-direct-${chat}`), bolas.goto('/')])
  // Bola’s page has to be up before a test rings him, and the Chats button is the sign of that.
  await bolas.getByRole('button', { name: 'Chats', exact: true }).waitFor()
  return { ada, bola, chat, adas, bolas }
}

/** Ada’s group, which Bola has joined. */
async function choir(town: JourneyTown) {
  // Bola accepts for himself after the group is founded, so both are members by the time the id is
  // returned.
  const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
  const id = await foundGroup(town, ada, bola, 'Choir')
  await ask(town, bola, `member_group_action('accept', $1)`, id)
  return { id, ada, bola }
}

declare global {
  interface Window {
    /**
     * Belongs to one document: a full load starts a new list, while a change of the hash alone
     * keeps the old one.
     */
    devices: MediaStreamTrack[]
  }
}
/** Remembers every microphone and camera that the page opens. */
const countDevices = (page: Page) =>
  page.addInitScript(() => {
    window.devices = []
    // The method has to stay bound to mediaDevices, or the browser rejects the call. Where
    // mediaDevices is missing, the whole chain yields undefined and the page is left as it is.
    const open = navigator.mediaDevices?.getUserMedia.bind(navigator.mediaDevices)
    if (!open) return
    navigator.mediaDevices.getUserMedia = async (wanted) => {
      const stream = await open(wanted)
      // Tracks are noted before the page receives the stream, so a stream that the page drops at
      // once is still counted.
      window.devices.push(...stream.getTracks())
      return stream
    }
  })
/**
 * Gives the kinds of the tracks that are still running, such as ['audio'] for a voice call. A
 * stopped track turns to 'ended' and drops out; one that is merely disabled stays 'live' and still
 * counts.
 */
const devicesOn = (page: Page) =>
  page.evaluate(() =>
    window.devices.filter(({ readyState }) => readyState === 'live').map(({ kind }) => kind),
  )
/**
 * Polls, because a page may stop its tracks a moment after its screen has changed. An empty list
 * also passes if no device was ever opened, so a test that needs proof of opening has to check
 * that first.
 */
const expectAllOff = (page: Page) => expect.poll(() => devicesOn(page)).toEqual([])

const screen = (page: Page) => page.getByRole('dialog', { name: /^Private (voice|video) call$/ })
const card = (page: Page) => page.getByRole('alertdialog')
/**
 * The exact name matters: by default a name matches as a part and in any case, so 'Mute
 * microphone' would also find 'Unmute microphone'. The click waits until the button is visible,
 * enabled and uncovered.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
/** What the member was told last, also when the line has gone again. */
const toast = (page: Page) => page.locator('#toast')

const isConnected = (page: Page) => expect(page.getByText('Connected · private call')).toBeVisible()

/**
 * Being connected is not enough here: the microphone track of the other member must carry sound.
 */
const hears = async (page: Page) => {
  await isConnected(page)
  const microphone = () => {
    // Takes the first of the other members, so in a larger call the rest are not listened to.
    // Before there is a room the list is empty and the result undefined.
    const [other] = window.TavroPrivateCalls!.context!().room?.others ?? []
    return other?.tracks.find(({ source }) => source === 'microphone')?.media
  }
  await untilHeard(page, microphone, null)
}
/** Waits until the picture of somebody else moves. */
const sees = async (page: Page) => {
  await isConnected(page)
  // Evaluating on a locator demands exactly one match, so this fails if two pictures bear the
  // label.
  const frames = () =>
    page
      .getByLabel('Other member’s camera')
      .evaluate((video: HTMLVideoElement) => video.getVideoPlaybackQuality().totalVideoFrames)
  // A frozen picture could account for a first frame; more than five means that frames keep
  // coming.
  await expect.poll(frames).toBeGreaterThan(5)
}

test('a voice call rings anywhere on the site, and both hear each other until one hangs up', async ({
  town,
  memberPage,
}) => {
  const { adas, bolas } = await friends(town, memberPage)
  await press(adas, 'Voice call Bola O.')
  await expect(adas.getByText('Calling… waiting for an answer')).toBeVisible()
  await expect(card(bolas)).toContainText('Incoming call')
  await expect(card(bolas)).toContainText('Ada O.')
  await expect(card(bolas)).toContainText('Ringtone playing · check your phone volume if silent.')
  await shot(bolas, 'call-card')
  // Neither key may answer or dismiss the card: no device is on afterwards, and the answer button
  // is still there to be pressed.
  await bolas.keyboard.press('Enter')
  await bolas.keyboard.press('Escape')
  await bolas.keyboard.press('Escape')
  await expectAccessible(bolas)
  expect(await devicesOn(bolas)).toEqual([])

  await press(bolas, 'Answer call')
  for (const page of [adas, bolas]) {
    await isConnected(page)
    await expect(screen(page)).toContainText('PRIVATE VOICE CALL · UP TO FOUR')
  }
  await Promise.all([hears(adas), hears(bolas)])
  // One entry means one microphone, no camera, and no second track left open beside it.
  expect(await devicesOn(bolas)).toEqual(['audio'])
  await shot(adas, 'call-voice')
  await expectAccessible(adas)
  // A room call is asked for directly while the private call is on, and must be refused rather
  // than replace it.
  await adas.evaluate(() => window.TavroRoomVoice!.join('area-soriba', 'Soriba'))
  await expect(toast(adas)).toHaveText('Leave your current call first.')

  await press(adas, 'End call')
  await expect(screen(adas)).toHaveCount(0)
  await expect(screen(bolas)).toHaveCount(0)
  await expectAllOff(adas)
  await expectAllOff(bolas)

  await press(adas, 'Back to chats')
  await adas.getByRole('button', { name: '📞 Calls' }).click()
  // The length must be under a minute, such as 0:07, and the spaces between name and status may
  // vary.
  await expect(adas.getByRole('dialog', { name: 'Recent calls' })).toContainText(
    /Bola O\.\s*↗ Answered · 0:\d\d · Just now/,
  )
  await shot(adas, 'call-log')
  await press(adas, 'Call Bola O. back')
  await press(bolas, 'Decline call')
  await expect(toast(adas)).toHaveText('The call was declined.')
  // The caller’s microphone must also go off when nobody has answered.
  await expectAllOff(adas)
})

test('a call goes on whatever opens behind it, and ends with its caller’s sign-out in another tab', async ({
  town,
  memberPage,
}) => {
  const { adas, bolas } = await friends(town, memberPage)
  await press(adas, 'Voice call Bola O.')
  await press(bolas, 'Answer call')
  await hears(bolas)
  // A notice is tapped.
  await bolas.evaluate(() => {
    // The event is dispatched by hand on the service worker container, so the page handles the
    // message without a real notice.
    const data = { type: 'tavro-open', hash: '#privacy' }
    navigator.serviceWorker.dispatchEvent(new MessageEvent('message', { data }))
  })
  await expect(bolas.locator('#privacyView')).toBeVisible()
  // Going back must report true and leave the call running, which the next line checks by sound.
  expect(await bolas.evaluate(() => window.tavroBack())).toBe(true)
  await hears(bolas)
  await bolas.keyboard.press('Escape')
  await expect(screen(bolas)).toHaveCount(0)
  await expect(bolas.locator('#privacyView')).toBeVisible()

  // Ada’s screen still offers to end the call after Bola’s has closed, and she ends it before she
  // rings again.
  await press(adas, 'End call')
  await press(adas, 'Voice call Bola O.')
  await expect(card(bolas)).toBeVisible()
  await signOutInAnotherTab(adas)
  // Bola’s card must go although he did nothing, and although the sign-out happened on a page
  // other than the calling one.
  await expect(card(bolas)).toHaveCount(0)
  await expectAllOff(adas)
})

test('whoever hangs up can call back, and the empty call makes way', async ({ town, memberPage, faults }) => {
  const { ada, chat, adas, bolas } = await friends(town, memberPage)
  await press(adas, 'Voice call Bola O.')
  await press(bolas, 'Answer call')
  await hears(adas)
  await press(bolas, 'End call')
  await expect(adas.getByText('A participant left the call.')).toBeVisible()
  // Bola was called on the start page, so he has to open the chat to find its call button.
  await bolas.goto(`/#tav-chat-direct-${chat}`)
  await press(bolas, 'Voice call Ada O.')
  await expect(card(adas)).toContainText('Bola O.')
  await press(adas, 'Answer call')
  await Promise.all([hears(adas), hears(bolas)])
  // Ada still sat in the call that Bola had left. Had its microphone stayed on, this would read
  // ['audio', 'audio'].
  expect(await devicesOn(adas)).toEqual(['audio'])
  // The select names no columns, so each open call comes back as an empty row and the length is
  // their number. Bola’s call has him as its caller and is not counted.
  const open = () => town.sql(`select from app.calls where caller_id = $1 and ended_at is null`, [ada.id])
  await expect.poll(open).toHaveLength(0)

  // A phone that goes out says no goodbye: the backend takes its member for present.
  faults.expect(/ERR_FAILED/)
  // Ada’s goodbye is aborted in her browser and does not reach the backend. Bola must still be
  // told that she left, and she must be able to ring again.
  await adas.route('**/rpc/tav_call_group_action', (route) => route.abort())
  await press(adas, 'End call')
  await expect(bolas.getByText('A participant left the call.')).toBeVisible()
  await press(adas, 'Voice call Bola O.')
  await expect(card(bolas)).toContainText('Ada O.')
})

test('whoever is called in a class can end it and answer then', async ({ town, memberPage }) => {
  const { bola, adas, bolas } = await friends(town, memberPage)
  await bolas.goto(`/#live-${await planClass(town, bola, [])}`)
  await press(bolas, 'Go live · Camera & mic')
  // The class has to be playing before Ada rings, so that Bola’s answer meets a running session.
  await plays(bolas, '.lr-main')
  await press(adas, 'Voice call Bola O.')
  await press(bolas, 'Answer call')
  // The refusal leaves the card ringing, which is why the same answer button works once the class
  // has ended.
  await expect(toast(bolas)).toHaveText('Leave your Tavro Live session before starting a private call.')
  await press(bolas, 'End the live for everyone')
  await press(bolas, 'End session for everyone')
  await press(bolas, 'Answer call')
  await Promise.all([hears(adas), hears(bolas)])
})

test('a voice note ends where a call begins, and waits to be sent', async ({ town, memberPage }) => {
  const { chat, adas, bolas } = await friends(town, memberPage)
  await bolas.goto(`/#tav-chat-direct-${chat}`)
  await press(bolas, 'Record voice note')
  await expect(bolas.getByText(/Recording voice note/)).toBeVisible()
  await press(adas, 'Voice call Bola O.')
  await expect(card(bolas)).toBeVisible()
  // Ringing alone switches the recorder’s microphone off, before Bola has answered or declined.
  await expectAllOff(bolas)
  await press(bolas, 'Decline call')
  await expect(bolas.getByText(/📎 Voice note/)).toBeVisible()
})

test('a browser without calls says so before anybody is rung', async ({ town, memberPage }) => {
  const { chat, adas, bolas } = await friends(town, memberPage)
  await bolas.addInitScript(() => Reflect.deleteProperty(window, 'RTCPeerConnection'))
  // The added query makes this a full load. From '/' a new hash alone would keep the document, and
  // the script that removes RTCPeerConnection would not run.
  await bolas.goto(`/?old#tav-chat-direct-${chat}`)
  await press(bolas, 'Voice call Ada O.')
  await expect(toast(bolas)).toContainText('This browser cannot connect calls')
  // Looked at after the refusal has appeared, since a count of zero would pass at once.
  await expect(card(adas)).toHaveCount(0)
})

test('a video call is recorded once both have agreed, with both voices', async ({ town, memberPage }) => {
  const { adas, bolas } = await friends(town, memberPage)
  await press(adas, 'Video call Bola O.')
  await press(bolas, 'Answer with camera')
  await Promise.all([sees(adas), sees(bolas)])
  // Sorted because the order of the tracks in a stream is not fixed.
  expect((await devicesOn(bolas)).sort()).toEqual(['audio', 'video'])
  await shot(adas, 'call-video')

  await press(adas, '◉ Record call')
  const start = adas.getByRole('button', { name: 'Start recording' })
  // Recording stays locked until Bola has agreed; the later click waits for the button to unlock.
  await expect(start).toBeDisabled()
  await expect(bolas.getByText('Ada O. wants to record this call.')).toBeVisible()
  await shot(bolas, 'call-asked')
  await press(bolas, 'Allow recording')
  await start.click()
  await expect(bolas.getByText('● Recording in progress · Ada O.')).toBeVisible()
  // First one is silent, then the other.
  await press(adas, 'Mute microphone')
  // Together the two waits make about five seconds: in the first half Bola alone can be heard, in
  // the second Ada alone. A recording that lacks one voice therefore has a silent half.
  await adas.waitForTimeout(2500)
  await press(bolas, 'Mute microphone')
  await press(adas, 'Unmute microphone')
  await adas.waitForTimeout(2500)
  await press(adas, 'Stop & save recording')
  await expect(bolas.getByText('Recording in progress')).toHaveCount(0)

  const file = adas.getByRole('link', { name: 'Save your Tavro recording' })
  // Either container is accepted, since browsers differ in what they can record.
  await expect(file).toHaveAttribute('download', /^Tavro-2\d{3}-.+Z\.(webm|mp4)$/)
  await shot(adas, 'call-saved')
  const recorded = await file.evaluate(async (link: HTMLAnchorElement) => {
    const bytes = await (await fetch(link.href)).blob()
    const video = Object.assign(document.createElement('video'), {
      src: URL.createObjectURL(bytes),
      muted: true,
    })
    // The size reads 0 × 0 until the file has loaded, and play resolves after that. Being muted
    // lets it start without a tap.
    await video.play()
    const sound = await new AudioContext().decodeAudioData(await bytes.arrayBuffer())
    const samples = sound.getChannelData(0)
    // At 48,000 samples a second, five seconds give 240,000 samples, so the halves part at
    // 120,000. An odd count leaves the extra sample to the second half.
    const half = Math.floor(samples.length / 2)
    // Works on distance from zero, so samples of -0.5 and 0.2 give 0.5. A half counts as heard
    // above 0.02, where full volume is 1.
    const loudest = (part: Float32Array) => part.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
    return {
      size: `${video.videoWidth} × ${video.videoHeight}`,
      halves: [samples.subarray(0, half), samples.subarray(half)].map((part) => loudest(part) > 0.02),
    }
  })
  expect(recorded).toEqual({ size: '1280 × 720', halves: [true, true] })
  await press(adas, 'Close')
})

test('a recording that could not start is none, and hanging up offers the one that could', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/ERR_FAILED/)
  const { adas, bolas } = await friends(town, memberPage)
  await press(adas, 'Voice call Bola O.')
  await press(bolas, 'Answer call')
  // The order is fixed: Bola asks, Ada agrees, and that unlocks the start button.
  const record = async () => {
    await press(bolas, '◉ Record call')
    await press(adas, 'Allow recording')
    await press(bolas, 'Start recording')
  }
  // The answer is lost, and the backend takes everybody for recorded.
  const path = '**/rpc/tav_call_group_action'
  await bolas.route(path, async (route) => {
    // Other actions on the same path, and requests without a body, go through untouched.
    if (!route.request().postData()?.includes('record-start')) return route.fallback()
    // The backend carries out the request first and the abort then hides its answer, so the two
    // sides disagree about whether recording has begun.
    await route.fetch()
    await route.abort()
  })
  await record()
  await expect(bolas.getByText('The recording could not start. Please try again.')).toBeVisible()
  // Ada being offered the button again shows that the failed start was taken back for her too.
  await expect(adas.getByRole('button', { name: '◉ Record call' })).toBeVisible()

  // The route has to go first, or the second attempt would lose its answer as well.
  await bolas.unroute(path)
  await record()
  await expect(adas.getByText('● Recording in progress · Bola O.')).toBeVisible()
  await press(bolas, 'End call')
  await expectAllOff(bolas)
  // Hanging up without stopping the recording must still finish the file and offer it.
  await expect(bolas.getByRole('link', { name: 'Save your Tavro recording' })).toBeVisible()
  await expect(adas.getByText('Recording in progress')).toHaveCount(0)
})

test('whoever is suspended falls silent in the middle of a call', async ({ town, memberPage }) => {
  const { bola, adas, bolas } = await friends(town, memberPage)
  await press(adas, 'Voice call Bola O.')
  await press(bolas, 'Answer call')
  await hears(adas)
  // The ban is written straight into the database and no page is touched, so Bola’s page has to
  // learn of it during the call.
  await town.sql(`insert into bans (user_id, reason) values ($1, 'Insults')`, [bola.id])
  await expect(screen(bolas)).toHaveCount(0)
  await expectAllOff(bolas)
  await expect(adas.getByText('A participant left the call.')).toBeVisible()
})

test('friends are asked into a call, and see each other there', async ({ town, memberPage }) => {
  const { ada, adas, bolas } = await friends(town, memberPage)
  const chidi = await town.member({ firstName: 'Chidi' })
  // Chidi asks: a card about an answer would lie over Ada’s buttons for a while.
  await befriend(town, chidi, ada)
  // This page is opened without countDevices, so devicesOn and expectAllOff cannot be used on it.
  const chidis = await memberPage(chidi)
  await chidis.goto('/')
  await press(adas, 'Video call Bola O.')
  await press(bolas, 'Answer with camera')
  await press(adas, '＋ Add member')
  await press(adas, 'Send call invitation')
  // An invitation without a chosen member is refused and the form stays open for the next attempt.
  await expect(adas.getByText('Choose a member first.')).toBeVisible()
  await adas.getByLabel('Choose someone from your accepted chats').selectOption('Chidi O.')
  await press(adas, 'Send call invitation')
  await expect(card(chidis)).toContainText('Group call invitation')
  await expect(card(chidis)).toContainText('Call participants: Ada O., Bola O., Chidi O.')
  await press(chidis, 'Answer with camera')
  for (const page of [adas, bolas, chidis]) {
    await expect(page.getByRole('heading', { name: 'Group call' })).toBeVisible()
    await sees(page)
    // With three members each page has two others to show, so one picture is not enough.
    await expect(page.locator('.call-more video')).toHaveCount(1)
  }
  await shot(adas, 'call-three')
})

test('a call is answered on one page of a member, and no microphone outlives its page', async ({
  town,
  memberPage,
}) => {
  const { bola, adas, bolas } = await friends(town, memberPage)
  const other = await memberPage(bola)
  await other.goto('/')
  await press(adas, 'Voice call Bola O.')
  // Both pages must be ringing before one answers; otherwise the missing card below would prove
  // nothing.
  await Promise.all([expect(card(bolas)).toBeVisible(), expect(card(other)).toBeVisible()])
  await press(other, 'Answer call')
  await expect(card(bolas)).toHaveCount(0)
  await isConnected(adas)
  await adas.close()
  await expect(screen(other)).toHaveCount(0)
  // Either wording will do.
  await expect(toast(other)).toHaveText(/^Call (ended or no answer|disconnected)\.$/)
})

test('hanging up while the microphone is being asked for leaves nothing on', async ({ town, memberPage }) => {
  const { adas, bolas } = await friends(town, memberPage)
  await adas.evaluate(() => {
    // This is already the counting wrapper, which calls the bound original, so it can be used
    // unbound here. The delay comes before it, and window.devices stays empty until 'allowed' is
    // dispatched.
    const open = navigator.mediaDevices.getUserMedia
    navigator.mediaDevices.getUserMedia = async (wanted) => {
      await new Promise((done) => addEventListener('allowed', done, { once: true }))
      return open(wanted)
    }
  })
  await press(adas, 'Voice call Bola O.')
  await expect(adas.getByText('Preparing your microphone…')).toBeVisible()
  await press(adas, 'End call')
  await expect(screen(adas)).toHaveCount(0)
  await adas.evaluate(() => dispatchEvent(new Event('allowed')))
  // Waits for the microphone that arrives after the hang-up. Without this, the check below could
  // pass on a list that is still empty.
  await expect.poll(() => adas.evaluate(() => window.devices.length)).toBe(1)
  await expectAllOff(adas)
  await expect(card(bolas)).toHaveCount(0)
})

test('a call survives lost packets and a hole in the line', async ({ town, memberPage, faults }) => {
  // Repeating an action that the backend has already carried out may be answered with a 400, so
  // that counts as expected next to the network errors.
  faults.expect(/400 .*tav_call_group_action|ERR_FAILED|ERR_INTERNET_DISCONNECTED|WebSocket|Failed to fetch/)
  const { adas, bolas } = await friends(town, memberPage)
  // Aborts one matching request and then steps aside, so a repeated attempt gets through.
  const loses = (page: Page, question: string) => page.route(question, (route) => route.abort(), { times: 1 })
  await loses(adas, '**/rpc/tav_call_start')
  await bolas.route(
    '**/rpc/tav_call_group_action',
    async (route) => {
      // Here the action does reach the backend and its answer is lost, unlike the requests that
      // loses stops on their way out.
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
  await loses(bolas, '**/rpc/tav_call_info')
  await loses(bolas, '**/functions/v1/tavro-calls')
  await press(adas, 'Voice call Bola O.')
  await press(bolas, 'Answer call')
  await isConnected(bolas)
  await bolas.context().setOffline(true)
  await expect(bolas.getByText(/Reconnecting…|Checking connection…/)).toBeVisible()
  // Holds the line down for five seconds, so the call has to recover from more than a flicker.
  await bolas.waitForTimeout(5000)
  await bolas.context().setOffline(false)
  await isConnected(bolas)
  await Promise.all([hears(adas), hears(bolas)])

  await bolas.close()
  await expect(adas.getByText('A participant left the call.')).toBeVisible()
})

test('what was tapped without a line is made up for', async ({ town, memberPage, faults }) => {
  faults.expect(/ERR_INTERNET_DISCONNECTED|WebSocket|Failed to fetch/)
  const { adas, bolas } = await friends(town, memberPage)
  await press(adas, 'Voice call Bola O.')
  await expect(card(bolas)).toBeVisible()
  await bolas.context().setOffline(true)
  await press(bolas, 'Answer call')
  await expect(toast(bolas)).toHaveText('The call could not connect.')
  // The failed answer must release the microphone, yet keep the card so that Bola can answer
  // again.
  await expectAllOff(bolas)
  await bolas.context().setOffline(false)
  await press(bolas, 'Answer call')
  await isConnected(adas)

  await adas.context().setOffline(true)
  await press(adas, 'End call')
  // Checked while the line is still down: the microphone must not wait for the backend to learn of
  // the hang-up.
  await expectAllOff(adas)
  await adas.context().setOffline(false)
  // Bola’s screen can close once Ada’s page is back on line and the end of the call gets through.
  await expect(screen(bolas)).toHaveCount(0)
  await expectAllOff(bolas)
})

test('a group has one voice call, and who leaves it leaves the others talking', async ({
  town,
  memberPage,
}) => {
  const { id, ada, bola } = await choir(town)
  const [adas, bolas] = [await memberPage(ada), await memberPage(bola)]
  const bar = (page: Page) => page.getByRole('region', { name: 'Room voice call' })
  for (const page of [adas, bolas]) {
    await countDevices(page)
    await page.goto(`/#tav-chat-group-${id}`)
    // The same button starts the call for Ada, who comes first, and joins Bola to it.
    await press(page, 'Voice call in Choir')
  }
  await expect(bar(adas)).toContainText('2 on the call')
  await expect(bar(adas)).toContainText('Bola O.')
  await expect(bar(bolas)).toContainText('Ada O.')
  await expect(bar(adas).locator('.speaks')).not.toHaveCount(0)
  await shot(adas, 'call-voice-bar')
  await expectAccessible(adas, '.voice-bar')
  await press(adas, 'Voice call in Choir')
  await expect(toast(adas)).toHaveText('You are already on this call.')
  // A hurried finger taps twice, by the clock of the page.
  await bar(adas)
    .getByRole('button', { name: 'Mute', exact: true })
    .evaluate((mute: HTMLElement) => {
      // The first click mutes; a second one 200 ms later must not undo it, so the button has to
      // end up as 'Unmute'. A timer in the page keeps the gap free of delays between test and
      // browser.
      mute.click()
      setTimeout(() => mute.click(), 200)
    })
  await expect(bar(adas).getByRole('button', { name: 'Unmute' })).toBeEnabled()
  // What covers the page leaves the microphone in reach.
  await bolas.evaluate(() => window.TavroDigitalClassroom!.open())
  await expect(bolas.locator('#dcRoom')).toBeVisible()
  await press(bolas, 'Leave call')
  await expect(toast(bolas)).toHaveText('You left the voice call.')
  await expectAllOff(bolas)
  await expect(bar(adas)).toContainText('1 on the call')
  // Ada is muted and alone by now, but her track is still live, so the call goes on for her.
  expect(await devicesOn(adas)).toEqual(['audio'])

  const next = await memberPage(ada)
  await next.goto(`/#tav-chat-group-${id}`)
  await press(next, 'Voice call in Choir')
  // A member is on the call with one page at a time: joining on the new page takes the old one off
  // and frees its microphone.
  await expect(toast(adas)).toHaveText('You joined this call on another page.')
  await expectAllOff(adas)

  // The card covers the way out of it.
  await bolas.goto(`/#tav-chat-direct-${await befriend(town, ada, bola)}`)
  await press(bolas, 'Voice call Ada O.')
  // The warning has to stand on the card itself, before Ada answers and loses the group call.
  await expect(card(next)).toContainText('Answering ends your voice call in Choir.')
  await press(next, 'Answer call')
  await isConnected(next)
  await expect(bar(next)).toHaveCount(0)
})

test('whoever is taken out of a group no longer hears its call', async ({ town, memberPage, faults }) => {
  // Bola’s page may still ask for the chat after his removal, and an error from that request is
  // expected.
  faults.expect(/tav_chat_snapshot/)
  const { id, ada, bola } = await choir(town)
  const page = await memberPage(bola)
  await countDevices(page)
  await page.goto(`/#tav-chat-group-${id}`)
  await press(page, 'Voice call in Choir')
  await expect(page.getByText('1 on the call')).toBeVisible()
  // Ada removes Bola through the backend, so his page gets no click and has to leave the call by
  // itself.
  await ask(town, ada, `member_group_action('remove', $1, $2)`, id, { user: bola.id })
  await expect(page.getByText('on the call')).toHaveCount(0)
  await expectAllOff(page)
})
