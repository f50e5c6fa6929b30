import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { live } from 'lit-html/directives/live.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { parts } from '../../core/parts'
import { isMine, nameOf, repliesTo } from '../../core/people'
import { PHOTOS } from '../../core/picker'
import { canModerate, isRegistered } from '../../core/rights'
import { type Reply, state, type Thread } from '../../core/state'
import { count } from '../../lib/text'
import { when } from '../../lib/time'
import { icon } from '../../ui/icon'
import { linkify } from '../../ui/links'
import { shownByAll } from '../fresh'
import { gallery } from '../media/gallery'
import { feedUi } from '../under-way'
import { face, nameLine, statusTag } from '../who'
import { confirmation, isAsked, setStatus } from './tools'
import { answer, choosePhotos, comment, photos, writing } from './writing'

/** Everything said under a post, and the form for more. */
export function talk(post: Thread) {
  const comments = repliesTo(post.id)
  const answers = new Map<string, Reply[]>()
  for (const one of comments) {
    if (one.parentId) answers.set(one.parentId, [...(answers.get(one.parentId) ?? []), one])
  }
  return html`
    <h2>${comments.length ? count(comments.length, 'comment') : 'No comments yet'}</h2>
    ${repeat(
      comments.filter((one) => !one.parentId),
      (one) => one.id,
      (one) => block(one, answers.get(one.id) ?? [], post),
    )}
    ${comments.length ? html`<hr />` : nothing}${isRegistered() ? commentForm(post) : invitation()}`
}

function block(one: Reply, answers: Reply[], post: Thread) {
  const writes = state.replyTo === one.id && isRegistered()
  return html`<div class="th-block">
    ${oneComment(one, one.id, post, answers.length)}
    ${
      answers.length || writes
        ? html`<div class="answers">
            ${repeat(
              answers,
              (answer) => answer.id,
              (answer) => oneComment(answer, one.id, post),
            )}${writes ? replyBox(one) : nothing}
          </div>`
        : nothing
    }
  </div>`
}

/** A comment that is being reported or deleted holds a form, which is drawn every time. */
const oneComment = (one: Reply, top: string, post: Thread, answers = 0) => {
  const isOpen = isAsked('reply', one.id) || state.reporting?.id === one.id
  return guard([shownByAll(), one, answers, isOpen ? {} : 0], () => drawComment(one, top, post, answers))
}

const drawComment = (one: Reply, top: string, post: Thread, answers: number) => html`
  <article class="comment" id="c-${one.id}">
    ${face(one.authorId)}${nameLine(
      one.authorId,
      html`${isMine(one.authorId) ? html`<span class="tag">You</span>` : nothing}${
        one.authorId === post.authorId ? html`<span class="tag">Author</span>` : nothing
      }<small>${when(one.createdAt)}</small>`,
    )}
    ${statusTag(one.status)}${one.body ? html`<p class="text">${linkify(one.body)}</p>` : nothing}${gallery(one.images)}
    ${commentTools(one, top)}${parts.reportBox?.('reply', one.id) ?? nothing}${
      isAsked('reply', one.id)
        ? confirmation(
            one.parentId ? 'Delete this reply?' : `Delete this comment${answers ? ' and its replies' : ''}?`,
            html`<button class="btn danger primary" type="button" data-action="delete-reply" data-id=${one.id}>Delete</button>`,
          )
        : nothing
    }
  </article>`

const commentTools = (one: Reply, top: string) => html`
  <div class="comment-tools">
    ${
      isRegistered() && state.canNestReplies
        ? html`<button
            class="btn plain small"
            type="button"
            data-reply-to=${top}
            data-reply-name=${one.parentId ? nameOf(one.authorId).split(' ')[0]! : ''}
          >
            Reply
          </button>`
        : nothing
    }${
      isRegistered() && !isMine(one.authorId)
        ? html`<button class="btn plain small" type="button" data-action="report-open" data-type="reply" data-id=${one.id}>Report</button>`
        : nothing
    }${
      canModerate(one.authorId)
        ? html`<button class="btn plain small" type="button" data-action="ask-delete-reply" data-id=${one.id}>Delete</button>`
        : nothing
    }
  </div>
  ${state.isOwner ? html`<div class="mod">${setStatus('reply', one.id, one.status)}</div>` : nothing}`

// ---- Writing

const emoji = (box: string) => html`
  <button class="icon-btn" type="button" data-emoji-for=${box} aria-label="Add an emoji"><span class="glyph">😊</span></button>`

const replyBox = (top: Reply) => {
  const busy = feedUi.busy.has(top.id)
  return html`
  <form class="stack" @submit=${answer}>
    <div class="field">
      <label for="replyInline">Your reply to ${nameOf(top.authorId)}</label>
      <textarea
        id="replyInline"
        rows="2"
        maxlength="3000"
        placeholder="Write a reply…"
        .value=${live(state.replyDraft)}
        ?readonly=${busy}
      ></textarea>
    </div>
    <p class="err-line" role="alert">${writing.replyError}</p>
    <div class="actions">
      ${emoji('replyInline')}<span class="push"></span>
      <button class="btn" type="button" data-reply-cancel ?disabled=${busy}>Cancel</button>
      <button class="btn primary" type="submit" ?disabled=${busy}>${busy ? 'Posting…' : 'Reply'}</button>
    </div>
  </form>`
}

const commentForm = (post: Thread) => {
  const busy = feedUi.busy.has(post.id)
  return html`
  <form id="replyForm" class="stack" @submit=${comment}>
    <div class="field">
      <label for="reply-body">Add a comment</label>
      <textarea
        id="reply-body"
        rows="3"
        maxlength="3000"
        placeholder="Write a comment…"
        .value=${live(feedUi.drafts.get(post.id) ?? '')}
        ?readonly=${busy}
      ></textarea>
    </div>
    ${photos.thumbs({ locked: busy })}
    <p id="replyErr" class="err-line" role="alert">${writing.error}</p>
    <div class="row-of">
      <label class="btn">
        ${icon('photo')}Add photo
        <input id="reply-photos" class="sr" type="file" accept=${PHOTOS} multiple @change=${choosePhotos} />
      </label>
      ${emoji('reply-body')}
      <button id="submitReply" class="btn primary push" type="submit" ?disabled=${busy}>
        ${busy ? (photos.count ? 'Uploading…' : 'Posting…') : 'Post comment'}
      </button>
    </div>
  </form>`
}

const invitation = () => html`
  <div class="stack">
    <h3>Join the conversation</h3>
    ${
      state.session
        ? html`<p>Finish your quick registration to comment.</p>
            <div><button class="btn primary" type="button" data-action="me">Finish registering</button></div>`
        : html`<p>Sign in to comment, like and share photos.</p>
            <div><button class="btn primary" type="button" data-action="me">Sign in to comment</button></div>`
    }
  </div>`
