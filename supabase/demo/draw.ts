/**
 * Draws the photos, the clip and the films of the demo town into a folder for each bucket, where the development server
 * finds them:
 *
 *   npx tsx supabase/demo/draw.ts
 *
 * Needed only after a change to the drawings. It uses Chromium: the system's, or the one in CHROMIUM.
 */
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { chromium, type Page } from '@playwright/test'
import { beats, drumming } from './clip.ts'
import { faces } from './faces.ts'
import { drawFilms } from './films.ts'
import { picture, svg } from './picture.ts'
import { scenes } from './scenes.ts'

/** The number of the member in `seed.sql` who took the picture. */
const takenBy: Record<string, number> = {
  'market-morning': 1,
  'hills-at-dusk': 1,
  'cocoa-drying': 4,
  'cocoa-pods': 4,
  cooking: 5,
  'kitchen-fire': 5,
  football: 6,
  'football-team': 6,
  'morning-mist': 8,
  tailor: 9,
  'first-snow': 11,
  'computer-class': 12,
  'cloth-line': 13,
  weaving: 13,
  'road-open-again': 14,
  school: 15,
  festival: 16,
  'goat-at-the-shop': 22,
  'fresh-bread': 21,
  'new-yams': 23,
  'clean-up': 23,
  borehole: 26,
}

/** The photo of their work that artisans show in the directory. */
const workOf: Record<string, number> = { tailor: 9, 'computer-class': 12, weaving: 13 }

/**
 * The three folders hang from the place of this script, so it can be started from another working
 * directory. Each one is emptied before it is filled again, so nothing made by hand should be kept
 * in them.
 */
const folder = join(import.meta.dirname, 'photos')
const work = join(import.meta.dirname, 'artisan-work')
const films = join(import.meta.dirname, 'creator-review')
/**
 * Pads the number to twelve digits for the last group of the id: 5 gives
 * 00000000-0000-4000-8000-000000000005. It takes text as well, because the keys of `faces` come
 * out of `Object.entries` as strings.
 */
const memberId = (number: number | string) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`

/** A photo with the smaller one beside it, as after an upload: its name tells the shape, and how long that one is. */
async function savePhoto(
  member: number | string,
  name: string,
  drawing: string,
  [width, height]: [number, number],
  side: 800 | 144,
) {
  // Four digits for the height per thousand of width, then four for the smaller side. 1200 by 900
  // with 800 gives 07500800, and 320 by 320 with 144 gives 10000144. The division has to come out
  // whole, or a decimal point ends up in the name.
  const told = `${name}${`${(1000 * height) / width}`.padStart(4, '0')}0${side}`
  // `page` is the constant further down, so this may run only after the browser has been started.
  // Both sizes are drawn from the same SVG, and the smaller one keeps the proportions: 800 wide
  // becomes 600 high.
  await save(member, `${told}.webp`, await picture(page, drawing, width, height))
  await save(member, `${told}-${side}.webp`, await picture(page, drawing, side, (side * height) / width))
}

/**
 * Puts a file into the member's own folder under `photos`. The recursive `mkdir` makes what is
 * missing and accepts a folder that is already there, so several files of one member can follow
 * each other.
 */
async function save(member: number | string, name: string, bytes: Buffer) {
  await mkdir(join(folder, memberId(member)), { recursive: true })
  await writeFile(join(folder, memberId(member), name), bytes)
}

/**
 * `drawFilms` calls this with paths that have folders of their own, such as the one for thumbs, so
 * the folder is worked out from the whole path.
 */
async function saveFilm(path: string, bytes: Buffer) {
  await mkdir(dirname(join(films, path)), { recursive: true })
  await writeFile(join(films, path), bytes)
}

/**
 * The sound of the clip needs the autoplay flag: without a click on the page an `AudioContext`
 * would stay suspended, its clock would stand still and the tones would not play.
 */
const browser = await chromium.launch({
  executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
  args: ['--autoplay-policy=no-user-gesture-required'],
})
/**
 * One blank page serves for all the drawings, one after the other. Everything it shows is handed
 * over as text, so it never has to open an address.
 */
const page = await browser.newPage()
try {
  // Emptied first, so that a picture whose scene was renamed or dropped does not stay behind;
  // `force` accepts that the folder is missing. This has to happen before the drum clip is saved,
  // which goes into the same folder.
  await rm(folder, { recursive: true, force: true })
  for (const [name, number] of Object.entries(takenBy)) {
    // The name must be a key of `scenes`. The type checker can't tell, and a wrong one would put
    // the word "undefined" into the SVG and give an empty picture instead of an error. 800 by 600
    // and 1200 by 900 are both four to three, so nothing is stretched.
    await savePhoto(number, `${name}-`, svg(scenes[name]!, 800, 600), [1200, 900], 800)
  }
  for (const [number, face] of Object.entries(faces)) {
    // These 24 digits and the eight that `savePhoto` adds make 32, as many as an id has without
    // hyphens. For member numbers of up to eight digits the 24 are the same, so it is the folder
    // that tells the members apart.
    const name = `avatar-${memberId(number).replaceAll('-', '').slice(0, 24)}`
    await savePhoto(number, name, svg(face, 80, 80), [320, 320], 144)
  }
  await rm(work, { recursive: true, force: true })
  for (const [name, number] of Object.entries(workOf)) {
    // Folder and file both bear the member's id, and there is one size only, so the name says
    // nothing about the shape.
    const path = join(work, memberId(number), `${memberId(number)}.webp`)
    await mkdir(dirname(path), { recursive: true })
    await writeFile(path, await picture(page, svg(scenes[name]!, 800, 600), 800, 600))
  }
  // Two bars take four seconds to record, since the recording runs in real time.
  await save(16, 'drum-practice.webm', await recording(page, 2))
  await rm(films, { recursive: true, force: true })
  await drawFilms(page, saveFilm)
} finally {
  // Runs after a failed drawing too, so that no Chromium is left running.
  await browser.close()
}

/** Some bars of two seconds, with the sound of the drum: a tone that falls as the strings are let go. */
async function recording(page: Page, bars: number): Promise<Buffer> {
  // Forty drawings for one bar of two seconds, which is twenty a second. The position in the bar
  // runs from 0 to 0.975 and stops short of 1, because the next bar begins with the first drawing
  // again.
  const frames = Array.from({ length: 40 }, (_, i) => svg(drumming(i / 40), 800, 600))
  // The function runs inside the browser and can't see the variables of this script. Drawings,
  // beats and bars are therefore passed as plain values, and the film comes back as text.
  const text = await page.evaluate(
    async ([frames, beats, bars]) => {
      const images = await Promise.all(
        frames.map(async (frame) => {
          const image = new Image(800, 600)
          // The colours in the drawings begin with #, which would end a data address early if it
          // were not encoded.
          image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(frame)}`
          await image.decode()
          return image
        }),
      )
      const canvas = Object.assign(document.createElement('canvas'), { width: 800, height: 600 })
      const pen = canvas.getContext('2d')!
      // Puts a picture on the canvas before the recording starts, so that the film does not open
      // with an empty one.
      pen.drawImage(images[0]!, 0, 0, 800, 600)

      const audio = new AudioContext()
      // The tones go into the recording only; they are never connected to the loudspeakers.
      const sound = audio.createMediaStreamDestination()
      const stream = new MediaStream([...canvas.captureStream(20).getTracks(), ...sound.stream.getTracks()])
      const recorder = new MediaRecorder(stream, {
        mimeType: 'video/webm;codecs=vp8,opus',
        videoBitsPerSecond: 700_000,
        audioBitsPerSecond: 32_000,
      })
      // `start` is called without an interval, so the data is handed over once the recorder stops.
      // The handlers are set before that, or the events could be missed.
      const parts: Blob[] = []
      recorder.ondataavailable = ({ data }) => parts.push(data)
      const stopped = new Promise((done) => {
        recorder.onstop = done
      })

      recorder.start()
      const start = audio.currentTime
      // A beat is a share of a bar, and here it becomes seconds for every bar: with two bars, 0.25
      // sounds at 0.5 and at 2.5 seconds.
      for (const beat of beats.flatMap((beat) =>
        Array.from({ length: bars }, (_, bar) => (bar + beat) * 2),
      )) {
        const tone = audio.createOscillator()
        const volume = audio.createGain()
        // Beats on a whole second start lower, at 240 hertz, and those in between at 330.
        tone.frequency.setValueAtTime(beat % 1 ? 330 : 240, start + beat)
        tone.frequency.exponentialRampToValueAtTime(130, start + beat + 0.22)
        volume.gain.setValueAtTime(0.5, start + beat)
        // An exponential ramp can't reach zero, so the volume falls to 0.001. The tone is stopped
        // just after that, when cutting it off can't be heard.
        volume.gain.exponentialRampToValueAtTime(0.001, start + beat + 0.26)
        tone.connect(volume).connect(sound)
        tone.start(start + beat)
        tone.stop(start + beat + 0.27)
      }
      const began = performance.now()
      await new Promise<void>((done) => {
        const timer = setInterval(() => {
          const seconds = (performance.now() - began) / 1000
          // The drawing follows from the time that has passed, not from a count of ticks, so a
          // late timer skips a drawing instead of slowing the film. At 2.36 seconds it is number
          // 47, which wraps round to 7.
          pen.drawImage(images[Math.floor(seconds * 20) % images.length]!, 0, 0, 800, 600)
          if (seconds >= bars * 2) {
            clearInterval(timer)
            done()
          }
        }, 50)
      })
      recorder.stop()
      // The recorder hands over its last data before it reports that it has stopped; reading
      // `parts` earlier would lose the film.
      await stopped
      const reader = new FileReader()
      const read = new Promise((done) => {
        reader.onload = done
      })
      // The blob is given no type on purpose of the cut below: the recorder's type has a comma
      // between its codecs, and the text is cut at the first comma.
      reader.readAsDataURL(new Blob(parts))
      await read
      return reader.result as string
    },
    [frames, beats, bars] as const,
  )
  // Drops the head of the data address, up to and including its comma, and turns the rest back
  // into bytes.
  return Buffer.from(text.slice(text.indexOf(',') + 1), 'base64')
}
