import { build } from 'esbuild'
import { expect, test } from '../../../tests/support/town.ts'
import type * as DeskModule from './desk.ts'

declare const desk: typeof DeskModule

const script = build({
  stdin: { contents: "export * from './desk'", resolveDir: import.meta.dirname },
  bundle: true,
  write: false,
  format: 'iife',
  globalName: 'desk',
}).then(({ outputFiles }) => outputFiles[0]!.text)

test('a crossfade keeps its loudness, and nothing leaves the desk above full scale', async ({ page }) => {
  await page.goto('/robots.txt')
  await page.evaluate(await script)
  /** Two songs through the desk: how loud they come out on average, and at most. */
  const play = (crossfade: number, level: number, song: number) =>
    page.evaluate(
      async ([crossfade, level, song]) => {
        const sound = new OfflineAudioContext(1, 96_000, 48_000)
        const mixer = desk.mixer(sound)
        mixer.set(crossfade!, [level!, level!])
        mixer.limiter.connect(sound.destination)
        for (const deck of mixer.decks) {
          const buffer = sound.createBuffer(1, 96_000, 48_000)
          buffer.copyToChannel(
            Float32Array.from({ length: 96_000 }, () => (Math.random() * 2 - 1) * song!),
            0,
          )
          const source = new AudioBufferSourceNode(sound, { buffer })
          source.connect(deck)
          source.start()
        }
        const samples = (await sound.startRendering()).getChannelData(0)
        const power = samples.reduce((sum, sample) => sum + sample ** 2, 0) / samples.length
        const most = samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
        return { loudness: Math.sqrt(power), most }
      },
      [crossfade, level, song],
    )
  const [left, middle] = [await play(0, 1, 0.1), await play(0.5, 1, 0.1)]
  expect(middle.loudness / left.loudness).toBeGreaterThan(0.95)
  expect(middle.loudness / left.loudness).toBeLessThan(1.05)
  expect((await play(0.5, 1.5, 1)).most).toBeLessThan(1)
})
