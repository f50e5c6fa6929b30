import type { Page } from '@playwright/test'

declare global {
  interface Window {
    lines: RTCPeerConnection[]
  }
}

/** Keeps the lines to other pages at hand, where a feature shows nobody its room. Runs in the page before its code. */
export function keepLines(): void {
  window.lines = []
  window.RTCPeerConnection = class extends RTCPeerConnection {
    constructor(options?: RTCConfiguration) {
      super(options)
      window.lines.push(this)
    }
  }
}

/** Waits until the sound that `find` names on the page is there, and louder than silence. */
export async function untilHeard<Named>(
  page: Page,
  find: (named: Named) => MediaStreamTrack | undefined,
  named: Named,
): Promise<void> {
  // A line that comes back brings another track: one that stays silent is looked for anew.
  while (true) {
    const sound = await page.waitForFunction(find as never, named)
    if (await sound.evaluate(isHeard)) return
  }
}

/** Listens for two seconds at most. */
async function isHeard(media: MediaStreamTrack): Promise<boolean> {
  const context = new AudioContext()
  const listening = context.createAnalyser()
  context.createMediaStreamSource(new MediaStream([media])).connect(listening)
  const samples = new Uint8Array(listening.fftSize)
  const end = performance.now() + 2000
  let isLoud = false
  while (!isLoud && performance.now() < end) {
    await new Promise((done) => setTimeout(done, 50))
    listening.getByteTimeDomainData(samples)
    isLoud = samples.some((sample) => Math.abs(sample - 128) >= 3)
  }
  await context.close()
  return isLoud
}
