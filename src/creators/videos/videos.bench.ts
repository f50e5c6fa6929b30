import type { Page } from '@playwright/test'
import { kilobytes } from '../../../bench/line.ts'
import { openPhones, slowDown } from '../../../bench/phones.ts'
import type { Figure } from '../../../bench/run.ts'
import { storeFile } from '../../../platform/storage/service.ts'
import { makeMember } from '../../../tests/support/members.ts'
import { quickToStart } from '../../lib/quick-start.ts'

/** What the creators' place costs on a metered line, and how soon a film moves on a slow one. */
export async function measureVideos(): Promise<Figure[]> {
  const phones = await openPhones({ demo: true, withMedia: true })
  const { town, line } = phones
  try {
    const page = await (await phones.phone(await makeMember(town))).newPage()
    await page.goto(town.siteUrl)
    await line.quiet()

    const open = async () => {
      line.take()
      await page.evaluate(() => window.dispatchEvent(new Event('scroll')))
      await page.locator('[data-action="vantu"]').first().dispatchEvent('click')
      await page.waitForSelector('.vt-card img')
      // All six come near the screen.
      await page.evaluate(() => scrollTo(0, document.body.scrollHeight))
      await line.quiet()
      const travelled = line.take()
      const media = travelled.filter(({ url }) => url.includes('/creator-review/'))
      const isFilm = ({ url }: { url: string }) => !url.includes('/thumbs/')
      return {
        place: kilobytes(travelled.filter((one) => !media.includes(one) && !/\/photos\//.test(one.url))),
        pictures: kilobytes(media.filter((one) => !isFilm(one))),
        films: kilobytes(media.filter(isFilm)),
      }
    }
    const first = await open()
    await page.goto(town.siteUrl)
    await page.reload()
    await line.quiet()
    const second = await open()

    const film = await recordMinute(page)
    const [{ path, creator }] = (await town.sql<{ path: string; creator: string }>(
      `update vantu_videos set storage_path = replace(storage_path, '.webm', '.long')
       where caption like 'How a wrapper%' returning storage_path as path, creator_id as creator`,
    )) as [{ path: string; creator: string }]
    await storeFile(town.ground, 'creator-review', path, film, 'video/mp4', creator)
    return [
      { what: 'opening the creators’ place', measured: first.place, unit: 'KB', atMost: 60 },
      { what: 'its first six pictures', measured: first.pictures, unit: 'KB', atMost: 400 },
      { what: 'films that come with the list', measured: first.films, unit: 'KB', atMost: 0 },
      {
        what: 'pictures that travel again within the hour',
        measured: second.pictures,
        unit: 'KB',
        atMost: 0,
      },
      {
        what: `from the tap to a moving picture at 3 Mbit/s, a minute of ${Math.round(film.length / 1e6)} MB`,
        measured: await untilItMoves(page, town.siteUrl),
        unit: 's',
        atMost: 2,
      },
    ]
  } finally {
    await phones.close()
  }
}

async function untilItMoves(page: Page, siteUrl: string): Promise<number> {
  await page.goto(`${siteUrl}/#creators`)
  await page.reload()
  await page.waitForSelector('.vt-card img')
  await slowDown(page, { latency: 100, downloadThroughput: 3e6 / 8, uploadThroughput: 1e6 / 8 })
  return page.evaluate(async () => {
    const began = performance.now()
    document.querySelector<HTMLElement>('.vt-thumb button')!.click()
    let film: HTMLVideoElement | null = null
    while (!film?.currentTime) {
      await new Promise(requestAnimationFrame)
      const now = document.querySelector<HTMLVideoElement>('video.vt-film')
      if (now?.src && now !== film) {
        film = now
        film.muted = true
        void film.play()
      }
    }
    return (performance.now() - began) / 1000
  })
}

/** A lively minute, as the page's own camera films it and the studio sends it. */
async function recordMinute(page: Page): Promise<Buffer> {
  const text = await page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1280, height: 720 })
    const pen = canvas.getContext('2d')!
    const recorder = new MediaRecorder(canvas.captureStream(24), {
      mimeType: ['video/mp4;codecs=avc1', 'video/webm;codecs=vp8'].find((type) =>
        MediaRecorder.isTypeSupported(type),
      ),
      videoBitsPerSecond: 2_000_000,
    })
    const parts: Blob[] = []
    recorder.ondataavailable = ({ data }) => parts.push(data)
    const stopped = new Promise((done) => {
      recorder.onstop = done
    })
    recorder.start(1000)
    const began = performance.now()
    while (performance.now() - began < 60_000) {
      for (let i = 0; i < 100; i++) {
        pen.fillStyle = `hsl(${Math.random() * 360} 60% 50%)`
        pen.fillRect(Math.random() * 1280, Math.random() * 720, 40, 30)
      }
      await new Promise((done) => setTimeout(done, 40))
    }
    recorder.stop()
    await stopped
    const reader = new FileReader()
    const read = new Promise((done) => {
      reader.onload = done
    })
    reader.readAsDataURL(new Blob(parts))
    await read
    return reader.result as string
  })
  const film = new Blob([Buffer.from(text.slice(text.indexOf(',') + 1), 'base64')])
  return Buffer.from(await (await quickToStart(film)).arrayBuffer())
}
