import { html, nothing } from 'lit-html'
import { uid } from '../../core/state'
import { MINUTE } from '../../lib/time'
import { byId } from '../../ui/draw'
import { type OwnTrack, openMicrophone } from '../../ui/room/room'
import { now, redraw } from './visit'

// Before a class the host may try the microphone; nobody hears it.

const PATIENCE = 12_000
/** Louder than a quiet room, and heard for so many frames: somebody spoke. */
const HEARD = 0.008
const ENOUGH = 15

interface Test {
  microphone?: OwnTrack
  sound?: AudioContext
  frame?: number
  timer?: ReturnType<typeof setTimeout>
}
let running: Test | null = null
let message = ''
/** Who was heard last, and before which session. */
let heard: { member: string | null; session: string; at: number } | undefined

/** The member was heard before this session a moment ago. */
export const microphoneChecked = (session: string) =>
  heard?.member === uid() && heard.session === session && Date.now() - heard.at < 5 * MINUTE

export async function testMicrophone(): Promise<void> {
  if (running || now.visit.starting) return
  heard = undefined
  const test: Test = {}
  running = test
  message = 'Allow your microphone, then speak normally.'
  redraw()
  try {
    const microphone = await openMicrophone()
    if (test !== running) return microphone.stop()
    test.microphone = microphone
    test.sound = new AudioContext()
    const analyser = new AnalyserNode(test.sound, { fftSize: 512 })
    test.sound.createMediaStreamSource(new MediaStream([microphone.media])).connect(analyser)
    listen(test, analyser)
    test.timer = setTimeout(
      () => stopTest('No clear sound detected. Check the selected microphone and try again.'),
      PATIENCE,
    )
  } catch (error) {
    if (test !== running) return
    stopTest(
      (error as Error).name === 'NotAllowedError'
        ? 'Microphone permission was declined. Allow it in your browser settings and try again.'
        : 'The microphone could not start. Check your device and try again.',
    )
  }
}

function listen(test: Test, analyser: AnalyserNode): void {
  const samples = new Float32Array(analyser.fftSize)
  let loud = 0
  const look = () => {
    analyser.getFloatTimeDomainData(samples)
    const level = Math.sqrt(samples.reduce((sum, one) => sum + one * one, 0) / samples.length)
    const meter = byId<HTMLMeterElement>('hallMeter')
    if (meter) meter.value = Math.min(1, 5 * level)
    if (level > HEARD) loud++
    if (loud < ENOUGH) test.frame = requestAnimationFrame(look)
    else {
      heard = { member: uid(), session: now.visit.session, at: Date.now() }
      stopTest('Microphone detected your voice. You are ready to go live.')
    }
  }
  look()
}

export function stopTest(said = ''): void {
  message = said
  if (!running) return
  const { microphone, sound, frame, timer } = running
  running = null
  clearTimeout(timer)
  if (frame) cancelAnimationFrame(frame)
  microphone?.stop()
  void sound?.close()
  const meter = byId<HTMLMeterElement>('hallMeter')
  if (meter) meter.value = 0
  redraw()
}
document.addEventListener('visibilitychange', () => {
  if (running && document.hidden) stopTest('Test paused. Try again when ready.')
})

export const microphoneTest = () => html`
  <details ?open=${running !== null || message !== ''}>
    <summary>Check microphone (optional)</summary>
    <div class="stack">
      <div class="row-of">
        <button class="btn small" type="button" data-hall="test" ?disabled=${running !== null || now.visit.starting}>
          ${running ? 'Testing…' : 'Test microphone'}
        </button>
        ${
          running
            ? html`<button class="btn small" type="button" data-hall="stop-test">Stop test</button>`
            : nothing
        }
      </div>
      <meter id="hallMeter" min="0" max="1" aria-label="Microphone sound level"></meter>
      <p class="status" role="status">
        ${message || 'Speak to check the sound bar. This private check is not broadcast.'}
      </p>
    </div>
  </details>
`
