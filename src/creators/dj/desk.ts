import { levelOf, openSingersMicrophone, resumed, soundIsFor } from '../sound'
import { isAudioFile, musicSource, nameIn, shares } from './rules'

// The DJ's sound desk: two decks and a microphone go into one mix, which everybody in the show hears behind a limiter. The
// DJ hears the music too, but never their own voice.

export interface Deck {
  /** Not part of the page: it plays on while the booth is closed. */
  audio: HTMLAudioElement
  name: string
  isReady: boolean
  /** What became of the link that was pasted last, and the music app that it leads to. */
  note: string
  app?: { name: string; url: string }
}

type Pair<Thing> = [Thing, Thing]

/** The way from decks and microphone to the listeners. */
export function mixer(sound: BaseAudioContext) {
  // The limiter lifts what is quiet: so much less goes in, and two loud songs with a voice stay below full scale.
  const mix = new GainNode(sound, { gain: 0.7 })
  const limiter = new DynamicsCompressorNode(sound)
  mix.connect(limiter)
  const decks: Pair<GainNode> = [new GainNode(sound), new GainNode(sound)]
  for (const deck of decks) deck.connect(mix)
  return {
    mix,
    limiter,
    decks,
    set(crossfade: number, levels: Pair<number>) {
      for (const [n, share] of shares(crossfade, levels).entries()) glide(decks[n]!, share)
    },
  }
}

/** A volume that jumps is heard as a click. */
const glide = ({ gain, context }: GainNode, to: number) => gain.setTargetAtTime(to, context.currentTime, 0.01)

export class Desk {
  readonly decks: Pair<Deck>
  levels: Pair<number> = [1, 1]
  crossfade = 0.5
  microphoneLevel = 1
  hearsMusic = true
  /** What the visualiser shows. */
  readonly spectrum: AnalyserNode

  private readonly sound: AudioContext
  private readonly mixer: ReturnType<typeof mixer>
  private readonly monitor: GainNode
  private readonly sent: AnalyserNode
  private readonly out: MediaStreamAudioDestinationNode
  private voice?: { stream: MediaStream; gain: GainNode }

  /** Made straight from a tap, without which the browser plays nothing. `say` tells the DJ what happened. */
  constructor(
    private readonly say: (line: string) => void,
    private readonly changed: () => void,
  ) {
    if (!('AudioContext' in window)) throw new Error('Audio mixing is unavailable in this browser.')
    soundIsFor('playback')
    this.sound = new AudioContext({ sampleRate: 48_000 })
    this.mixer = mixer(this.sound)
    this.monitor = new GainNode(this.sound)
    this.monitor.connect(this.sound.destination)
    this.sent = new AnalyserNode(this.sound, { fftSize: 256 })
    this.spectrum = new AnalyserNode(this.sound, { fftSize: 128 })
    this.out = new MediaStreamAudioDestinationNode(this.sound)
    this.mixer.limiter.connect(this.out)
    this.mixer.limiter.connect(this.sent)
    this.mixer.mix.connect(this.spectrum)
    this.decks = [this.makeDeck(0), this.makeDeck(1)]
    this.mix()
    this.sound.onstatechange = changed
    void this.sound.resume()
  }

  /** What everybody hears, and what is recorded. */
  get broadcast(): MediaStreamTrack {
    return this.out.stream.getAudioTracks()[0]!
  }

  /** The browser or the phone holds the sound back: listeners hear nothing until the DJ taps. */
  get isHeld(): boolean {
    return this.sound.state !== 'running'
  }

  get level(): number {
    return levelOf(this.sent)
  }

  get isMicrophoneOn(): boolean {
    return Boolean(this.voice?.stream.getAudioTracks().some(isOn))
  }

  /** Call it straight from a tap. */
  async resume(): Promise<void> {
    this.takeSession()
    await resumed(this.sound, 4, 'Tap Enable sound to activate your sound desk.')
    if (this.isHeld) throw new Error('Sound is paused. Tap Enable sound.')
  }

  mix(): void {
    this.mixer.set(this.crossfade, this.levels)
    glide(this.monitor, this.hearsMusic ? 1 : 0)
    if (this.voice) glide(this.voice.gain, this.microphoneLevel)
  }

  async toggleMicrophone(): Promise<void> {
    const tracks = this.voice?.stream.getAudioTracks() ?? []
    if (tracks.some(({ readyState }) => readyState === 'live')) {
      const on = !tracks.some(isOn)
      for (const track of tracks) track.enabled = on
      return this.takeSession()
    }
    soundIsFor('play-and-record')
    this.resume().catch(() => {})
    const stream = await openSingersMicrophone({ channelCount: 2, sampleRate: 48_000 })
    // The show may have ended while the browser asked.
    if (this.sound.state === 'closed') return stop(stream)
    this.voice?.gain.disconnect()
    const gain = new GainNode(this.sound, { gain: this.microphoneLevel })
    this.sound.createMediaStreamSource(stream).connect(gain).connect(this.mixer.mix)
    this.voice = { stream, gain }
    for (const track of stream.getAudioTracks()) track.onended = this.changed
  }

  async test(): Promise<void> {
    await this.resume()
    const now = this.sound.currentTime
    const tone = new OscillatorNode(this.sound, { frequency: 660 })
    const gain = new GainNode(this.sound, { gain: 0.12 })
    gain.gain.setValueAtTime(0.12, now)
    gain.gain.exponentialRampToValueAtTime(0.001, now + 0.6)
    tone.connect(gain)
    gain.connect(this.mixer.mix)
    gain.connect(this.monitor)
    tone.start(now)
    tone.stop(now + 0.65)
    this.say('A short test tone is being broadcast. Ask a listener if they can hear it.')
  }

  // ---- Decks

  choose(n: number, file: File): void {
    if (!file.type.startsWith('audio/') && !isAudioFile(file.name)) {
      return this.say('Choose an audio file for the deck.')
    }
    this.load(n, URL.createObjectURL(file), file.name)
  }

  useLink(n: number, link: string): void {
    const deck = this.decks[n]!
    deck.app = undefined
    try {
      const { url, app } = musicSource(link)
      if (!app) return this.load(n, url, nameIn(url))
      deck.app = { name: app, url }
      deck.note = `${app} link ready. Listening stays in that app; its audio is not sent to your Tavro show.`
    } catch (error) {
      deck.note = (error as Error).message
    }
    this.changed()
  }

  async play(n: number): Promise<void> {
    const { audio } = this.decks[n]!
    const resuming = this.resume()
    if (audio.paused) await Promise.all([resuming, audio.play()])
    else {
      audio.pause()
      await resuming
    }
  }

  cue(n: number): void {
    const { audio } = this.decks[n]!
    audio.pause()
    audio.currentTime = 0
  }

  /** To a place between 0 and 1. */
  seek(n: number, place: number): void {
    const { audio } = this.decks[n]!
    if (Number.isFinite(audio.duration)) audio.currentTime = audio.duration * place
  }

  close(): void {
    for (const { audio } of this.decks) empty(audio)
    if (this.voice) stop(this.voice.stream)
    this.broadcast.stop()
    this.sound.onstatechange = null
    void this.sound.close()
    soundIsFor('auto')
  }

  private takeSession(): void {
    soundIsFor(this.isMicrophoneOn ? 'play-and-record' : 'playback')
  }

  private makeDeck(n: number): Deck {
    const audio = new Audio()
    audio.preload = 'metadata'
    const source = this.sound.createMediaElementSource(audio)
    source.connect(this.mixer.decks[n]!)
    this.mixer.decks[n]!.connect(this.monitor)
    for (const event of ['play', 'pause', 'ended', 'timeupdate']) audio.addEventListener(event, this.changed)
    audio.onloadedmetadata = () => this.loaded(n)
    audio.onerror = () => this.failed(n)
    return { audio, name: 'Choose a song to begin', isReady: false, note: '' }
  }

  private load(n: number, url: string, name: string): void {
    const deck = this.decks[n]!
    empty(deck.audio)
    Object.assign(deck, { name, isReady: false, note: '' })
    // Without the other site's leave the browser would mix silence.
    deck.audio.crossOrigin = url.startsWith('blob:') ? null : 'anonymous'
    deck.audio.src = url
    deck.audio.load()
    this.say('Loading music…')
  }

  private loaded(n: number): void {
    const deck = this.decks[n]!
    deck.isReady = true
    deck.note = isLocal(deck.audio) ? '' : 'Audio file loaded. Tap Play to broadcast it.'
    this.say(`Music loaded. Press Play on deck ${n + 1}.`)
  }

  private failed(n: number): void {
    const deck = this.decks[n]!
    if (!deck.audio.hasAttribute('src')) return
    deck.isReady = false
    deck.note = isLocal(deck.audio)
      ? 'This audio file cannot play in your browser. Try an MP3 or WAV file.'
      : 'This host does not allow direct playback, or this file is unavailable. Choose a permitted file from your device instead.'
    this.say('Music could not load. Try a supported file from your device.')
  }
}

const isOn = ({ enabled, readyState }: MediaStreamTrack) => enabled && readyState === 'live'
const isLocal = ({ src }: HTMLAudioElement) => src.startsWith('blob:')

function stop(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop()
}

function empty(audio: HTMLAudioElement): void {
  audio.pause()
  if (isLocal(audio)) URL.revokeObjectURL(audio.src)
  audio.removeAttribute('src')
  audio.load()
}
