import { draw } from '../../ui/draw'
import { during } from '../../ui/during'
import { decodePicture, encodePicture, type Picture, releasePicture } from '../../ui/pictures'
import { copyTo, renderFrame, type Source } from './canvas'
import { canRecord, loadClip, recordClip, type Sound, tapSound } from './clip'
import { type Cut, canSelect, isCut, isWholeClip } from './frame'
import { TavroStoryEffects } from './story-effects'
import { type Editor, type EditorAct, editorView } from './view'
import './editor.css'

/** The file on the table. */
interface Work {
  file: File
  url: string
  answer(edited?: File): void
  cameFrom: Element | null
  photo?: Picture
  player?: HTMLVideoElement
  sound?: Sound
}

let work: Work | undefined
let saving: AbortController | undefined
let turn: Cut['turn'] = 0
let dialog: HTMLDialogElement | undefined
let preview = 0

const CLOSED: Editor = {
  kind: 'photo',
  name: '',
  status: '',
  fault: false,
  ready: false,
  saving: false,
  shape: 0,
  time: 0,
  duration: 0,
  player: null,
}
let editor = CLOSED

/** Opens the editor on a photo or video. Gives the edited file, or nothing when the original is to be kept. */
export function openEditor(file: File): Promise<File | undefined> {
  if (work) return Promise.resolve(undefined)
  const table = build()
  return new Promise((answer) => {
    const mine: Work = { file, url: URL.createObjectURL(file), answer, cameFrom: document.activeElement }
    work = mine
    const isVideo = file.type.startsWith('video/')
    if (isVideo) mine.player = newPlayer()
    turn = 0
    show({
      ...CLOSED,
      kind: isVideo ? 'video' : 'photo',
      name: file.name || 'Selected photo',
      status: 'Opening file…',
      player: mine.player ?? null,
    })
    for (const input of table.querySelectorAll('input')) {
      input.value = input.defaultValue
      input.checked = false
    }
    TavroStoryEffects.reset()
    table.showModal()
    table.querySelector('.pme-controls')!.scrollTop = 0
    document.documentElement.classList.add('dialog-open')
    void (isVideo ? openVideo(mine) : openPhoto(mine)).then(
      (status) => {
        if (work !== mine) return
        redraw()
        show({ ready: true, status })
      },
      (error) => {
        if (work === mine) fail(error, 'Cannot edit this file. You can keep the original.')
      },
    )
  })
}

async function openPhoto(mine: Work) {
  const photo = await decodePicture(mine.file)
  if (work !== mine) releasePicture(photo)
  else mine.photo = photo
  return mine.file.type === 'image/gif'
    ? 'Editing saves the first frame as a still photo.'
    : 'Adjust the photo, then use the edited copy.'
}

async function openVideo(mine: Work) {
  const { player, url } = mine
  await loadClip(player!, url)
  if (work !== mine) return ''
  const { duration } = player!
  const end = field('pmeEnd')
  field('pmeStart').value = '0'
  end.value = duration.toFixed(1)
  field('pmeStart').max = end.max = String(duration)
  show({ duration })
  if (!canRecord()) {
    throw new Error(
      'Video editing is unavailable in this browser. Keep the original, or edit it in your phone’s Photos app first.',
    )
  }
  return 'Crop, add a filter, or choose the start and end of your clip. Play to preview your edits.'
}

/** The member wants to leave: from a running save back to the edits, and from edits only when they may be lost. */
function leave() {
  if (saving) return saving.abort()
  if (!isEdited() || confirm('Leave without your edits? The original stays as it is.')) finish()
}

/** Ends the editing with a file, or with nothing. */
function finish(edited?: File) {
  if (!work) return
  saving?.abort()
  const { answer, cameFrom, photo, player, sound, url } = work
  work = undefined
  cancelAnimationFrame(preview)
  if (player) {
    player.pause()
    player.removeAttribute('src')
    player.load()
  }
  if (photo) releasePicture(photo)
  sound?.release()
  URL.revokeObjectURL(url)
  show(CLOSED)
  dialog!.close()
  document.documentElement.classList.remove('dialog-open')
  answer(edited)
  if (cameFrom instanceof HTMLElement) cameFrom.focus()
}

const act: EditorAct = {
  close: leave,
  save: () => void (work?.player ? saveVideo(work, work.player) : during(field('pmeSave'), savePhoto(work))),
  redraw: () => redraw(),
  turn() {
    turn = ((turn + 90) % 360) as Cut['turn']
    redraw()
  },
  shape(value) {
    show({ shape: Number(value) })
    redraw()
  },
  async play() {
    const player = work?.player
    if (!player) return
    player.currentTime = selection().start
    player.muted = field('pmeMute').checked
    try {
      await player.play()
    } catch {
      show({ status: 'Tap Play on the preview.' })
    }
  },
  pause: () => work?.player?.pause(),
}

async function savePhoto(mine?: Work) {
  const frame = mine?.photo && render(mine.photo, 1600)
  const jpeg = frame && (await encodePicture(frame, { quality: 0.9 }))
  if (work !== mine) return
  if (jpeg) finish(new File([jpeg], 'Tavro-edited-photo.jpg', { type: 'image/jpeg' }))
  else show({ status: 'Could not save this photo. Please try again.', fault: true })
}

async function saveVideo(mine: Work, player: HTMLVideoElement) {
  if (saving) return
  const chosen = selection()
  const silent = field('pmeMute').checked
  if (!canSelect(chosen, player.duration)) {
    return show({ status: 'Choose an end time after the start, within the video’s length.', fault: true })
  }
  if (!isEdited()) return finish()

  saving = new AbortController()
  const { signal } = saving
  let stopped = 'Saving stopped. Your edits are still here.'
  const hidden = () => {
    if (!document.hidden) return
    stopped = 'Saving stopped, because it needs this screen open. Your edits are still here.'
    saving?.abort()
  }
  document.addEventListener('visibilitychange', hidden)
  cancelAnimationFrame(preview)
  TavroStoryEffects.locked(true)
  show({ saving: true, status: 'Saving video… 0%', fault: false })
  let edited: File | undefined
  try {
    if (!silent) mine.sound ??= await tapSound(player)
    player.muted = silent
    const frame = () => {
      const next = render(player, 1280)
      if (next) copyTo(canvas(), next)
      return next
    }
    const progress = (percent: number) => show({ status: `Saving video… ${percent}%` })
    edited = await recordClip(player, chosen, silent ? null : mine.sound!.stream, frame, progress, signal)
  } catch (error) {
    if (!signal.aborted) fail(error, 'Could not save this video. Your original is unchanged.')
  }
  document.removeEventListener('visibilitychange', hidden)
  saving = undefined
  TavroStoryEffects.locked(false)
  show({ saving: false })
  if (work !== mine) return
  if (edited) return finish(edited)
  if (signal.aborted) show({ status: stopped })
  redraw()
}

/** Whether the file on the table would come back changed. */
function isEdited() {
  const { duration } = editor
  const isTrimmed = duration > 0 && (!isWholeClip(selection(), duration) || field('pmeMute').checked)
  const looksNew = isCut(cut()) || Number(field('pmeBrightness').value) !== 1 || TavroStoryEffects.changed()
  return isTrimmed || looksNew
}

function render(source: Source, longestSide: number) {
  return renderFrame(source, cut(), longestSide, TavroStoryEffects.flipped, TavroStoryEffects.apply)
}

/** The preview as it is now. While a clip is saved, the saving draws it. */
function redraw() {
  const source = work?.photo ?? work?.player
  if (!source || saving) return
  const frame = render(source, 900)
  if (frame) copyTo(canvas(), frame)
}

function newPlayer() {
  const player = document.createElement('video')
  player.id = 'pmePlayer'
  player.playsInline = true
  player.preload = 'auto'
  player.tabIndex = -1
  player.ariaHidden = 'true'

  const follow = () => {
    redraw()
    const { end } = selection()
    if (!saving && end > 0 && player.currentTime >= end) player.pause()
    if (!player.paused && !player.ended && !saving) preview = requestAnimationFrame(follow)
  }
  player.addEventListener('play', () => {
    cancelAnimationFrame(preview)
    follow()
  })
  player.addEventListener('seeked', redraw)
  player.addEventListener('pause', redraw)
  player.addEventListener('timeupdate', () => {
    if (player === work?.player) show({ time: player.currentTime })
  })
  return player
}

function build() {
  if (dialog) return dialog
  dialog = document.createElement('dialog')
  dialog.id = 'postMediaEditor'
  dialog.className = 'pme'
  dialog.setAttribute('aria-labelledby', 'pmeTitle')
  dialog.addEventListener('cancel', (event) => {
    event.preventDefault()
    leave()
  })
  // A browser may close a dialog on a second Escape without asking.
  dialog.addEventListener('close', () => {
    if (!work || dialog!.open) return
    dialog!.showModal()
    leave()
  })
  document.body.append(dialog)
  show({})
  TavroStoryEffects.mount(dialog, redraw)
  addEventListener('tavro-auth-changed', () => {
    if (!window.TavroCommunity?.session) finish()
  })
  return dialog
}

function show(change: Partial<Editor>) {
  editor = { ...editor, ...change }
  draw(dialog!, editorView(editor, act))
  dialog!.classList.toggle('pme-saving', editor.saving)
}

function fail(error: unknown, otherwise: string) {
  show({ status: (error instanceof Error && error.message) || otherwise, fault: true })
}

const field = (id: string) => dialog!.querySelector<HTMLInputElement>(`#${id}`)!
const canvas = () =>
  dialog!.querySelector<HTMLCanvasElement>(editor.kind === 'video' ? '#pmeVideoCanvas' : '#pmeCanvas')!

const cut = (): Cut => ({
  turn,
  shape: editor.shape,
  zoom: Number(field('pmeZoom').value),
  x: Number(field('pmeX').value),
  y: Number(field('pmeY').value),
})

const selection = () => ({ start: Number(field('pmeStart').value), end: Number(field('pmeEnd').value) })
