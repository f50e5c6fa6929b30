import { errMsg } from '../../core/backend'
import { dropPhotos } from '../../core/files'
import { readAgain } from '../../core/forum'
import { parts } from '../../core/parts'
import { makePicker } from '../../core/picker'
import { requireWrite } from '../../core/rights'
import { state } from '../../core/state'
import { byId } from '../../ui/draw'
import { toast } from '../../ui/toast'
import { feedUi } from '../under-way'

/** The two forms of the post page: what they say, and what is on its way. */
export const writing = {
  error: '',
  /** What the button says while a comment travels. */
  sending: '',
  replyError: '',
  answering: false,
}

const redraw = () => parts.renderThread?.()

export const photos = makePicker(2, redraw)
export const choosePhotos = photos.choose

let pageOf: string | null = null

/** Another post begins with clean forms. */
export function startPage(postId: string | null): void {
  if (postId === pageOf) return
  pageOf = postId
  Object.assign(writing, { error: '', replyError: '' })
  if (photos.count) photos.clear()
}

const whyNot = (error: { message?: string; code?: string }) =>
  errMsg(error, 'Check your connection and try again.')

/** Sends the comment with its photos. Nothing typed or chosen is lost unless it is posted. */
export async function comment(event: Event): Promise<void> {
  event.preventDefault()
  const postId = state.open
  if (writing.sending || !requireWrite() || !postId) return
  const body = (feedUi.drafts.get(postId) ?? '').trim()
  const tell = (error: string, sending = '') => {
    Object.assign(writing, { error, sending })
    redraw()
  }
  if (!body && !photos.count) return tell('Write something or add a photo.')

  tell('', photos.count ? 'Uploading…' : 'Posting…')
  let images: string[]
  try {
    images = await photos.upload()
  } catch (error) {
    return tell(`Your photo did not upload: ${whyNot(error as Error)}`)
  }
  const { data, error } = await state
    .sb!.from('replies')
    .insert({ thread_id: postId, body, images })
    .select()
    .single()
  if (error) {
    dropPhotos(images)
    return tell(`Your comment was not posted: ${whyNot(error)}`)
  }
  feedUi.drafts.delete(postId)
  photos.clear()
  tell('')
  await readAgain({ replies: [data.id] })
  toast(data.status === 'held' ? 'Your comment is waiting for a moderator to check it.' : 'Comment posted')
}

export async function answer(event: Event): Promise<void> {
  event.preventDefault()
  const { open, replyTo } = state
  if (writing.answering || !requireWrite() || !open || !replyTo) return
  const body = state.replyDraft.trim()
  const tell = (replyError: string, answering = false) => {
    Object.assign(writing, { replyError, answering })
    redraw()
  }
  if (!body) return tell('Write your reply first.')

  tell('', true)
  const { data, error } = await state
    .sb!.from('replies')
    .insert({ thread_id: open, parent_id: replyTo, body, images: [] })
    .select()
    .single()
  if (error) return tell(`Your reply was not posted: ${whyNot(error)}`)
  closeReply()
  tell('')
  await readAgain({ replies: [data.id] })
  toast(data.status === 'held' ? 'Your reply is waiting for a moderator to check it.' : 'Reply posted')
}

/** Opens the box under a comment. Who is meant by an answer to an answer is named once. */
function openReply(top: string, name: string): void {
  if (!requireWrite()) return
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
