import type { Page } from '@playwright/test'

/** Waits until the sound that `find` names on the page is there, and louder than silence. */
export async function untilHeard<Named>(
  page: Page,
  find: (named: Named) => MediaStreamTrack | undefined,
  named: Named,
): Promise<void> {
  const sound = await page.waitForFunction(find as never, named)
  await sound.evaluate(async (media: MediaStreamTrack) => {
    const context = new AudioContext()
    const listening = context.createAnalyser()
    context.createMediaStreamSource(new MediaStream([media])).connect(listening)
    const samples = new Uint8Array(listening.fftSize)
    do {
      await new Promise((done) => setTimeout(done, 50))
      listening.getByteTimeDomainData(samples)
    } while (samples.every((sample) => Math.abs(sample - 128) < 3))
    await context.close()
  })
}
