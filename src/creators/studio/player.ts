import { nowPlays } from '../../ui/playing'
import { isInRoom } from '../../ui/room/here'
import { resumed, soundIsFor } from '../sound'
import { nextStep, STEPS, stepLength } from './rules'
import { startVoice, type Take } from './take'
import { type Beat, playStep } from './voices'

// Plays the beat. Sounds are set on the clock of the browser's own sound a moment ahead, so that a late timer moves none of them.

const AHEAD = 0.12
const LEAD_IN = 0.08

interface Hooks {
  /** Asked at every step: a change is heard at once. */
  beat(): Beat
  /** The step that sounds now; -1 when the beat has stopped. */
  shows(step: number): void
  /** Something else is heard now: a call, or another melody. */
  gaveWay(): void
  /** The phone has paused the sound under a playing beat. */
  paused(): void
}

export class Player {
  isPlaying = false
  /** Somebody sings: the phone must keep its microphone open. */
  isRecording = false
  private sound?: AudioContext
  private out?: GainNode
  private timer?: ReturnType<typeof setInterval>
  private voice?: AudioBufferSourceNode
  private step = 0
  private at = 0
  private silenced = () => {}

  constructor(private readonly hooks: Hooks) {}

  /** Lets the browser play; call it straight from a tap. */
  async ready(): Promise<AudioContext> {
    if (isInRoom()) throw new Error('Leave your live show or call before using Music Studio sound.')
    if (!('AudioContext' in window)) {
      throw new Error('This browser cannot create music. Try the latest Chrome or Safari.')
    }
    soundIsFor(this.isRecording ? 'play-and-record' : 'playback')
    const sound = this.sound ?? this.build()
    await resumed(sound, 5, 'Tap Test sound to enable audio, then try Play beat again.')
    if (sound.state !== 'running') {
      throw new Error('Sound is paused. Tap Test sound and check your phone media volume.')
    }
    return sound
  }

  async test(): Promise<void> {
    this.stop()
    const sound = await this.ready()
    const now = sound.currentTime
    const tone = new OscillatorNode(sound, { frequency: 660 })
    const gain = new GainNode(sound, { gain: 0 })
    gain.gain.setValueAtTime(0, now)
    gain.gain.linearRampToValueAtTime(0.16, now + 0.02)
    gain.gain.linearRampToValueAtTime(0, now + 0.3)
    tone.connect(gain).connect(this.out!)
    tone.start(now)
    tone.stop(now + 0.32)
  }

  /** From the first step, with the voice if one is given. Gives the moment of the first beat on the sound's own clock. */
  async play(voice?: { take: Take; volume: number }): Promise<number> {
    this.stop()
    const sound = await this.ready()
    this.silenced = nowPlays(() => this.hooks.gaveWay())
    this.isPlaying = true
    this.step = 0
    this.at = sound.currentTime + LEAD_IN
    const first = this.at
    if (voice) {
      const source = new AudioBufferSourceNode(sound, { buffer: voice.take.sound })
      source.connect(new GainNode(sound, { gain: voice.volume })).connect(this.out!)
      source.onended = () => source === this.voice && !this.isRecording && this.stop()
      startVoice(source, voice.take, first)
      this.voice = source
    }
    this.timer = setInterval(() => this.schedule(sound), 25)
    this.schedule(sound)
    return first
  }

  stop(): void {
    if (!this.isPlaying) return
    this.isPlaying = false
    clearInterval(this.timer)
    const { voice } = this
    this.voice = undefined
    voice?.stop()
    this.silenced()
    this.hooks.shows(-1)
  }

  /** The studio is closed: the phone's sound is free for others. */
  rest(): void {
    this.stop()
    void this.sound?.suspend()
    soundIsFor('auto')
  }

  private build(): AudioContext {
    const sound = new AudioContext()
    this.out = new GainNode(sound)
    this.out.connect(new DynamicsCompressorNode(sound)).connect(sound.destination)
    sound.onstatechange = () => sound.state !== 'running' && this.isPlaying && this.hooks.paused()
    this.sound = sound
    return sound
  }

  private schedule(sound: AudioContext): void {
    const beat = this.hooks.beat()
    const length = stepLength(beat.tempo)
    Object.assign(this, nextStep(this.step, this.at, sound.currentTime, length))
    while (this.at < sound.currentTime + AHEAD) {
      const { step, at } = this
      playStep(this.out!, beat, step, at)
      setTimeout(() => this.isPlaying && this.hooks.shows(step), (at - sound.currentTime) * 1000)
      this.step = (step + 1) % STEPS
      this.at += length
    }
  }
}
