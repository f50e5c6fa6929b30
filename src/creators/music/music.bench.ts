import { kilobytes } from '../../../bench/line.ts'
import { openPhones, slowDown } from '../../../bench/phones.ts'
import type { Figure } from '../../../bench/run.ts'
import { textOf } from '../../../bench/texts.ts'
import { storeFile } from '../../../platform/storage/service.ts'
import { makeMember } from '../../../tests/support/members.ts'

/** What the music library costs on a metered line, and how soon a song sounds on a slow one. */
export async function measureMusic(): Promise<Figure[]> {
  const phones = await openPhones()
  const { town, line } = phones
  try {
    const owners: string[] = []
    for (let n = 0; n < 20; n++) owners.push((await makeMember(town)).id)
    const words = Array.from({ length: 100 }, () => textOf(1000))
    await town.sql(
      `insert into tav_viveverove_tracks (id, title, artist, details, lyrics, kind, owner_id, media_path, cover_path, plays)
       select id, left(words, 30), left(words, 15), left(words, 1000), left(words, 3000), 'audio', owner,
         owner || '/' || id || '/media.mp3', owner || '/' || id || '/cover.jpg', n
       from unnest($1::text[]) with ordinality said (words, n)
       cross join lateral (select gen_random_uuid() as id, ($2::uuid[])[1 + n % 20] as owner where n > 0) made`,
      [words, owners],
    )
    const [song] = await town.sql<{ id: string; path: string; owner: string }>(
      `select id, media_path as path, owner_id as owner from tav_viveverove_tracks order by created_at desc limit 1`,
    )
    await storeFile(town.ground, 'tavro-viveverove', song!.path, threeMinutes(), 'audio/mpeg', song!.owner)

    const page = await (await phones.phone(await makeMember(town))).newPage()
    await page.goto(town.siteUrl)
    await line.quiet()
    const open = async () => {
      line.take()
      await page.locator('[data-action="viveverove"]').first().dispatchEvent('click')
      await page.locator('.mu-card').first().waitFor()
      await line.quiet()
      return kilobytes(line.take())
    }
    const first = await open()
    await page.locator('#viveveroveView [data-action="home"]').click()
    await line.quiet()
    const again = await open()

    await slowDown(page, { latency: 100, downloadThroughput: 1e6 / 8, uploadThroughput: 5e5 / 8 })
    await page.evaluate(() => {
      document.addEventListener('click', () => performance.mark('tap'), { capture: true, once: true })
    })
    await page.locator(`.mu-art[data-id="${song!.id}"]`).click()
    const sound = await page.evaluate(async () => {
      while (!document.querySelector('audio')?.currentTime) await new Promise(requestAnimationFrame)
      return (performance.now() - performance.getEntriesByName('tap')[0]!.startTime) / 1000
    })
    return [
      { what: 'opening the library of 100 songs', measured: first, unit: 'KB', atMost: 60 },
      { what: 'home, and back to it', measured: again, unit: 'KB', atMost: 15 },
      { what: 'from the tap to the first sound at 1 Mbit/s', measured: sound, unit: 's', atMost: 1.5 },
    ]
  } finally {
    await phones.close()
  }
}

/** A quiet song, as most are sent: an MP3 of 128 kbit/s. */
function threeMinutes(): Buffer {
  const frame = Buffer.alloc(417)
  frame.writeUInt32BE(0xfffb90c4)
  return Buffer.concat(Array.from({ length: 6890 }, () => frame))
}
