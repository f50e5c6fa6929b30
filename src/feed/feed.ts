import { bringLater, parts } from '../core/parts'
import { state } from '../core/state'
import { MINUTE } from '../lib/time'
import { poll } from '../ui/poll'
import { toast } from '../ui/toast'
import { renderBento } from './board'
import './feed.css'
import { toggleLike } from './like'
import { renderList } from './list'
import { listenForClips } from './media/clips'
import { watchPhotosAndKeys } from './media/frames'
import { turnGallery } from './media/gallery'
import { TAPS } from './taps'

/**
 * What a member reads first: the home board and the post list, with everything that can be done on a card.
 * The post page, sharing, follows, profiles and the rest come in `later.ts`.
 */
Object.assign(parts, { renderBento, renderList, refreshFeedInteractions })

/** Brings likes, comments and buttons up to date wherever posts show. Cards without a change are not touched. */
export function refreshFeedInteractions(): void {
  if (state.view === 'thread') parts.renderThread?.()
  else if (state.view === 'list' && state.cat === 'home') renderBento()
  else if (state.view === 'list') renderList()
}

const later = () => import('./later')
bringLater(later, 'openLightbox', 'closeLightbox', 'shareOpenPost', 'likeOpenPost')

/** What `later.ts` does on the cards. A tap that comes before it is carried out when it has arrived. */
const DONE_LATER =
  '[data-feed-comments], [data-feed-share], [data-feed-tool], [data-social-follow], [data-social-repost], [data-social-download], [data-member-profile], [data-emoji-for], img[src*="#m="]'

function keepTap(event: MouseEvent): void {
  const control = (event.target as Element).closest<HTMLElement>(DONE_LATER)
  if (!control || window.TavroSocial) return
  event.preventDefault()
  event.stopImmediatePropagation()
  later().then(
    () => control.click(),
    () => toast('Check your connection and try again.'),
  )
}
addEventListener('click', keepTap, true)

TAPS.feedLike = toggleLike
TAPS.galleryStep = (_, control) => turnGallery(control)

// The page itself shows the post; the link is there for keys, for copying and for another tab.
document.addEventListener('click', (event) => {
  if ((event.target as Element).closest('a[data-open]')) event.preventDefault()
})

// Back from a post, the member goes on where the reading stopped. The window hears of the tap last, when the list is there.
let leftAt = 0
addEventListener('click', ({ target }) => {
  if ((target as Element).closest('#threadView [data-action="back"]')) scrollTo({ top: leftAt })
})
document.addEventListener(
  'click',
  (event) => {
    const post = (event.target as Element).closest('[data-open]')
    if (!post) return
    if (state.view === 'list') leftAt = scrollY
    // A click that opens another tab leaves this one as it is.
    const elsewhere = event.ctrlKey || event.metaKey || event.shiftKey
    if (elsewhere && post.matches('a')) event.stopImmediatePropagation()
  },
  true,
)

listenForClips()
watchPhotosAndKeys()
// "5m ago" grows old, and a page that was away has missed something.
poll(refreshFeedInteractions, MINUTE)
