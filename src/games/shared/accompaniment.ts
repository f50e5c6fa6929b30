import { isTalking, nowPlays } from '../../ui/playing'
import { type Note, playNote, runningSound, startSound } from '../../ui/sound'

interface Piece {
  /** Milliseconds between two beats. */
  every: number
  volume: number
  beat(step: number): void
}

/**
 * The music of a game: it sounds while the game is played with sound on, and rests behind a hidden tab, a call or whatever
 * else begins to play. It goes on with the next beat where it stopped.
 */
export function accompaniment({ every, volume, beat }: Piece) {
  let wanted = false
  let enabled = true
  let unlocked = false
  let master: GainNode | undefined
  let timer: ReturnType<typeof setInterval> | undefined
  let step = 0
  let ended = () => {}
  const sounding = new Set<AudioScheduledSourceNode>()

  const music = {
    /** Says whether the game is played and sound is on; `gesture` when this comes straight from a press. */
    set(on: boolean, sound: boolean, gesture = false) {
      wanted = on
      enabled = sound
      if (master) master.gain.value = sound ? volume : 0
      if (gesture && on && sound) void unlock()
      keepInStep()
    },

    stop() {
      ended()
      clearInterval(timer)
      timer = undefined
      for (const voice of sounding) voice.stop()
      sounding.clear()
    },

    /** Whether an effect may sound now; `paused` for one that may even while the game rests. */
    mayPlay: (paused = false) =>
      (wanted || paused) &&
      enabled &&
      unlocked &&
      !document.hidden &&
      !isTalking() &&
      runningSound() !== null,

    play: (note: Note) => music.hold(playNote(note, master)),

    /** Keeps a voice at hand, so that it can be silenced. */
    hold(voice: AudioScheduledSourceNode | null) {
      if (!voice) return
      sounding.add(voice)
      voice.onended = () => sounding.delete(voice)
    },

    /** Where the voices go. */
    out: () => master,
  }

  async function unlock() {
    const sound = await startSound()
    if (!sound) return
    if (!master) {
      master = new GainNode(sound, { gain: enabled ? volume : 0 })
      master.connect(sound.destination)
    }
    unlocked = true
    keepInStep()
  }

  function keepInStep() {
    if (!music.mayPlay()) music.stop()
    else if (!timer) {
      timer = setInterval(playBeat, every)
      ended = nowPlays(music.stop)
      playBeat()
    }
  }

  function playBeat() {
    if (music.mayPlay()) beat(step++)
  }

  document.addEventListener('visibilitychange', () => {
    if (!document.hidden && wanted && enabled && unlocked) void unlock()
    keepInStep()
  })
  addEventListener('pagehide', music.stop)
  return music
}
