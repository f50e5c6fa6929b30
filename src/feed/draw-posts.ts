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
  const before = postsOver(container, inView)

  draw(container, template)

  if (focused?.isConnected && document.activeElement !== focused) focused.focus({ preventScroll: true })
  if (playing?.isConnected && playing.paused) playing.play().catch(() => {})
  if (inView?.isConnected && postsOver(container, inView) !== before) holdAt(top!, inView)
  bentoVideos(container)
  for (const look of afterDrawing) look(container)
}

/** The post that is being read. */
function anchor(container: HTMLElement): Element | null {
  if (scrollY < 200) return null
  const post = document.elementFromPoint(innerWidth / 2, innerHeight / 2)?.closest('[data-feed-post]')
  return post && container.contains(post) ? post : null
}

const postsOver = (container: HTMLElement, post: Element | null) =>
  post && [...container.querySelectorAll('[data-feed-post]')].indexOf(post)

/**
 * A post has come or gone over the one that is being read, which stays where it is. Browsers would hold what begins
 * highest on the screen instead, such as the end of a pinned post.
 */
function holdAt(top: number, post: Element): void {
  const { style } = document.documentElement
  style.setProperty('overflow-anchor', 'none')
  scrollBy(0, post.getBoundingClientRect().top - top)
  requestAnimationFrame(() => style.removeProperty('overflow-anchor'))
}
