import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { nameOf, repliesTo, uid } from '../core/people'
import { isRegistered, requireWrite } from '../core/rights'
import { toReply } from '../core/rows'
import { type Reply, state, type Thread } from '../core/state'
import { when } from '../lib/time'
import { linkify } from '../ui/links'
import { cardTalk } from './card'
import { gallery } from './media/gallery'
import { storeComment } from './store-comment'
import { TAPS } from './taps'
import { feedUi, showUnderWay } from './under-way'
import { face, nameLine, statusTag } from './who'

const SHOWN_AT_FIRST = 3
const MORE_AT_A_TIME = 5

/** The talk under a card: the latest comments and a line to write one, without leaving the feed. */
cardTalk.section = (post, scope) => {
  if (!feedUi.open.has(post.id)) return nothing
  const comments = repliesTo(post.id)
  const shown = comments.slice(-(feedUi.limits.get(post.id) ?? SHOWN_AT_FIRST))
  return html`<section class="comments" id="${scope}-comments-${post.id}" aria-label="Comments on this post">
    <div class="comment-list">
      ${
        comments.length > shown.length
          ? html`<button class="btn plain small" type="button" data-feed-more-comments=${post.id}>Show earlier comments</button>`
          : nothing
      }
      ${comments.length ? nothing : html`<p>No comments yet. Start the conversation.</p>`}
      ${repeat(shown, (comment) => comment.id, comment)}
      <button class="btn plain small" type="button" data-open=${post.id}>Open full post for more options</button>
    </div>
    ${feedForm(post, scope)}
    <p class="status" role="status">${feedUi.said.get(post.id) ?? ''}</p>
  </section>`
}

function comment(one: Reply) {
  const answered = one.parentId ? repliesTo(one.threadId).find((other) => other.id === one.parentId) : null
  return html`<article class="comment ${one.parentId ? 'answer' : ''}">
    ${face(one.authorId, true)}${nameLine(one.authorId, html`<small>${when(one.createdAt)}</small>`)}
    ${one.parentId ? html`<small>Reply${answered ? ` to ${nameOf(answered.authorId)}` : ''}</small>` : nothing}
    ${statusTag(one.status)}${one.body ? html`<p class="text">${linkify(one.body)}</p>` : nothing}${gallery(one.images)}
    ${
      isRegistered() && state.canNestReplies
        ? html`<div class="comment-tools">
            <button class="btn plain small" type="button" data-feed-reply=${one.threadId} data-comment=${one.id}>Reply</button>
          </div>`
        : nothing
    }
  </article>`
}

function feedForm(post: Thread, scope: string) {
  if (!isRegistered()) {
    return html`<p class="row-of">
      Sign in to add a comment. <button class="btn small" type="button" data-action="me">Sign in</button>
    </p>`
  }
  const answers = feedUi.reply.get(post.id)
  const busy = feedUi.busy.has(post.id)
  const box = `${scope}-comment-text-${post.id}`
  const word = answers ? 'reply' : 'comment'
  return html`
    ${
      answers
        ? html`<p class="row-of">
            <small>Replying to ${answers.name}</small>
            <button class="btn plain small" type="button" data-feed-cancel-reply=${post.id} ?disabled=${busy}>Cancel reply</button>
          </p>`
        : nothing
    }
    <form class="say" data-feed-comment-form=${post.id} novalidate>
      <label class="sr" for=${box}>Your ${word}</label>
      <textarea
        id=${box}
        rows="1"
        maxlength="3000"
        required
        placeholder="Write a ${word}…"
        .value=${live(feedUi.drafts.get(post.id) ?? '')}
        ?readonly=${busy}
      ></textarea>
      <button class="icon-btn" type="button" data-emoji-for=${box} aria-label="Add an emoji" ?disabled=${busy}>
        <span class="glyph">😊</span>
      </button>
      <button class="btn primary" type="submit" ?disabled=${busy}>Post ${word}</button>
    </form>`
}

// ---- What the member does there

TAPS.feedComments = openComments
TAPS.feedMoreComments = showEarlierComments
TAPS.feedCancelReply = cancelReply
TAPS.feedReply = (postId, control) =>
  replyTo(postId, control.dataset.comment!, control.closest('[data-feed-post]'))

const formOf = (event: Event) =>
  (event.target as Element).closest<HTMLFormElement>('[data-feed-comment-form]')

document.addEventListener('input', (event) => {
  const postId = formOf(event)?.dataset.feedCommentForm
  if (postId) feedUi.drafts.set(postId, (event.target as HTMLTextAreaElement).value)
})

document.addEventListener('submit', (event) => {
  const form = formOf(event)
  if (!form) return
  event.preventDefault()
  void sendComment(form)
})

function say(postId: string, message: string): void {
  feedUi.said.set(postId, message)
  showUnderWay()
}

const boxIn = (card: Element | null) => card?.querySelector<HTMLTextAreaElement>('.say textarea')

function openComments(postId: string): void {
  feedUi.said.delete(postId)
  if (!feedUi.open.delete(postId)) feedUi.open.add(postId)
  showUnderWay()
}

function showEarlierComments(postId: string): void {
  feedUi.limits.set(postId, (feedUi.limits.get(postId) ?? SHOWN_AT_FIRST) + MORE_AT_A_TIME)
  showUnderWay()
}

function cancelReply(postId: string): void {
  if (feedUi.busy.has(postId)) return
  feedUi.reply.delete(postId)
  showUnderWay()
}

/** Everything below a comment joins that comment; an answer to an answer names whom it means. */
function replyTo(postId: string, commentId: string, card: Element | null): void {
  if (feedUi.busy.has(postId) || !requireWrite()) return
  const answered = repliesTo(postId).find((one) => one.id === commentId)
  if (!answered) return
  const name = nameOf(answered.authorId)
  feedUi.reply.set(postId, { parent: answered.parentId ?? answered.id, name })
  if (answered.parentId && !feedUi.drafts.get(postId)) feedUi.drafts.set(postId, `@${name.split(' ')[0]} `)
  showUnderWay()
  const box = boxIn(card)
  box?.focus({ preventScroll: true })
  box?.scrollIntoView({ behavior: 'smooth', block: 'nearest' })
}

async function sendComment(form: HTMLFormElement): Promise<void> {
  const postId = form.dataset.feedCommentForm!
  if (feedUi.busy.has(postId) || !requireWrite()) return
  const body = boxIn(form.parentElement)!.value.trim()
  if (!body) return say(postId, 'Write your comment first.')

  const member = uid()
  const stay = keepOnScreen(form.closest('[data-feed-post]')!)
  const parent = state.canNestReplies ? feedUi.reply.get(postId)?.parent : undefined
  feedUi.busy.add(postId)
  say(postId, 'Posting…')
  const stored = await storeComment({
    thread_id: postId,
    body,
    images: [],
    ...(parent && { parent_id: parent }),
  })
  feedUi.busy.delete(postId)
  if (member !== uid()) return showUnderWay()

  if (typeof stored === 'string') say(postId, `Your comment was not posted: ${stored}`)
  else {
    addComment(toReply(stored))
    feedUi.drafts.delete(postId)
    feedUi.reply.delete(postId)
    const held = stored.status === 'held'
    say(postId, held ? 'Your comment is waiting for a moderator to check it.' : 'Comment posted.')
  }
  // Who writes elsewhere by now must not be pulled back.
  const { activeElement } = document
  if (activeElement === document.body || form.contains(activeElement)) {
    boxIn(form.parentElement)?.focus({ preventScroll: true })
  }
  stay()
}

/** The change feed may have brought it already. */
function addComment(reply: Reply): void {
  if (!state.replies.some((one) => one.id === reply.id)) state.replies = [...state.replies, reply]
}

/** Notes where a card stands. The answer moves it back there, unless the member has scrolled meanwhile. */
function keepOnScreen(card: Element): () => void {
  const top = card.getBoundingClientRect().top
  const scrolled = scrollY
  return () => {
    const moved = card.getBoundingClientRect().top - top
    if (card.isConnected && Math.abs(scrollY - scrolled) < 60 && Math.abs(moved) > 1) scrollBy(0, moved)
  }
}
