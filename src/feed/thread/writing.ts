import { readAgain } from '../../core/forum'
import { parts } from '../../core/parts'
import { uid } from '../../core/people'
import { makePicker } from '../../core/picker'
import { requireWrite } from '../../core/rights'
import { state } from '../../core/state'
import { byId } from '../../ui/draw'
import { toast } from '../../ui/toast'
import { storeComment, whyNot } from '../store-comment'
import { feedUi, showUnderWay } from '../under-way'

/** What went wrong in the two forms of the post page. */
export const writing = { error: '', replyError: '' }

const redraw = () => parts.renderThread?.()

export const photos = makePicker(2, redraw)
export const choosePhotos = photos.choose

let page = ''
const pageNow = () => `${state.open} ${uid()}`

/** Another post, or another member, begins with clean forms. */
export function startPage(): void {
  if (page === pageNow()) return
  page = pageNow()
  Object.assign(writing, { error: '', replyError: '' })
  if (photos.count) photos.clear()
}

/** Sends the comment with its photos. Nothing typed or chosen is lost unless it is posted. */
export async function comment(event: Event): Promise<void> {
  event.preventDefault()
  const postId = state.open
  if (!postId || feedUi.busy.has(postId) || !requireWrite()) return
  const body = (feedUi.drafts.get(postId) ?? '').trim()
  const tell = (error: string) => say({ error }, state.open === postId)
  if (!body && !photos.count) return tell('Write something or add a photo.')

  const [member, from] = [uid(), page]
  feedUi.busy.add(postId)
  tell('')
  const posted = await uploadAndStore(postId, body)
  feedUi.busy.delete(postId)
  if (member !== uid()) return showUnderWay()
  if (typeof posted === 'string') return tell(posted)

  feedUi.drafts.delete(postId)
  if (page === from) photos.clear()
  tell('')
  await readAgain({ replies: [posted.id] })
  toast(posted.status === 'held' ? 'Your comment is waiting for a moderator to check it.' : 'Comment posted')
}

/** Gives the comment as stored, or says why it was not. */
async function uploadAndStore(postId: string, body: string) {
  const member = uid()
  let images: string[]
  try {
    images = await photos.upload()
  } catch (error) {
    return `Your photo did not upload: ${whyNot(error as Error)}`
  }
  // It would be signed by whoever is here now.
  if (member !== uid()) return ''
  const stored = await storeComment({ thread_id: postId, body, images })
  return typeof stored === 'string' ? `Your comment was not posted: ${stored}` : stored
}

export async function answer(event: Event): Promise<void> {
  event.preventDefault()
  const { open, replyTo } = state
  if (!open || !replyTo || feedUi.busy.has(replyTo) || !requireWrite()) return
  const body = state.replyDraft.trim()
  const tell = (replyError: string) => say({ replyError }, state.replyTo === replyTo)
  if (!body) return tell('Write your reply first.')

  const member = uid()
  feedUi.busy.add(replyTo)
  tell('')
  const stored = await storeComment({ thread_id: open, parent_id: replyTo, body, images: [] })
  feedUi.busy.delete(replyTo)
  if (member !== uid()) return showUnderWay()
  if (typeof stored === 'string') return tell(`Your reply was not posted: ${stored}`)
  if (state.replyTo === replyTo) closeReply()
  tell('')
  await readAgain({ replies: [stored.id] })
  toast(stored.status === 'held' ? 'Your reply is waiting for a moderator to check it.' : 'Reply posted')
}

/** Writes into a form, or tells whoever has gone on to something else that it failed. */
function say(change: Partial<typeof writing>, isOpen: boolean): void {
  const problem = change.error || change.replyError
  if (isOpen && state.view === 'thread') Object.assign(writing, change)
  else if (problem) toast(problem)
  showUnderWay()
}

/** Opens the box under a comment. Who is meant by an answer to an answer is named once. */
function openReply(top: string, name: string): void {
  if (feedUi.busy.has(state.replyTo ?? '') || !requireWrite()) return
  const mention = name && `@${name}`
  if (state.replyTo !== top) state.replyDraft = mention && `${mention} `
  else if (mention && !state.replyDraft.includes(mention)) state.replyDraft = `${mention} ${state.replyDraft}`
  state.replyTo = top
  writing.replyError = ''
  redraw()
  const box = byId<HTMLTextAreaElement>('replyInline')
  box?.focus({ preventScroll: true })
  box?.setSelectionRange(box.value.length, box.value.length)
  box?.scrollIntoView({ behavior: 'smooth', block: 'center' })
}

function closeReply(): void {
  Object.assign(state, { replyTo: null, replyDraft: '' })
  writing.replyError = ''
}

document.addEventListener('click', ({ target }) => {
  const control = (target as Element).closest<HTMLElement>('[data-reply-to], [data-reply-cancel]')
  if (!control) return
  if (control.dataset.replyTo) return openReply(control.dataset.replyTo, control.dataset.replyName ?? '')
  closeReply()
  redraw()
})

document.addEventListener('input', ({ target }) => {
  const { id, value } = target as HTMLTextAreaElement
  if (id === 'replyInline') state.replyDraft = value
  if (id === 'reply-body' && state.open) feedUi.drafts.set(state.open, value)
})
