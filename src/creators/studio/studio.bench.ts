import { openPhones } from '../../../bench/phones.ts'
import type { Figure } from '../../../bench/run.ts'
import { makeMember } from '../../../tests/support/members.ts'

/** A song of three minutes, with a voice, on a processor slowed four times. */
export async function measureSong(): Promise<Figure[]> {
  const phones = await openPhones()
  try {
    const member = await makeMember(phones.town, { moderator: true })
    const page = await (await phones.phone(member)).newPage()
    await page.goto(phones.town.siteUrl)
    await phones.line.quiet()
    await page.evaluate(() => window.TavroDJs!.open())
    await page.getByRole('button', { name: 'Music Studio' }).click()
    const studio = page.getByRole('dialog', { name: 'Tavro Music Studio' })
    await studio.getByLabel('Speed').fill('160')
    await studio.getByRole('button', { name: '▣ Save draft' }).click()
    await studio.getByText('Draft saved').waitFor()
    await page.evaluate(singForThreeMinutes, member.id)
    await studio.getByRole('button', { name: '↻ Open saved draft' }).click()
    await studio.getByText('Saved draft opened.').waitFor()

    const slow = await page.context().newCDPSession(page)
    await slow.send('Emulation.setCPUThrottlingRate', { rate: 4 })
    const { took, longest } = await page.evaluate(async () => {
      const began = performance.now()
      document.querySelector<HTMLElement>('[data-studio="export"]')!.click()
      let [last, longest] = [began, 0]
      while (!document.querySelector('#studioDownload a')) {
        await new Promise((done) => setTimeout(done))
        longest = Math.max(longest, performance.now() - last)
        last = performance.now()
      }
      return { took: last - began, longest }
    })
    return [
      { what: 'mixing a song of three minutes', measured: took / 1000, unit: 's', atMost: 10 },
      { what: 'the longest that a tap waits meanwhile', measured: longest, unit: 'ms', atMost: 100 },
    ]
  } finally {
    await phones.close()
  }
}

/** Puts a voice of three minutes into the member's saved draft. */
async function singForThreeMinutes(member: string): Promise<void> {
  const rate = 16_000
  const samples = Int16Array.from({ length: rate * 180 }, (_, n) => Math.sin(n / 6) * 9000)
  const head = new Uint32Array([0x46464952, samples.byteLength + 36, 0x45564157, 0x20746d66, 16, 0x10001])
  const rest = new Uint32Array([rate, rate * 2, 0x100002, 0x61746164, samples.byteLength])
  const vocalBlob = new Blob([head, rest, samples], { type: 'audio/wav' })
  await new Promise((done, fail) => {
    const opening = indexedDB.open('tavro-music-studio', 1)
    opening.onerror = fail
    opening.onsuccess = () => {
      const drafts = opening.result.transaction('drafts', 'readwrite').objectStore('drafts')
      const reading = drafts.get(member)
      reading.onsuccess = () => {
        drafts.put({ ...reading.result, vocalBlob }, member).onsuccess = done
      }
    }
  })
}
