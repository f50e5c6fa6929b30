import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { live } from 'lit-html/directives/live.js'
import { privateFiles } from '../../core/backend/private-files'
import { renderPlace } from '../../core/page/frame'
import { MINUTE } from '../../lib/time'
import { failed } from '../../ui/failed'
import { goOnLater } from '../../ui/player'
import { keep, recall } from '../../ui/storage'
import { countView, FILMS } from './data'
import type { Video } from './rules'

/** Films and their pictures are private: signed addresses open them for an hour. */
export const films = privateFiles(FILMS, 3600, renderPlace)

const SAVER = 'tavro-vantu-datasaver'
export const savesData = () => recall(SAVER) === '1'
export function switchSaver(): void {
  keep(SAVER, savesData() ? '0' : '1')
  renderPlace()
}

type Film = Pick<Video, 'storage_path' | 'thumb_path'> & Partial<Pick<Video, 'width' | 'height'>>

interface Use {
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
        class="vt-film"
        style=${width ? `aspect-ratio: ${width} / ${height}` : nothing}
        controls
        playsinline
        preload=${inList || savesData() ? 'none' : 'metadata'}
        aria-label=${name}
        poster=${films.of(picture) || nothing}
        src=${live(films.of(path) || nothing)}
        @timeupdate=${watched ?? nothing}
        @error=${({ currentTarget }: Event) => goOn(currentTarget as HTMLVideoElement, path)}
      ></video>`,
  )
  return html`${player}${films.isLost(path) ? failed(lost, () => tryAgain(path)) : nothing}`
}

const failures = new Map<string, number>()
const unplayable = new Set<string>()

/** A new address may help. When the next one fails right after it, the file itself is broken, or the line. */
function failsAgain(path: string): boolean {
  const last = failures.get(path) ?? 0
  failures.set(path, Date.now())
  return Date.now() - last < MINUTE
}

export const renewPicture = (path: string) => failsAgain(path) || films.renew(path)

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
