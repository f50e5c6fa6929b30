import type { Page } from '@playwright/test'
import { expect, test } from '../support/town.ts'

test('a photo becomes a story in black and white with its caption', async ({ page }) => {
  await page.goto('/')
  await openEditor(page, 'photo')
  await expect(page.getByText('Adjust the photo, then use the edited copy.')).toBeVisible()

  await page.getByText('Crop & rotate').tap()
  await page.getByLabel('Shape').selectOption('Story (9:16)')
  await page.getByRole('button', { name: 'B&W' }).tap()
  await page.getByText('Text, stickers & drawing').tap()
  await page.getByLabel('Caption', { exact: true }).fill('Market day in Ferun')
  await page.getByLabel('Colour').selectOption('Red')
  await page.getByLabel('Touch tool').selectOption('Move caption')
  const preview = (await page.getByLabel('Edited photo preview').boundingBox())!
  await page.touchscreen.tap(preview.x + preview.width / 2, preview.y + preview.height * 0.8)
  await page.getByRole('button', { name: 'Use edited file' }).tap()

  const { file, colours } = await page.evaluate(async () => {
    const file = (await window.edited)!
    const picture = await createImageBitmap(file)
    const { width, height } = picture
    const pen = new OffscreenCanvas(width, height).getContext('2d')!
    pen.drawImage(picture, 0, 0)
    // How much of the upper half and of the caption's strip is still red.
    const red = (from: number, to: number) => {
      const { data } = pen.getImageData(0, height * from, width, height * (to - from))
      let count = 0
      for (let i = 0; i < data.length; i += 4) if (data[i]! > data[i + 1]! + 60) count++
      return count / (data.length / 4)
    }
    return {
      file: { name: file.name, type: file.type, width, height },
      colours: { above: red(0, 0.5), caption: red(0.77, 0.83) },
    }
  })
  expect(file).toEqual({ name: 'Tavro-edited-photo.jpg', type: 'image/jpeg', width: 675, height: 1200 })
  expect(colours.above).toBe(0)
  expect(colours.caption).toBeGreaterThan(0.05)
})

test('a clip is trimmed and keeps its sound', async ({ page }) => {
  await page.goto('/')
  await openEditor(page, 'clip')
  await expect(page.getByText(/^Crop, add a filter, or choose/)).toBeVisible()
  const save = page.getByRole('button', { name: 'Use edited file' })

  await page.getByText('Trim & sound').tap()
  await page.getByLabel('Start (seconds)').fill('1')
  await page.getByLabel('End (seconds)').fill('0.5')
  await save.tap()
  await expect(page.getByText('Choose an end time after the start, within the video’s length.')).toBeVisible()

  await page.getByLabel('End (seconds)').fill('2.5')
  await page.getByRole('button', { name: 'B&W' }).tap()
  // Saving takes a second and a half, through which a busy machine may sleep: the page itself looks.
  const isZoomResting = page.evaluate(
    () =>
      new Promise<boolean>((done) => {
        const editor = document.querySelector('#postMediaEditor')!
        const look = () => {
          if (!/Saving video… \d+%/.test(editor.querySelector('#pmeStatus')!.textContent)) return
          done(editor.querySelector('#pmeZoom')!.matches(':disabled'))
        }
        new MutationObserver(look).observe(editor, { subtree: true, childList: true, characterData: true })
      }),
  )
  await save.tap()
  expect(await isZoomResting).toBe(true)

  const clip = await page.evaluate(async () => {
    const file = (await window.edited)!
    const player = Object.assign(document.createElement('video'), {
      muted: true,
      src: URL.createObjectURL(file),
    })
    await player.play()
    const pen = new OffscreenCanvas(1, 1).getContext('2d')!
    pen.drawImage(player, 0, 0, 1, 1)
    const [red, green] = pen.getImageData(0, 0, 1, 1).data
    player.currentTime = 1e7
    await new Promise((done) => player.addEventListener('ended', done))

    const sound = await new OfflineAudioContext(1, 1, 44100).decodeAudioData(await file.arrayBuffer())
    const wave = sound.getChannelData(0)
    const crossings = wave.filter((value, i) => i > 0 && value >= 0 && wave[i - 1]! < 0).length
    return { length: player.duration, tint: Math.abs(red! - green!), tone: crossings / sound.duration }
  })
  expect(clip.length).toBeGreaterThan(1.2)
  expect(clip.length).toBeLessThan(2.2)
  expect(clip.tint).toBeLessThan(12)
  expect(clip.tone).toBeGreaterThan(380)
  expect(clip.tone).toBeLessThan(500)
})

test('a stopped save leads back to the edits, and only who says so loses them', async ({ page }) => {
  await page.goto('/')
  await openEditor(page, 'clip')
  await page.getByRole('button', { name: 'Warm' }).tap()
  // So slowly that there is time to stop it.
  await page.locator('#pmePlayer').evaluate((player: HTMLVideoElement) => {
    player.playbackRate = 0.1
  })
  await page.getByRole('button', { name: 'Use edited file' }).tap()
  await expect(page.getByText(/^Saving video… [1-9]/)).toBeVisible()
  await page.getByRole('button', { name: 'Cancel saving' }).tap()
  await expect(page.getByText('Saving stopped. Your edits are still here.')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Warm' })).toHaveAttribute('aria-pressed', 'true')
  page.once('dialog', (dialog) => dialog.dismiss())
  await page.getByRole('button', { name: 'Close editor' }).tap()
  await expect(page.getByRole('button', { name: 'Use edited file' })).toBeEnabled()
  page.once('dialog', (dialog) => dialog.accept())
  await page.getByRole('button', { name: 'Keep original' }).tap()
  expect(await page.evaluate(() => window.edited)).toBeUndefined()

  await openEditor(page, 'words')
  await expect(page.locator('#pmeStatus')).toHaveText(/decoded|You can keep the original/)
  await expect(page.getByRole('button', { name: 'Use edited file' })).toBeDisabled()
  await page.keyboard.press('Escape')
  expect(await page.evaluate(() => window.edited)).toBeUndefined()
  await expect(page.locator('#postMediaEditor')).toBeHidden()
})

declare global {
  interface Window {
    edited: Promise<File | undefined>
  }
}

/** Makes the file in the browser, as a camera would, and hands it to the editor as the composer does. */
async function openEditor(page: Page, kind: 'photo' | 'clip' | 'words') {
  await page.waitForFunction(() => window.TavroMediaEditor?.edit)
  await page.evaluate(async (kind) => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 360 })
    const pen = canvas.getContext('2d')!
    const paint = () => {
      pen.fillStyle = '#c8321e'
      pen.fillRect(0, 0, canvas.width, canvas.height)
    }
    const make = {
      words: async () => new File(['only words'], 'words.jpg', { type: 'image/jpeg' }),
      async photo() {
        Object.assign(canvas, { width: 1600, height: 1200 })
        paint()
        const photo = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/jpeg'))
        return new File([photo!], 'market.jpg', { type: 'image/jpeg' })
      },
      async clip() {
        const sound = new AudioContext()
        const tone = new OscillatorNode(sound, { frequency: 440 })
        const heard = tone.connect(sound.createMediaStreamDestination()) as MediaStreamAudioDestinationNode
        tone.start()
        const recorder = new MediaRecorder(
          new MediaStream([...canvas.captureStream(30).getTracks(), ...heard.stream.getTracks()]),
          { mimeType: 'video/webm' },
        )
        const parts: Blob[] = []
        recorder.addEventListener('dataavailable', ({ data }) => parts.push(data))
        const painting = setInterval(paint, 33)
        recorder.start()
        await new Promise((done) => setTimeout(done, 3000))
        const stopped = new Promise((done) => recorder.addEventListener('stop', done))
        recorder.stop()
        await stopped
        clearInterval(painting)
        await sound.close()
        return new File(parts, 'market.webm', { type: 'video/webm' })
      },
    }
    window.edited = window.TavroMediaEditor!.edit!(await make[kind]())
  }, kind)
}
