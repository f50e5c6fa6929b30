import { openPost } from '../core/actions'
import { rowsChanged } from '../core/backend'
import { readAgain } from '../core/forum'
import { bringLater, parts } from '../core/parts'
import { canModerate, isRegistered } from '../core/rights'
import { state } from '../core/state'
import { MINUTE } from '../lib/time'
import { poll } from '../ui/poll'
import { toast } from '../ui/toast'
import { renderBento } from './board'
import { cancelReply, openComments, replyTo, sendComment, showEarlierComments } from './comments'
import './feed.css'
import { toggleLike } from './like'
import { renderList } from './list'
import { listenForClips } from './media/clips'
import { watchPhotosAndKeys } from './media/frames'
import { turnGallery } from './media/gallery'
import { feedUi } from './under-way'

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
  '[data-social-follow], [data-social-repost], [data-social-download], [data-member-profile], [data-emoji-for], img[src*="#m="]'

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

// ---- Taps on the cards

type Tap = (value: string, control: HTMLElement) => unknown

const TAPS: Record<string, Tap> = {
  feedLike: toggleLike,
  feedComments: openComments,
  feedMoreComments: showEarlierComments,
  feedCancelReply: cancelReply,
  feedReply: (postId, control) =>
    replyTo(postId, control.dataset.comment!, control.closest('[data-feed-post]')),
  feedShare: (postId, control) => void later().then(({ openPostShare }) => openPostShare(postId, control)),
  feedTool: (tool, control) => useTool(tool, control),
  galleryStep: (_, control) => turnGallery(control),
}
const TAPPED = Object.keys(TAPS).map(
  (name) => `[data-${name.replace(/[A-Z]/g, (big) => `-${big.toLowerCase()}`)}]`,
)

document.addEventListener('click', (event) => {
  const target = event.target as Element
  closeMenus(target)
  // The page itself shows the post; the link is there for keys, for copying and for another tab.
  if (target.closest('a[data-open]')) event.preventDefault()
  const control = target.closest<HTMLElement>(TAPPED.join())
  if (!control) return
  for (const [name, tap] of Object.entries(TAPS)) {
    if (control.dataset[name] !== undefined) return tap(control.dataset[name], control)
  }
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

document.addEventListener('input', ({ target }) => {
  const form = (target as Element).closest<HTMLElement>('[data-feed-comment-form]')
  if (form) feedUi.drafts.set(form.dataset.feedCommentForm!, (target as HTMLTextAreaElement).value)
})

document.addEventListener('submit', (event) => {
  const form = (event.target as Element).closest<HTMLFormElement>('[data-feed-comment-form]')
  if (!form) return
  event.preventDefault()
  void sendComment(form)
})

listenForClips()
watchPhotosAndKeys()
// "5m ago" grows old, and a page that was away has missed something.
poll(refreshFeedInteractions, MINUTE)

// ---- The menu of a card

/** A menu closes with a choice, with a tap beside it and with Escape. */
function closeMenus(tapped?: Element): void {
  for (const menu of document.querySelectorAll<HTMLDetailsElement>('.post-more[open]')) {
    const inside = tapped && menu.contains(tapped)
    if (!inside || tapped.closest('.drop button')) menu.open = false
  }
}
document.addEventListener('keydown', (event) => {
  const menu = event.key === 'Escape' && document.querySelector<HTMLElement>('.post-more[open]')
  if (!menu) return
  closeMenus()
  menu.querySelector('summary')?.focus()
})

function useTool(tool: string, control: HTMLElement): void {
  const id = control.closest<HTMLElement>('[data-feed-post]')?.dataset.feedPost
  const post = state.threads.find((one) => one.id === id)
  if (!post) return
  if (tool === 'pin') void pin(post.id, control as HTMLButtonElement)
  if (tool === 'delete' && canModerate(post.authorId)) {
    openPost(post.id)
    state.confirm = { type: 'thread', id: post.id }
    parts.renderThread?.()
    // The question stands below the post's pictures; the safe answer brings it into sight.
    document.querySelector<HTMLElement>('#threadView [data-action="cancel-confirm"]')?.focus()
  }
  if (tool === 'report') report(post.id)
}

async function pin(id: string, button: HTMLButtonElement): Promise<void> {
  const post = state.threads.find((one) => one.id === id)!
  if (!state.isOwner) return
  button.disabled = true
  const { pinned } = post
  const result = await state.sb!.from('threads').update({ pinned: !pinned }).eq('id', id).select('id')
  button.disabled = false
  if (!rowsChanged(result)) return toast('Could not change the pin.')
  await readAgain({ threads: [id] })
  toast(pinned ? 'Post unpinned' : 'Post pinned to the top')
}

function report(id: string): void {
  if (!state.session) parts.openSignIn?.()
  else if (!isRegistered()) parts.openRegister?.({ required: true })
  else {
    openPost(id)
    state.reporting = { type: 'thread', id }
    parts.renderThread?.()
    document.getElementById('rep-reason')?.focus()
  }
}
