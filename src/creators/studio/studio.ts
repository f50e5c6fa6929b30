import type { Feature } from '../../core/features/feature'
import { draftOf, keepDraft } from '../../core/forms/drafts'
import { keptFiles } from '../../core/forms/kept-files'
import { type Dialog, openDialog } from '../../ui/dialog'
import { during } from '../../ui/during'
import { isInRoom } from '../../ui/room/here'
import { statusLine } from '../status-line'
import { hasDraft, keepSong, readDraft } from './drafts'
import { FIRST, now, type Settings } from './now'
import { Player } from './player'
import { fileName, tempoOf } from './rules'
import { mixSong } from './song'
import { canRecord, recordTake, type Take, takeOf } from './take'
import { backButton, showLevel, studioView } from './view'
import type { Beat } from './voices'
import '../sound-room.css'
import './studio.css'

// The Music Studio: a member builds a beat, sings over it and keeps the song. All of it stays on the device.

let studio: Dialog | null = null
/** What was sung outlives a reload, until it is cleared or the member signs out. */
let shelf: ReturnType<typeof keptFiles<Blob>> | null = null
/** The kept draft is the song that is open: saving it again replaces nothing else. */
let isDraftOpen = false
let isBusy = false

const SETTINGS = 'studio'
const LEAD = 'studio take lead'

function open(): void {
  now.settings = draftOf<Settings>(SETTINGS) ?? now.settings
  shelf ??= keptFiles<Blob>('studio take', () => {
    found = findTake()
  })
  studio ??= openDialog(
    {
      title: '♫ Music Studio',
      label: 'Tavro Music Studio',
      className: 'sound-room',
      back: backButton,
      mayClose: (beside) => !beside && mayClose(),
      onClose() {
        studio = null
        player.rest()
      },
    },
    '',
  )
  draw()
}

/** A take that is being sung is finished first. */
function mayClose(): boolean {
  if (!now.recording) return true
  now.recording.finish()
  say('Your take is finishing. Save it before closing.')
  return false
}

const draw = () => studio?.draw(studioView(change, status.view))

const status = statusLine('studioStatus', draw)
const { say } = status

function change(more: Partial<Settings>): void {
  now.settings = { ...now.settings, ...more }
  keepDraft(SETTINGS, now.settings)
  draw()
}

const beat = (): Beat => ({
  pattern: now.settings.pattern,
  tempo: tempoOf(now.settings.tempo),
  bass: now.settings.bass,
  volume: now.settings.beat,
})

const player = new Player({
  beat,
  shows(step) {
    now.step = step
    draw()
  },
  gaveWay: () => (now.recording ? now.recording.finish() : player.stop()),
  paused: () => say('Sound was paused by your phone. Tap Test sound, then Play beat to continue.'),
})

// ---- The take

/** A long take is decoded for a while after a reload. Whoever keeps the song waits for its voice. */
let found = Promise.resolve()

/** What the shelf holds is the take, also after a reload. */
async function findTake(): Promise<void> {
  const [kept] = shelf?.items ?? []
  now.takeUrl = kept?.url ?? ''
  if (kept && kept.file !== now.take?.file) {
    const take = await takeOf(kept.file, draftOf<number>(LEAD) ?? 0).catch(() => null)
    // Another one may have been sung meanwhile.
    if (shelf?.items[0] !== kept) return
    now.take = take
  }
  draw()
}

function putTake(take: Take | null): void {
  now.take = take
  keepDraft(LEAD, take?.lead ?? null)
  shelf?.clear()
  if (take) shelf?.put(take.file)
}

async function record(): Promise<void> {
  if (now.recording) return
  if (isInRoom()) throw new Error('Leave your live show or call before recording in Music Studio.')
  if (!canRecord()) {
    throw new Error('Recording is unavailable here. Open Tavro in the latest Chrome or Safari.')
  }
  const question = 'Replace your current vocal take? Save or download it first if you want to keep it.'
  if (now.take && !confirm(question)) return
  const recording = await recordTake(player, (take) => {
    now.recording = null
    if (take) putTake(take)
    say(
      take
        ? 'Your take is ready. Preview the mix, save a draft or download your song.'
        : 'This take could not be decoded. Try recording again in a supported browser.',
    )
  })
  // Closed, or signed out, while the browser asked for the microphone.
  if (!studio) return recording.drop()
  now.recording = recording
  say('Recording vocals. Tap Finish take when you are done.')
  const watch = () => {
    if (now.recording !== recording) return
    showLevel(recording)
    requestAnimationFrame(watch)
  }
  watch()
}

const voice = () => now.take && { take: now.take, volume: now.settings.voice }

// ---- The song

async function saveSong(): Promise<void> {
  if (now.recording) throw new Error('Finish your vocal take before downloading.')
  player.stop()
  await player.ready()
  await found
  say('Mixing your song…')
  const { title, bars } = now.settings
  const song = await mixSong(beat(), Number(bars), voice() ?? undefined)
  if (now.song) URL.revokeObjectURL(now.song.url)
  now.song = { url: URL.createObjectURL(song), name: fileName(title) }
  say('Your song is ready. Tap Save your mixed song to download.')
  // The line that tells of it would cover it.
  document.querySelector('#studioDownload')?.scrollIntoView({ block: 'center' })
}

async function saveDraft(): Promise<void> {
  if (now.recording) throw new Error('Finish recording before saving a draft.')
  await found
  const question =
    'Replace the draft that is saved on this browser, with its voice? Open it first if you want to keep it.'
  if (!isDraftOpen && (await hasDraft()) && !confirm(question)) return
  const { title, pattern, bars, bass, beat: volume, voice } = now.settings
  const { file: vocalBlob = null, lead = 0 } = now.take ?? {}
  const song = { title, pattern, bars, bass, beat: volume, voice, vocalBlob, lead }
  await keepSong({ ...song, tempo: beat().tempo })
  isDraftOpen = true
  say('Draft saved on this browser for your account.')
}

async function openDraft(): Promise<void> {
  if (now.recording) throw new Error('Finish recording first.')
  if (now.take && !confirm('Open the saved draft and replace the current take?')) return
  const draft = await readDraft()
  if (!draft) throw new Error('No saved draft on this browser yet.')
  player.stop()
  const { vocalBlob, lead = 0, tempo, ...settings } = draft
  change({ ...settings, tempo: String(tempo) })
  if (vocalBlob) await player.ready()
  putTake(vocalBlob && (await takeOf(vocalBlob, lead)))
  isDraftOpen = true
  say('Saved draft opened.')
}

// ---- What the controls do

const CONTROLS: Record<string, () => unknown> = {
  async sound() {
    await player.test()
    say(
      'You should hear a short tone. Now tap Play beat. If silent, check media volume, Bluetooth and your phone silent setting.',
    )
  },
  async play() {
    await player.play()
    say('Beat playing. Change the pads to shape your rhythm.')
  },
  stop: () => player.stop(),
  record,
  finish: () => now.recording?.finish(),
  async preview() {
    const sung = voice()
    if (!sung) return
    await player.play(sung)
    say('Playing your beat and vocals.')
  },
  clear() {
    if (!confirm('Clear this vocal take? Download or save a draft first if you want to keep it.')) return
    player.stop()
    putTake(null)
    say('Take cleared.')
  },
  export: saveSong,
  draft: saveDraft,
  restore: openDraft,
}

async function work(control: HTMLElement, name: string): Promise<void> {
  if (isBusy) return
  isBusy = true
  try {
    await during(control, Promise.resolve(CONTROLS[name]?.()))
  } catch (error) {
    say((error as Error).message || 'This action could not finish. Please try again.')
  } finally {
    isBusy = false
    draw()
  }
}

/** The next member of this device finds a studio of their own. */
function forget(): void {
  now.recording?.drop()
  now.recording = null
  player.stop()
  studio?.close()
  if (now.song) URL.revokeObjectURL(now.song.url)
  shelf?.clear()
  shelf = null
  isDraftOpen = false
  Object.assign(now, { take: null, takeUrl: '', song: null })
  say('')
  now.settings = { ...FIRST, pattern: now.settings.pattern }
}
addEventListener('beforeunload', (event) => now.recording && event.preventDefault())
addEventListener('pagehide', () => now.recording?.finish())

export default {
  taps: {
    'data-studio-open': open,
    'data-studio': (name, control) => {
      if (name !== 'close') return work(control, name)
      if (mayClose()) studio?.close()
    },
    'data-step': (step, { dataset }) => {
      const pattern = now.settings.pattern.map((row) => [...row])
      const row = pattern[Number(dataset.track)]!
      row[Number(step)] = !row[Number(step)]
      change({ pattern })
    },
  },
  signedOut: forget,
  close() {
    if (!studio) return false
    if (mayClose()) studio.close()
    return true
  },
  busy: () => now.recording !== null || player.isPlaying,
} satisfies Feature
