import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { live } from 'lit-html/directives/live.js'
import { privateFiles } from '../../core/backend/private-files'
import { renderPlace } from '../../core/page/frame'
import { state } from '../../core/state'
import { MINUTE } from '../../lib/time'
import { failed } from '../../ui/failed'
import { goOnLater, outlastDeadLine } from '../../ui/player'
import { settle } from '../../ui/settle'
import { keep, recall } from '../../ui/storage'
import { countView, FILMS } from './data'
import type { Video } from './rules'

/** Members' films and their pictures are private: signed addresses open them for an hour. */
const signed = privateFiles(FILMS, 3600, renderPlace)
/** What is nobody's upload lies open, in the town's own bucket or elsewhere, under one address for good. */
const isOpen = (path: string) => !path.startsWith('review/')
const openAddress = (path: string) =>
  /^\w+:/.test(path) ? path : state.sb!.storage.from('vantu-videos').getPublicUrl(path).data.publicUrl

export const films = {
  ...signed,
  of: (path: string | null | undefined) => (path && isOpen(path) ? openAddress(path) : signed.of(path)),
  renew: (path: string) => isOpen(path) || signed.renew(path),
}

const SAVER = 'tavro-vantu-datasaver'
export const savesData = () => recall(SAVER) === '1'
export function switchSaver(): void {
  keep(SAVER, savesData() ? '0' : '1')
  renderPlace()
}

type Film = Pick<Video, 'storage_path' | 'thumb_path'> & Partial<Pick<Video, 'width' | 'height'>>

interface Use {
  /** The video that is being watched. */
  id?: string
  watched?: (event: Event) => unknown
  /** What to say when the film does not come. */
  lost?: string
  /** One of many: nothing of it travels before somebody plays it. Browsers load whole megabytes of each. */
  inList?: true
}

/** A player goes on through redraws, and with a new address where the old one has run out. */
export function filmPlayer(film: Film, name: string, use: Use = {}) {
  const { storage_path: path, thumb_path: picture, width, height } = film
  const {
    id,
    watched,
    lost = 'The video could not be loaded. Check your connection and try again.',
    inList,
  } = use
  if (unplayable.has(path)) {
    return html`<div class="vt-film unplayed">
      <p>This video does not play here. <a href=${films.of(path)} target="_blank" rel="noopener">Open the file</a></p>
      <button class="btn" type="button" @click=${() => tryAgain(path)}>Try again</button>
    </div>`
  }
  const player = guard(
    [path, films.since(path), films.since(picture)],
    () =>
      html`<video
        id=${id ? 'vtWatchPlayer' : nothing}
        class="vt-film"
        data-video-id=${id ?? nothing}
        style=${width ? `aspect-ratio: ${width} / ${height}` : nothing}
        controls
        playsinline
        preload=${inList || savesData() ? 'none' : 'metadata'}
        aria-label=${name}
        poster=${films.of(picture) || nothing}
        src=${live(films.of(path) || nothing)}
        @timeupdate=${watched ?? nothing}
        @playing=${outlast}
        @waiting=${outlast}
        @stalled=${outlast}
        @error=${({ currentTarget }: Event) => goOn(currentTarget as HTMLVideoElement, path)}
      ></video>`,
  )
  return html`${player}${films.isLost(path) ? failed(lost, () => tryAgain(path)) : nothing}`
}

const outlast = ({ currentTarget }: Event) => void outlastDeadLine(currentTarget as HTMLVideoElement)

const failures = new Map<string, number>()
const unplayable = new Set<string>()

/** A new address may help. When the next one fails right after it, the file itself is broken, or the line. */
function failsAgain(path: string): boolean {
  const last = failures.get(path) ?? 0
  failures.set(path, Date.now())
  return Date.now() - last < MINUTE
}

/** Pictures that have come. */
const pictures = new Set<string>()
export const hasPicture = (path: string | null) => path !== null && pictures.has(path)
const redraw = settle(renderPlace, 0)

export function takePicture(path: string): void {
  if (pictures.has(path)) return
  pictures.add(path)
  redraw()
}

export function dropPicture(path: string): void {
  pictures.delete(path)
  if (!failsAgain(path)) films.renew(path)
  redraw()
}

function tryAgain(path: string): void {
  unplayable.delete(path)
  failures.delete(path)
  films.renew(path)
  renderPlace()
}

/** An address runs out between two pieces of a film: the next one goes on from the same second. */
function goOn(player: HTMLVideoElement, path: string): void {
  if (!player.hasAttribute('src')) return
  if (!navigator.onLine) {
    addEventListener('online', () => player.isConnected && goOn(player, path), { once: true })
    return
  }
  if (failsAgain(path)) {
    unplayable.add(path)
    return renderPlace()
  }
  goOnLater(player)
  if (isOpen(path)) return player.load()
  // Two addresses of one second are the same, and a player reads no address twice.
  player.removeAttribute('src')
  films.renew(path)
}

/** The videos whose view this member's page has told of. */
export const viewed = new Set<string>()

/** Three seconds make a view; a shorter film counts at its end. */
export const countWhenSeen =
  ({ id }: Video) =>
  ({ currentTarget }: Event) => {
    const { currentTime, duration } = currentTarget as HTMLVideoElement
    if (viewed.has(id) || currentTime < Math.min(3, duration || 3)) return
    viewed.add(id)
    countView(id)
  }
