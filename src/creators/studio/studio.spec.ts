import type { Page } from '@playwright/test'
import { refuseFiles } from '../../../tests/support/private-window.ts'
import { shot } from '../../../tests/support/shot.ts'
import { keepLoudspeaker } from '../../../tests/support/sound.ts'
import { expect, test } from '../../../tests/support/town.ts'

/** The microphone hears the loudspeaker, at the moment at which it sounds, and nothing else. */
async function hearLoudspeaker(page: Page) {
  await page.addInitScript(keepLoudspeaker)
  await page.addInitScript(() => {
    navigator.mediaDevices.getUserMedia = async () => window.loudspeaker.clone()
    Object.defineProperty(AudioContext.prototype, 'outputLatency', { value: 0 })
  })
}

const openStudio = async (page: Page) => {
  await page.goto('/')
  await page.evaluate(() => window.TavroDJs!.open())
  await page.getByRole('button', { name: 'Music Studio' }).click()
  return page.getByRole('dialog', { name: 'Tavro Music Studio' })
}

/** The form of the finished song, and how loud its first two seconds are, in steps of two milliseconds. */
const readSong = (page: Page) =>
  page.evaluate(async () => {
    const link = document.querySelector<HTMLAnchorElement>('#studioDownload a')!
    const file = await (await fetch(link.href)).arrayBuffer()
    const head = new DataView(file)
    const sound = await new OfflineAudioContext(2, 1, 44_100).decodeAudioData(file.slice(0))
    const samples = sound.getChannelData(0)
    const loudness = Array.from({ length: 1000 }, (_, at) =>
      samples.subarray(at * 88, at * 88 + 88).reduce((sum, sample) => sum + Math.abs(sample), 0),
    )
    return {
      name: link.download,
      channels: head.getUint16(22, true),
      rate: head.getUint32(24, true),
      seconds: Number(sound.duration.toFixed(1)),
      loudness,
    }
  })

/**
 * How much later the first sounds than the second, in seconds, up to half a step of the beat. A busy machine begins to record
 * after the first drum: then the others tell.
 */
function delay(sung: number[], played: number[]): number {
  const likeness = (steps: number) =>
    played.reduce((sum, loud, at) => sum + loud * (sung[at + steps] ?? 0), 0)
  const delays = Array.from({ length: 75 }, (_, at) => at - 37)
  const [best] = delays.sort((one, other) => likeness(other) - likeness(one))
  return best! * 0.002
}

test('a song: a beat, a voice in time with it, saved as a file and as a draft', async ({
  town,
  memberPage,
}) => {
  const page = await memberPage(await town.member({ moderator: true }))
  await hearLoudspeaker(page)
  const studio = await openStudio(page)
  const press = (name: string) => studio.getByRole('button', { name }).click()
  await studio.getByLabel('Song name').fill('Ọ̀rẹ́ mi!')
  await press('Kick step 3')
  await shot(page, 'studio')
  await press('● Record vocals')
  await expect(studio.getByText(/Recording 0:(0[5-9]|1)/)).toBeVisible()
  await press('■ Finish take')
  await expect(studio.getByText('Your take is ready.')).toBeVisible()

  const heard: number[][] = []
  for (const silent of ['Beat volume', 'Voice volume']) {
    await studio.getByLabel(silent).fill('0')
    await press('↓ Download song')
    await expect(studio.getByRole('button', { name: '↓ Download song' })).toBeEnabled()
    await expect(studio.getByText('Your song is ready.')).toBeVisible()
    const { loudness, ...form } = await readSong(page)
    expect(form).toEqual({ name: 'Ọ̀rẹ́ mi.wav'.normalize(), channels: 2, rate: 44_100, seconds: 19.7 })
    heard.push(loudness)
    await studio.getByLabel(silent).fill('1')
  }
  const [sung, played] = heard
  expect(Math.max(...sung!)).toBeGreaterThan(1)
  // On its way through the recorder the sound loses 16 ms.
  expect(Math.abs(delay(sung!, played!))).toBeLessThan(0.03)

  // What was sung is still there after a reload.
  await press('▣ Save draft')
  await expect(studio.getByText('Draft saved on this browser')).toBeVisible()
  await openStudio(page)
  await expect(studio.getByLabel('Your vocal recording')).toBeVisible()
  await expect(studio.getByLabel('Song name')).toHaveValue('Ọ̀rẹ́ mi!')
  // The kept song is not the one that is open now.
  await studio.getByLabel('Song name').fill('Another one')
  const asked = page.waitForEvent('dialog').then((question) => question.dismiss())
  await press('▣ Save draft')
  await asked
  page.on('dialog', (question) => question.accept())
  await press('Clear take')
  await press('Kick step 3')
  await press('↻ Open saved draft')
  await expect(studio.getByText('Saved draft opened.')).toBeVisible()
  await expect(studio.getByLabel('Song name')).toHaveValue('Ọ̀rẹ́ mi!')
  await expect(studio.getByRole('button', { name: 'Kick step 3' })).toHaveAttribute('aria-pressed', 'true')
  await press('▶ Hear my song')
  await expect(studio.getByText('Playing your beat and vocals.')).toBeVisible()
})

test('a draft keeps the voice also where the browser keeps no files, as in private windows', async ({
  town,
  memberPage,
}) => {
  const page = await memberPage(await town.member({ moderator: true }))
  await hearLoudspeaker(page)
  await page.addInitScript(refuseFiles)
  page.on('dialog', (question) => question.accept())
  const studio = await openStudio(page)
  const press = (name: string) => studio.getByRole('button', { name }).click()
  await press('● Record vocals')
  await expect(studio.getByText(/Recording 0:0[1-9]/)).toBeVisible()
  await press('■ Finish take')
  await expect(studio.getByText('Your take is ready.')).toBeVisible()
  await press('▣ Save draft')
  await expect(studio.getByText('Draft saved on this browser')).toBeVisible()
  await press('Clear take')
  await expect(studio.getByLabel('Your vocal recording')).toBeHidden()
  await press('↻ Open saved draft')
  await expect(studio.getByLabel('Your vocal recording')).toBeVisible()
})
