import type { Locator, Page } from '@playwright/test'
import { expectAccessible } from '../../../tests/support/accessible.ts'
import { shot } from '../../../tests/support/shot.ts'
import { keepLines } from '../../../tests/support/sound.ts'
import { expect, type JourneyTown, type Member, test } from '../../../tests/support/town.ts'

/** Ten seconds of a tone in the left ear alone. */
function toneAtTheLeft(): Buffer {
  const [rate, seconds] = [8000, 10]
  const file = Buffer.alloc(44 + rate * seconds * 4)
  file.write('RIFF')
  file.writeUInt32LE(file.length - 8, 4)
  file.write('WAVEfmt ', 8)
  for (const [at, value] of [16, 0x20001, rate, rate * 4, 0x100004].entries())
    file.writeUInt32LE(value, 16 + at * 4)
  file.write('data', 36)
  file.writeUInt32LE(rate * seconds * 4, 40)
  for (let n = 0; n < rate * seconds; n++)
    file.writeInt16LE(Math.sin((n / rate) * 440 * 2 * Math.PI) * 20_000, 44 + n * 4)
  return file
}

/** How loud the music is that comes in from the room, by ear. */
const earsOf = (page: Page) =>
  page.evaluate(async () => {
    const [track] = window.lines.flatMap((line) => line.getReceivers().map((receiver) => receiver.track))
    if (!track) return [0, 0]
    const sound = new AudioContext()
    const ears = new ChannelSplitterNode(sound)
    sound.createMediaStreamSource(new MediaStream([track])).connect(ears)
    const meters = [0, 1].map((ear) => {
      const meter = new AnalyserNode(sound)
      ears.connect(meter, ear)
      return meter
    })
    await new Promise((done) => setTimeout(done, 700))
    const loudest = meters.map((meter) => {
      const samples = new Float32Array(meter.fftSize)
      meter.getFloatTimeDomainData(samples)
      return samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
    })
    await sound.close()
    return loudest
  })

const playSong = async (booth: Locator) => {
  const file = { name: 'Left.wav', mimeType: 'audio/wav', buffer: toneAtTheLeft() }
  await booth.locator('[data-dj-file="0"]').setInputFiles(file)
  await booth.getByRole('button', { name: '▶ Play deck 1' }).click()
}

const openBooth = async (page: Page) => {
  await page.goto('/')
  await page.getByRole('button', { name: 'Open categories' }).click()
  await page.getByRole('navigation', { name: 'All categories' }).getByText('Tavro DJ Booth').click()
  return page.getByRole('dialog', { name: 'Tavro DJ Booth' })
}

/** A moderator's show that may begin. */
const approvedShow = (town: JourneyTown, host: Member, title: string) =>
  town.sql(`insert into tav_dj_shows (title, host_id, status) values ($1, $2, 'approved')`, [title, host.id])

/** What the offered recording holds: how wide its picture is, and how loud its sound. */
const recordingOf = (page: Page) =>
  page.evaluate(async () => {
    const { href } = document.querySelector<HTMLAnchorElement>('.tav-recording-save a')!
    const film = Object.assign(document.createElement('video'), { src: href })
    await new Promise((done) => {
      film.onloadeddata = done
    })
    const file = await (await fetch(href)).arrayBuffer()
    const sound = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(file)
    const loudest = sound.getChannelData(0).reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
    return { width: film.videoWidth, isHeard: loudest > 0.1 }
  })

test('a show: asked for, approved, heard in stereo, talked about, recorded and ended', async ({
  town,
  memberPage,
}) => {
  const [ada, owner, bola] = [
    await town.member({ moderator: true, firstName: 'Ada' }),
    await town.member({ owner: true }),
    await town.member({ moderator: true, firstName: 'Bola' }),
  ]
  const dj = await memberPage(ada)
  const booth = await openBooth(dj)
  await expect(booth.getByText('No shows here yet')).toBeVisible()
  await shot(dj, 'dj-empty')
  await booth.getByRole('button', { name: 'Host a show' }).click()
  await booth.getByLabel('DJ name').fill('DJ Cocoa')
  await booth.getByLabel('Phone or WhatsApp').fill('+234 803 000 0000')
  await booth.getByLabel('Show name').fill('Friday Cocoa Groove')
  await booth.getByLabel('I own or have permission').check()
  await shot(dj, 'dj-request')
  await booth.getByRole('button', { name: 'Send show request' }).click()
  await expect(booth.getByText('Show request sent.')).toBeVisible()

  const office = await memberPage(owner)
  const desk = await openBooth(office)
  await expect(desk.getByText('Phone / WhatsApp: +234 803 000 0000')).toBeVisible()
  await shot(office, 'dj-approve')
  await desk.getByRole('button', { name: 'Approve show' }).click()
  await expect(desk.getByText('No shows here yet')).toBeVisible()

  await booth.getByRole('button', { name: 'Refresh' }).click()
  await booth.getByRole('button', { name: 'Open DJ controls' }).click()
  await expect(booth.getByText('You are live.')).toBeVisible()
  await shot(dj, 'dj-desk')

  const listener = await memberPage(bola)
  await listener.addInitScript(keepLines)
  const seat = await openBooth(listener)
  await seat.getByRole('button', { name: '▶ Listen' }).click()
  await expect(seat.getByText('DJ Cocoa · 1 listening')).toBeVisible()
  await expect(booth.getByText('DJ Cocoa · 1 listening')).toBeVisible()

  await playSong(booth)
  await expect(booth.getByText('● Audio is leaving your sound desk')).toBeVisible()
  await expect.poll(async () => (await earsOf(listener))[0]).toBeGreaterThan(0.1)
  const [left, right] = await earsOf(listener)
  expect(right! / left!).toBeLessThan(0.1)
  await shot(listener, 'dj-listen')

  await booth.getByRole('button', { name: '◉ Record show' }).click()
  await expect(seat.getByText('This show is being recorded')).toBeVisible()
  await seat.getByText('💬 Show chat').click()
  await seat.getByLabel('Message the show').fill('Sweet one!')
  await seat.getByRole('button', { name: 'Send', exact: true }).click()
  await booth.getByText('💬 Show chat').click()
  await expect(booth.locator('#djComments')).toContainText('Sweet one!')

  await seat.getByRole('button', { name: 'Minimise' }).click()
  await listener.getByRole('button', { name: 'DJ Booth · Friday Cocoa Groove · Open' }).click()
  await booth.getByRole('button', { name: 'End show' }).click()
  await expect(seat.getByText('This show has ended.')).toBeVisible({ timeout: 6000 })
  await expect(dj.getByText('Recording ready')).toBeVisible()
  expect(await recordingOf(dj)).toEqual({ width: 1280, isHeard: true })
})

test('a DJ is asked for the tap that the browser wants, and the show ends with their page', async ({
  town,
  memberPage,
}) => {
  const [ada, bola] = [await town.member({ moderator: true }), await town.member({ moderator: true })]
  await approvedShow(town, ada, 'Old dance bands')
  const dj = await memberPage(ada)
  await dj.addInitScript(() => {
    let isHeld = true
    const { resume } = AudioContext.prototype
    AudioContext.prototype.resume = async function () {
      await (isHeld ? this.suspend() : resume.call(this))
    }
    addEventListener(
      'click',
      ({ target }) => {
        if ((target as Element).matches('[data-dj="sound"]')) isHeld = false
      },
      true,
    )
  })
  const booth = await openBooth(dj)
  await booth.getByRole('button', { name: 'My shows' }).click()
  await booth.getByRole('button', { name: 'Open DJ controls' }).click()
  const wish = dj.getByRole('dialog', { name: 'Listeners hear nothing' })
  await expect(wish).toBeVisible()
  await shot(dj, 'dj-held')
  await wish.getByRole('button', { name: 'Enable sound' }).click()
  await expect(booth.getByText('Sound desk enabled.')).toBeVisible()
  await expect(wish).toBeHidden()

  const listener = await memberPage(bola)
  const seat = await openBooth(listener)
  await seat.getByRole('button', { name: '▶ Listen' }).click()
  await expect(seat.getByText('1 listening')).toBeVisible()
  await dj.goto('/robots.txt')
  await expect(seat.getByText('This show has ended.')).toBeVisible({ timeout: 6000 })
})

test('a DJ goes on from another page, also after a break of the line', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/ERR_INTERNET_DISCONNECTED/)
  const [ada, bola] = [await town.member({ moderator: true }), await town.member({ moderator: true })]
  await approvedShow(town, ada, 'Two phones')
  const [first, second, listener] = [await memberPage(ada), await memberPage(ada), await memberPage(bola)]
  await listener.addInitScript(keepLines)
  const booths: Locator[] = []
  for (const page of [first, second]) {
    const booth = await openBooth(page)
    await booth.getByRole('button', { name: 'My shows' }).click()
    await booth.getByRole('button', { name: 'Open DJ controls' }).click()
    await expect(booth.getByText('You are live.')).toBeVisible()
    booths.push(booth)
  }
  await expect(booths[0]!.getByText('You are in this show on another page now.')).toBeVisible()
  await second.context().setOffline(true)
  await second.waitForTimeout(1000)
  await second.context().setOffline(false)

  const seat = await openBooth(listener)
  await seat.getByRole('button', { name: '▶ Listen' }).click()
  await playSong(booths[1]!)
  await expect.poll(async () => (await earsOf(listener))[0]).toBeGreaterThan(0.1)
})

/** How high the tallest bar of the listener's picture stands. */
const tallestBar = (page: Page) =>
  page.locator('#djVisual').evaluate((picture: HTMLCanvasElement) => {
    const paper = picture.getContext('2d')!
    const heights = Array.from({ length: 40 }, (_, bar) => {
      const { data } = paper.getImageData(46 + 22 * bar, 200, 1, 160)
      const reds = data.filter((_, index) => index % 4 === 0)
      return 160 - reds.findIndex((red) => red === 0xf0 || red === 0x3c)
    })
    return Math.max(...heights)
  })

test('listeners see who else came, the newest message, and the music also after a break of the line', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/ERR_INTERNET_DISCONNECTED/)
  const [ada, bola, chidi] = [
    await town.member({ moderator: true }),
    await town.member({ moderator: true }),
    await town.member({ moderator: true }),
  ]
  await approvedShow(town, ada, 'Evening drums')
  const [dj, listener, late] = [await memberPage(ada), await memberPage(bola), await memberPage(chidi)]
  const booth = await openBooth(dj)
  await booth.getByRole('button', { name: 'My shows' }).click()
  await booth.getByRole('button', { name: 'Open DJ controls' }).click()
  await expect(booth.getByText('You are live.')).toBeVisible()
  await playSong(booth)

  const enter = async (page: Page) => {
    const seat = await openBooth(page)
    const show = seat.getByRole('article').filter({ hasText: 'Evening drums' })
    await show.getByRole('button', { name: '▶ Listen' }).click()
    return seat
  }
  const seat = await enter(listener)
  await expect(seat.getByText('1 listening')).toBeVisible()
  await town.sql(
    `insert into app.dj_comments (show_id, member_id, body)
     select id, host_id, 'Message ' || n from tav_dj_shows, generate_series(1, 30) n where host_id = $1`,
    [ada.id],
  )
  await enter(late)
  await expect(seat.getByText('2 listening')).toBeVisible()
  await seat.getByText('💬 Show chat').click()
  await seat.getByLabel('Message the show').scrollIntoViewIfNeeded()
  await expect(seat.getByText('Message 30')).toBeInViewport()

  await listener.context().setOffline(true)
  await expect(seat.getByText('Checking the connection…')).toBeVisible()
  await listener.context().setOffline(false)
  await expect(seat.getByText('Listening to the DJ.')).toBeVisible({ timeout: 20_000 })
  await booth.getByRole('button', { name: 'Cue deck 1' }).click()
  await booth.getByRole('button', { name: '▶ Play deck 1' }).click()
  await expect.poll(() => tallestBar(listener)).toBeGreaterThan(60)
})

test('a sign-out ends the show, and what cannot be played says why', async ({ town, memberPage, faults }) => {
  faults.expect(/ERR_|media|CORS/)
  const ada = await town.member({ moderator: true })
  await approvedShow(town, ada, 'Drums of the hills')
  const page = await memberPage(ada)
  const booth = await openBooth(page)
  await booth.getByRole('button', { name: 'My shows' }).click()
  await booth.getByRole('button', { name: 'Open DJ controls' }).click()
  await expect(booth.getByText('You are live.')).toBeVisible()

  const deck = booth.getByRole('region', { name: 'Deck 2' })
  const file = { name: 'Song.mp3', mimeType: 'audio/mpeg', buffer: Buffer.from('no song') }
  await deck.locator('[data-dj-file]').setInputFiles(file)
  await expect(booth.getByText('Music could not load.')).toBeVisible()
  await deck.getByText('Online music').click()
  await expect(deck.getByText('This audio file cannot play in your browser.')).toBeVisible()
  const link = deck.getByPlaceholder('https://…')
  await link.fill('https://music.example/song.mp3')
  await link.press('Enter')
  await expect(deck.getByText('This host does not allow direct playback')).toBeVisible()
  await link.fill('https://open.spotify.com/track/1')
  await link.press('Enter')
  await expect(deck.getByRole('link', { name: 'Open Spotify' })).toBeVisible()
  await expectAccessible(page, 'dialog')
  await page.evaluate(() => {
    navigator.mediaDevices.getUserMedia = async () => {
      throw new DOMException('', 'NotAllowedError')
    }
  })
  await booth.getByRole('button', { name: 'Turn microphone on' }).click()
  await expect(booth.getByText('Microphone access was declined.')).toBeVisible()
  await shot(page, 'dj-deck')

  await booth.getByRole('button', { name: 'Minimise' }).click()
  await page.getByRole('button', { name: 'Open categories' }).click()
  await page.getByRole('navigation', { name: 'All categories' }).getByText('Sign out').click()
  await expect
    .poll(() => town.sql('select status from tav_dj_shows where host_id = $1', [ada.id]))
    .toEqual([{ status: 'ended' }])
})
