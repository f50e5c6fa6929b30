import { draw } from '../ui/draw'
import { bentoVideos } from './media/clips'

/** Called with the container after each drawing, by whoever has to know which posts are on show. */
export const afterDrawing: ((container: HTMLElement) => void)[] = []

/**
 * Draws posts without disturbing what the member does among them. Almost always nothing but the change is touched;
 * what remains is a post that changes its place.
 */
export function drawPosts(container: HTMLElement, template: unknown): void {
  const focused = container.contains(document.activeElement) ? (document.activeElement as HTMLElement) : null
  // One that makes way for a call at this moment still has the class.
  const playing = [...container.querySelectorAll<HTMLVideoElement>('.clip.playing video')].find(
    ({ paused }) => !paused,
  )
  const inView = anchor(container)
  const top = inView?.getBoundingClientRect().top

  draw(container, template)

  if (focused?.isConnected && document.activeElement !== focused) focused.focus({ preventScroll: true })
  if (playing?.isConnected && playing.paused) playing.play().catch(() => {})
  if (inView?.isConnected) scrollBy(0, inView.getBoundingClientRect().top - top!)
  bentoVideos(container)
  for (const look of afterDrawing) look(container)
}

const ANCHORS = CSS.supports('overflow-anchor', 'auto')

/** The post that must stay where it is. Most browsers see to that themselves. */
function anchor(container: HTMLElement): Element | null {
  if (ANCHORS || scrollY < 200) return null
  const post = document.elementFromPoint(innerWidth / 2, innerHeight / 2)?.closest('[data-feed-post]')
  return post && container.contains(post) ? post : null
}
