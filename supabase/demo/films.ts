/*
 * Turns still scenes into silent films of five seconds by moving a window slowly into the drawing
 * while the browser records a canvas. `drawFilms` goes through the list one film at a time, has
 * `record` make the film and its first picture, and hands both to `save`, so where they are stored
 * is up to the caller. Recording happens in real time, so eight films take at least forty seconds.
 */
import type { Page } from '@playwright/test'
import { svg } from './picture.ts'
import { scenes } from './scenes.ts'

/** The short films of the demo town's creators: a slow walk into a scene. The names are those in `seeds/creators_videos.sql`. */
const films: [member: number, scene: string][] = [
  [13, 'weaving'],
  [5, 'kitchen-fire'],
  [6, 'football'],
  [4, 'cocoa-drying'],
  [8, 'morning-mist'],
  [1, 'market-morning'],
  [21, 'fresh-bread'],
  [11, 'first-snow'],
]

/** Gives each film and its picture to `save`, with the path in the bucket. */
export async function drawFilms(
  page: Page,
  save: (path: string, bytes: Buffer) => Promise<void>,
): Promise<void> {
  // The place in the list becomes the file name, counted from 1 and padded to 32 digits. A film
  // put in between would therefore rename all those after it, so a new one belongs at the end
  // unless the names in the seed change too.
  for (const [at, [member, scene]] of films.entries()) {
    const folder = `review/00000000-0000-4000-8000-${String(member).padStart(12, '0')}`
    const name = String(at + 1).padStart(32, '0')
    const { film, picture } = await record(page, svg(scenes[scene]!, 800, 600))
    await save(`${folder}/${name}.webm`, film)
    // The picture has the same name as its film, in a folder `thumbs` beside it.
    await save(`${folder}/thumbs/${name}.jpg`, picture)
  }
}

/**
 * Everything inside `evaluate` runs in the page, which is why the drawing goes in as text and both
 * results come out as data addresses.
 */
async function record(page: Page, source: string) {
  const [film, picture] = await page.evaluate(async (source) => {
    const image = new Image(800, 600)
    image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(source)}`
    await image.decode()
    // Drawn once: a drawing would be worked out anew for each frame.
    const still = Object.assign(document.createElement('canvas'), { width: 1280, height: 960 })
    // Larger than the film, so that the window can shrink and still be scaled down: at its
    // narrowest it is 1040 wide for a film of 640.
    still.getContext('2d')!.drawImage(image, 0, 0, 1280, 960)
    const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 360 })
    const pen = canvas.getContext('2d')!
    // At most twelve frames a second; the loop below draws about as often, with a pause of 80
    // milliseconds.
    const recorder = new MediaRecorder(canvas.captureStream(12), {
      mimeType: 'video/webm;codecs=vp8',
      videoBitsPerSecond: 130_000,
    })
    const parts: Blob[] = []
    recorder.ondataavailable = ({ data }) => parts.push(data)
    const stopped = new Promise((done) => {
      recorder.onstop = done
    })
    let picture = ''
    const began = performance.now()
    // The share comes from the clock, so slow drawing gives fewer steps but the same five seconds.
    // It is exactly 0 the first time round.
    for (let share = 0; share < 1; share = (performance.now() - began) / 5000) {
      // The window goes from 1280 by 720 to 1040 by 585, always sixteen to nine. It stays centred
      // sideways but lies a little below the middle: halfway it is 1160 by 652.5, at x = 60 and y
      // = 184.5.
      const width = 1280 - 240 * share
      const height = (width * 9) / 16
      pen.drawImage(still, (1280 - width) / 2, (960 - height) * 0.6, width, height, 0, 0, 640, 360)
      // Only the first round finds this empty, so the picture shows the widest view.
      picture ||= canvas.toDataURL('image/jpeg', 0.8)
      // Started after the first drawing, so that the film does not begin with an empty canvas. In
      // later rounds the recorder is already running.
      if (recorder.state === 'inactive') recorder.start()
      await new Promise((done) => setTimeout(done, 80))
    }
    recorder.stop()
    // The data arrives before this event, so `parts` is complete from here on.
    await stopped
    const reader = new FileReader()
    const read = new Promise((done) => {
      reader.onload = done
    })
    reader.readAsDataURL(new Blob(parts))
    await read
    return [reader.result as string, picture]
  }, source)
  // Cuts at the first comma, the one that ends the head of a data address. That holds because the
  // blob above is made without a type, which could bring a comma of its own.
  const bytes = (text: string) => Buffer.from(text.slice(text.indexOf(',') + 1), 'base64')
  return { film: bytes(film!), picture: bytes(picture!) }
}
