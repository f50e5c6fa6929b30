import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { privateFiles } from '../../core/backend/private-files'
import { renderPlace } from '../../core/page/frame'
import { MINUTE } from '../../lib/time'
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

type Film = Pick<Video, 'storage_path' | 'thumb_path'>

/** A player goes on through redraws, and with a new address where the old one has run out. */
export function filmPlayer(film: Film, name: string, watched: (event: Event) => unknown = () => {}) {
  const { storage_path: path, thumb_path: picture } = film
  if (unplayable.has(path)) {
    return html`<div class="vt-film unplayed">
      <p>This video does not play here. <a href=${films.of(path)} target="_blank" rel="noopener">Open the file</a></p>
    </div>`
  }
  return guard(
    [path, films.since(path), films.since(picture)],
    () =>
      html`<video
        class="vt-film"
        controls
        playsinline
        preload=${savesData() ? 'none' : 'metadata'}
        aria-label=${name}
        poster=${films.of(picture) || nothing}
        src=${films.of(path) || nothing}
        @timeupdate=${watched}
        @error=${({ currentTarget }: Event) => goOn(currentTarget as HTMLVideoElement, path)}
      ></video>`,
  )
}

const failures = new Map<string, number>()
const unplayable = new Set<string>()

/** An address runs out between two pieces of a film: the next one goes on from the same second. */
function goOn(player: HTMLVideoElement, path: string): void {
  if (!player.hasAttribute('src')) return
  if (!navigator.onLine) {
    addEventListener('online', () => player.isConnected && goOn(player, path), { once: true })
    return
  }
  if (Date.now() - (failures.get(path) ?? 0) < MINUTE) {
    unplayable.add(path)
    return renderPlace()
  }
  failures.set(path, Date.now())
  goOnLater(player)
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
