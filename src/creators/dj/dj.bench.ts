import type { Page } from '@playwright/test'
import { kilobytes } from '../../../bench/line.ts'
import { openPhones } from '../../../bench/phones.ts'
import type { Figure } from '../../../bench/run.ts'
import { type Member, makeMember } from '../../../tests/support/members.ts'
import { keepLines } from '../../../tests/support/sound.ts'

declare global {
  interface Window {
    /** When the desk's test tone left, by the clock of this machine. */
    toneAt: number
  }
}

/** How late a listener hears the DJ, and what listening costs beside the sound. */
export async function measureShow(): Promise<Figure[]> {
  const phones = await openPhones()
  const { town, line } = phones
  const open = async (member: Member, tab: 'live' | 'mine', button: string, prepare: () => void) => {
    const page = await (await phones.phone(member)).newPage()
    await page.addInitScript(prepare)
    await page.goto(town.siteUrl)
    await line.quiet()
    await page.evaluate((tab) => window.TavroDJs!.open(tab), tab)
    await page.getByRole('button', { name: button }).click()
    await page.getByText(/\d listening/).waitFor()
    return page
  }
  try {
    const host = await makeMember(town, { moderator: true })
    const show = `insert into tav_dj_shows (title, host_id, status) values ('Evening songs', $1, 'approved')`
    await town.sql(show, [host.id])
    const dj = await open(host, 'mine', 'Open DJ controls', () => {
      const { start } = OscillatorNode.prototype
      OscillatorNode.prototype.start = function (at) {
        window.toneAt = Date.now()
        start.call(this, at)
      }
    })
    const listener = await open(await makeMember(town, { moderator: true }), 'live', '▶ Listen', keepLines)
    await listener.waitForTimeout(5000)
    const delays: number[] = []
    for (let n = 0; n < 5; n++) delays.push(await delayOf(dj, listener))

    // The listener alone is weighed.
    await dj.context().setOffline(true)
    await dj.waitForTimeout(5000)
    line.take()
    await listener.waitForTimeout(2 * 60_000)
    const travelled = kilobytes(line.take())
    return [
      {
        what: 'from the deck to the listener’s ear',
        measured: delays.sort((a, b) => a - b)[2]! / 1000,
        unit: 's',
        atMost: 0.5,
      },
      { what: 'an hour of listening, beside the sound', measured: travelled * 30, unit: 'KB', atMost: 1000 },
    ]
  } finally {
    await phones.close()
  }
}

/** Milliseconds from a tone on the desk until the listener's page plays it. */
async function delayOf(dj: Page, listener: Page): Promise<number> {
  // The last one has died away.
  await dj.waitForTimeout(1500)
  const heard = listener.evaluate(async () => {
    const [track] = window.lines.flatMap((line) => line.getReceivers().map((receiver) => receiver.track))
    const sound = new AudioContext()
    const meter = new AnalyserNode(sound, { fftSize: 512 })
    sound.createMediaStreamSource(new MediaStream([track!])).connect(meter)
    const samples = new Float32Array(512)
    while (!samples.some((sample) => Math.abs(sample) > 0.02)) {
      await new Promise((done) => setTimeout(done, 4))
      meter.getFloatTimeDomainData(samples)
    }
    void sound.close()
    return Date.now()
  })
  await dj.waitForTimeout(300)
  await dj.getByRole('button', { name: 'Test broadcast sound' }).click()
  const at = await heard
  return at - (await dj.evaluate(() => window.toneAt))
}
