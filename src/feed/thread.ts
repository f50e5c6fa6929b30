import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { keyed } from 'lit-html/directives/keyed.js'
import { live } from 'lit-html/directives/live.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { parts } from '../core/parts'
import { isMine, likeCount, nameOf, repliesTo } from '../core/people'
import { PHOTOS } from '../core/picker'
import { canModerate, isRegistered } from '../core/rights'
import { type Reply, state, type Thread } from '../core/state'
import { CAT } from '../core/vocabulary'
import { count } from '../lib/text'
import { when } from '../lib/time'
import { byId } from '../ui/draw'
import { icon } from '../ui/icon'
import { linkify } from '../ui/links'
import { counted, repostButton } from './card'
import { drawPosts } from './draw-posts'
import { shownByAll } from './fresh'
import { gallery } from './media/gallery'
import { postLocation } from './place'
import { linkedVideos } from './rules'
import { socialLine } from './social/line'
import './thread.css'
import { answer, choosePhotos, comment, photos, startPage, writing } from './thread-writing'
import { feedSession, feedUi } from './under-way'
import { face, nameLine, statusTag, who } from './who'

/** The page of one post: all of it, every comment, and the form for a new one. */
export function renderThread(): void {
  if (state.view !== 'thread') {
    shown = null
    return
  }
  feedSession()
  startPage(state.open)
  const post = state.threads.find((one) => one.id === state.open)
  // Another post gets a page of its own: nothing begun or playing passes over to it.
  drawPosts(byId('threadView')!, html`${back}${post ? keyed(post.id, page(post)) : missing()}`)
  if (post && shown !== post.id) readOnFromTitle()
  shown = post?.id ?? null
}
let shown: string | null = null

/** What was tapped has gone with its view; whoever uses keys or a screen reader goes on from here. */
function readOnFromTitle(): void {
  const before = document.activeElement
  const isLost = before === document.body || before?.closest('[hidden]')
  if (isLost && navigator.userActivation?.hasBeenActive) byId('postTitle')?.focus({ preventScroll: true })
}

const back = html`<div class="view-head">
  <button class="btn plain back" type="button" data-action="back">← All posts</button>
</div>`

const missing = () =>
  state.status === 'ready'
    ? html`<div class="card empty">
        <h1>This post was removed</h1>
        <p>It may have been deleted by its author or a moderator.</p>
      </div>`
    : html`<p class="card loading" role="status">Loading…</p>`

const page = (post: Thread) => html`
  <article class="th-post edge" data-feed-post=${post.id}>
    ${statusNote(post)}
    <p class="row-of">
      ${post.pinned ? html`<span class="tag wait">Pinned</span>` : nothing}
      <span class="chip ${post.category}">${CAT[post.category]?.name ?? 'Daily Update'}</span>
    </p>
    <h1 id="postTitle" tabindex="-1">${post.title}</h1>
    <div class="who">${who(post.authorId, written(post), true)}</div>
    ${content(post)}${socialLine(post)}${actions(post)}${more(post)}${moderation(post)}${
      parts.reportBox?.('thread', post.id) ?? nothing
    }${
      isAsked('thread', post.id)
        ? confirmation(
            'Delete this post, its photos, video and all its comments? This cannot be undone.',
            html`<button class="btn danger primary" type="button" data-action="delete-thread">Delete post</button>`,
          )
        : nothing
    }
  </article>
  <section class="card th-talk" aria-label="Comments">${talk(post)}</section>`

// ---- The post

const NOTES = {
  held: [
    'This post contains words or details the filter flagged. Approve it to make it public, or hide it.',
    'Your post is waiting for a moderator to check it. Only you can see it for now.',
  ],
  hidden: [
    'This post is hidden. Only you, its author and other moderators can see it.',
    'A moderator has hidden this post. Only you can see it.',
  ],
} as const

const statusNote = ({ status }: Thread) =>
  status === 'visible' ? nothing : html`<p class="notice">${NOTES[status][state.isOwner ? 0 : 1]}</p>`

const written = ({ authorId, createdAt }: Thread) => {
  const area = state.people.get(authorId)?.area
  return html`${area ? `${area} · ` : ''}${when(createdAt)}${isMine(authorId) ? html` <span class="tag">You</span>` : nothing}`
}

function content({ body, images }: Thread) {
  const { body: text, html: place } = postLocation(body)
  return html`${text ? html`<p class="prewrap">${linkify(text)}</p>` : nothing}${place}${dailyVideos(body)}${gallery(images)}`
}

/** Players for the videos that a post's text links to. */
const dailyVideos = (body: string) =>
  linkedVideos(body).map((video) =>
    'file' in video
      ? html`<video class="th-video edge-in" src=${video.file} controls playsinline preload="metadata" aria-label="Daily Update video"></video>`
      : html`<iframe
          class="th-video edge-in"
          src="https://www.youtube-nocookie.com/embed/${video.youtube}"
          title="Daily Update video"
          loading="lazy"
          allow="encrypted-media; picture-in-picture; fullscreen"
          allowfullscreen
          referrerpolicy="strict-origin-when-cross-origin"
        ></iframe>`,
  )

function actions(post: Thread) {
  const liked = state.myLikes.has(post.id)
  return html`<div class="acts edge-in" role="group" aria-label="Post actions">
    <button class="like" type="button" data-action="like" aria-pressed=${liked}>
      ${icon('like')}<span>${counted(liked ? 'Liked' : 'Like', likeCount(post.id))}</span>
    </button>
    <button type="button" data-action="reply-focus">${icon('comment')}<span>Comment</span></button>
    <button type="button" data-action="share">${icon('share')}<span>Share</span></button>
    ${repostButton(post.id)}
  </div>`
}

const more = (post: Thread) => html`
  <div class="th-more">
    <button class="btn plain small" type="button" data-social-download=${post.id}>Download</button>
    <button class="btn plain small" type="button" data-member-profile=${post.authorId}>View member profile</button>
    ${
      isMine(post.authorId)
        ? html`<button class="btn plain small" type="button" data-edit-update=${post.id}>Edit post</button>`
        : nothing
    }${
      isRegistered() && !isMine(post.authorId)
        ? html`<button class="btn plain small push" type="button" data-action="report-open" data-type="thread" data-id=${post.id}>
            Report
          </button>`
        : nothing
    }${isMine(post.authorId) && !state.isOwner ? deletePost : nothing}
  </div>`

const deletePost = html`<button class="btn plain small push" type="button" data-action="ask-delete-thread">Delete post</button>`

const moderation = (post: Thread) =>
  state.isOwner
    ? html`<div class="mod">
        <b>Moderators</b>${setStatus('thread', post.id, post.status)}
        <button class="btn small" type="button" data-action="pin">${post.pinned ? 'Unpin' : 'Pin to top'}</button>
        <button class="btn small danger" type="button" data-action="ask-delete-thread">Delete post</button>
      </div>`
    : nothing

const setStatus = (type: 'thread' | 'reply', id: string, status: string) => {
  const button = (to: string, label: string) => html`
    <button class="btn small" type="button" data-action="mod-status" data-type=${type} data-id=${id} data-status=${to}>${label}</button>`
  return [
    status === 'held' ? button('visible', 'Approve') : nothing,
    status === 'hidden' ? button('visible', 'Unhide') : button('hidden', 'Hide'),
  ]
}

const isAsked = (type: 'thread' | 'reply', id: string) =>
  state.confirm?.type === type && state.confirm.id === id

const confirmation = (question: string, deletion: unknown) => html`
  <div class="notice err" role="alertdialog" aria-label="Delete">
    <span>${question}</span>
    <div class="actions">
      <button class="btn" type="button" data-action="cancel-confirm">Keep it</button>${deletion}
    </div>
  </div>`

// ---- The comments

function talk(post: Thread) {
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

const replyBox = (top: Reply) => html`
  <form class="stack" @submit=${answer}>
    <div class="field">
      <label for="replyInline">Your reply to ${nameOf(top.authorId)}</label>
      <textarea id="replyInline" rows="2" maxlength="3000" placeholder="Write a reply…" .value=${live(state.replyDraft)}></textarea>
    </div>
    <p class="err-line" role="alert">${writing.replyError}</p>
    <div class="actions">
      ${emoji('replyInline')}<span class="push"></span>
      <button class="btn" type="button" data-reply-cancel>Cancel</button>
      <button class="btn primary" type="submit" ?disabled=${writing.answering}>${writing.answering ? 'Posting…' : 'Reply'}</button>
    </div>
  </form>`

const commentForm = (post: Thread) => html`
  <form id="replyForm" class="stack" @submit=${comment}>
    <div class="field">
      <label for="reply-body">Add a comment</label>
      <textarea
        id="reply-body"
        rows="3"
        maxlength="3000"
        placeholder="Write a comment…"
        .value=${live(feedUi.drafts.get(post.id) ?? '')}
      ></textarea>
    </div>
    ${photos.thumbs({ locked: Boolean(writing.sending) })}
    <p id="replyErr" class="err-line" role="alert">${writing.error}</p>
    <div class="row-of">
      <label class="btn">
        ${icon('photo')}Add photo
        <input id="reply-photos" class="sr" type="file" accept=${PHOTOS} multiple @change=${choosePhotos} />
      </label>
      ${emoji('reply-body')}
      <button id="submitReply" class="btn primary push" type="submit" ?disabled=${Boolean(writing.sending)}>
        ${writing.sending || 'Post comment'}
      </button>
    </div>
  </form>`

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
