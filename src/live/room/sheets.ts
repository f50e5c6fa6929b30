import { megabytes } from '../../lib/text'
import { decodePicture, drawingSurface, releasePicture, sizeOf } from '../../ui/pictures'
import { OwnTrack, type Sending } from '../../ui/room/room'
import { toast } from '../../ui/toast'
import { FRAME, fitted } from './rules'
import { stopScreen } from './screen'
import { isHost, isIn, now, own, redraw, send, sessionNow, switchOff } from './visit'

// Photos, the pages of a PDF and the teaching board: the page paints them into a frame, which travels like a shared
// screen.

export interface Sheets {
  kind: 'file' | 'board'
  pages: number
  /** What stands in the middle of the frame. */
  page(number: number): Promise<HTMLCanvasElement>
  close?(): void
}

const NIGHT = '#05080D'
const SENDING: Sending = { bitrate: 1_200_000, frames: 10 }
const LARGEST = 40 * 1024 * 1024

/** What the host has ready, and the page that is open. It waits as long as their screen is shared. */
let sheets: Sheets | null = null
let page = 1
let picture: HTMLCanvasElement | undefined
let track: OwnTrack | undefined
let painting: ReturnType<typeof setInterval> | undefined

/** What members see of it. */
export const shown = () =>
  sheets && track && track === own('screen_share') ? { kind: sheets.kind, pages: sheets.pages, page } : null

export function pickFile(): void {
  chooser ??= Object.assign(document.createElement('input'), {
    type: 'file',
    accept: 'image/*,application/pdf',
    onchange: () => chooser?.files?.[0] && showFile(chooser.files[0]),
  })
  // The same file can be chosen again.
  chooser.value = ''
  chooser.click()
}
let chooser: HTMLInputElement | undefined

async function showFile(file: File): Promise<void> {
  const isPdf = file.type === 'application/pdf' || /\.pdf$/i.test(file.name)
  if (file.size > LARGEST) return toast(`That file is too big. Choose one under ${megabytes(LARGEST)}.`)
  if (!isPdf && !file.type.startsWith('image/')) return toast('Choose a photo, a screenshot or a PDF.')
  try {
    await put(isPdf ? await (await import('./pdf')).openPdf(file) : await openPhoto(file))
  } catch (error) {
    const unread = isPdf && error instanceof TypeError
    toast(
      unread
        ? 'The PDF reader could not load. Check your connection and try again.'
        : 'That file could not be opened. Try another photo or PDF.',
    )
  }
}

async function openPhoto(file: File): Promise<Sheets> {
  const photo = await decodePicture(file)
  const size = sizeOf(photo)
  const { width, height } = fitted(size.width, size.height)
  const canvas = drawingSurface(width, height)
  canvas.getContext('2d')!.drawImage(photo, 0, 0, width, height)
  releasePicture(photo)
  return { kind: 'file', pages: 1, page: async () => canvas }
}

/** Members see the board as it is drawn. */
export async function showBoard(board: HTMLCanvasElement): Promise<void> {
  // The class may have ended, or its connection, while the host was drawing.
  if (!isHost() || !isIn() || sessionNow()?.status !== 'live') {
    throw new Error('Start your approved live session before sharing the board.')
  }
  if (!shown()) stopScreen()
  await put({ kind: 'board', pages: 1, page: async () => board })
}

export async function turnPage(by: 1 | -1): Promise<void> {
  const [open, next] = [sheets, page + by]
  if (!open || next < 1 || next > open.pages) return
  page = next
  redraw()
  const drawn = await open.page(next)
  if (sheets !== open || page !== next) return
  picture = drawn
  paint()
}

export function stopSheets(): void {
  clearInterval(painting)
  sheets?.close?.()
  sheets = null
  picture = undefined
  switchOff(track)
  track = undefined
}

/** The host is done with it. */
export function stopShowing(): void {
  stopSheets()
  toast('Stopped showing. Members see your camera again.')
}

export const isBoardShown = () => shown()?.kind === 'board'

// ---- The frame

async function put(next: Sheets): Promise<void> {
  const { visit } = now
  const first = await next.page(1)
  if (visit.over || !visit.room) return next.close?.()
  sheets?.close?.()
  sheets = next
  page = 1
  picture = first
  clearInterval(painting)
  // Whoever comes late gets a picture with the next frame. A board moves.
  painting = setInterval(paint, next.kind === 'board' ? 100 : 500)
  await publish()
  redraw()
}

/** Brings the frame into the room. A shared screen goes first: when the host stops that, this follows. */
export async function publish(): Promise<void> {
  if (!sheets || shown()) return
  if (own('screen_share'))
    return toast('Your file is ready. Members see it when you stop sharing your screen.')
  paint()
  const [media] = paper().canvas.captureStream(SENDING.frames).getVideoTracks()
  // On a slow line it comes less often, and every letter stays readable.
  media!.contentHint = 'detail'
  track = new OwnTrack('screen_share', media!)
  await send(now.visit, track, SENDING)
  toast('Members can see it now. Your camera shows in the corner.')
}

function paint(): void {
  const { x, y, width, height } = fitted(picture!.width, picture!.height)
  paper().fillStyle = NIGHT
  paper().fillRect(0, 0, FRAME.width, FRAME.height)
  paper().drawImage(picture!, x, y, width, height)
}

const paper = () => {
  pen ??= drawingSurface(FRAME.width, FRAME.height).getContext('2d')!
  return pen
}
let pen: CanvasRenderingContext2D | undefined
