import { openPost } from '../core/actions'
import { rowsChanged } from '../core/backend'
import { readAgain } from '../core/forum'
import { parts } from '../core/parts'
import { canModerate, isRegistered } from '../core/rights'
import { state } from '../core/state'
import { toast } from '../ui/toast'
import { TAPS } from './taps'

// The menu "•••" of a card, and "Delete post" beside it.

TAPS.feedTool = (tool, control) => {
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

/** A menu closes with a choice, with a tap beside it and with Escape. */
function closeMenus(tapped?: Element): void {
  for (const menu of document.querySelectorAll<HTMLDetailsElement>('.post-more[open]')) {
    const inside = tapped && menu.contains(tapped)
    if (!inside || tapped.closest('.drop button')) menu.open = false
  }
}
document.addEventListener('click', ({ target }) => closeMenus(target as Element))
document.addEventListener('keydown', (event) => {
  const menu = event.key === 'Escape' && document.querySelector<HTMLElement>('.post-more[open]')
  if (!menu) return
  closeMenus()
  menu.querySelector('summary')?.focus()
})
