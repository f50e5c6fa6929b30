import type { Page } from '@playwright/test'

declare global {
  interface Window {
    lines: RTCPeerConnection[]
    loudspeaker: MediaStream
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

/** Keeps at hand what the page plays through its newest mixer. Runs in the page before its code. */
export function keepLoudspeaker(): void {
  const connect = AudioNode.prototype.connect as (...to: unknown[]) => AudioNode
  const ears = new Map<BaseAudioContext, MediaStreamAudioDestinationNode>()
  AudioNode.prototype.connect = function (this: AudioNode, ...to: unknown[]) {
    const { context } = this
    if (to[0] === context.destination && context instanceof AudioContext) {
      const ear = ears.get(context) ?? context.createMediaStreamDestination()
      ears.set(context, ear)
      connect.call(this, ear)
      window.loudspeaker = ear.stream
    }
    return connect.apply(this, to)
  } as never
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
