import { html, nothing } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { playerOf } from '../../core/backend/config'
import { CAT } from '../../core/backend/vocabulary'
import { closeTalk } from '../../core/comments/comments'
import { added } from '../../core/features/features'
import { titleOf } from '../../core/features/places'
import { placeBehind } from '../../core/page/actions'
import { isMine, profileOf } from '../../core/people/people'
import { hasProfile } from '../../core/people/rights'
import { who } from '../../core/people/who'
import { likeCount, postNamed } from '../../core/posts/forum'
import { state, type Thread } from '../../core/state'
import { byId } from '../../ui/draw'
import { icon } from '../../ui/icon'
import { linkify } from '../../ui/links'
import { timeAgo } from '../../ui/time-ago'
import { counted, repostButton } from '../card'
import { postTalk } from '../comments'
import { drawPosts } from '../draw-posts'
import { gallery } from '../media/gallery'
import { postLocation } from '../place'
import { linkedVideos } from '../rules'
import { socialLine } from '../social/line'
import { feedSession } from '../under-way'
import { talk } from './talk'
import './thread.css'
import { showTold } from './told-comment'
import { confirmation, isAsked, setStatus } from './tools'

/** The page of one post: all of it, every comment, and the form for a new one. */
export function renderThread(): void {
  if (state.view !== 'thread') {
    shown = null
    return
  }
  feedSession()
  const post = state.open ? postNamed(state.open) : null
  // What went wrong at the last visit is no news any more.
  if (post && shown !== post.id) closeTalk(postTalk, post.id)
  // Another post gets a page of its own: nothing begun or playing passes over to it.
  drawPosts(byId('threadView')!, html`${back()}${post ? keyed(post.id, page(post)) : missing(post)}`)
  if (post && shown !== post.id) readOnFromTitle()
  shown = post?.id ?? null
  showTold()
}
let shown: string | null = null

/** What was tapped has gone with its view; whoever uses keys or a screen reader goes on from here. */
function readOnFromTitle(): void {
  const before = document.activeElement
  const isLost = before === document.body || before?.closest('[hidden]')
  if (isLost && navigator.userActivation?.hasBeenActive) byId('postTitle')?.focus({ preventScroll: true })
}

function back() {
  return html`<div class="view-head">
    <button class="btn plain back" type="button" data-action="back"
      >← ${titleOf(placeBehind() ?? {}) ?? 'All posts'}</button
    >
  </div>`
}

const missing = (post: null | undefined) =>
  post === null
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
    ${content(post)}${socialLine(post)}${actions(post)}${more(post)}${moderation(post)}${added(
      'report',
      'thread',
      post.id,
    )}${
      isAsked('thread', post.id)
        ? confirmation(
            'Delete this post, its photos, video and all its comments? This cannot be undone.',
            html`<button class="btn danger primary" type="button" data-action="delete-thread">Delete post</button>`,
          )
        : nothing
    }
  </article>
  <section id="postTalk" class="card th-talk" aria-label="Comments">${talk(post.id)}</section>`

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
  status === 'visible' ? nothing : html`<p class="notice">${NOTES[status][state.isModerator ? 0 : 1]}</p>`

const written = ({ authorId, createdAt }: Thread) => {
  const area = profileOf(authorId)?.area
  return html`${area ? `${area} · ` : ''}${timeAgo(createdAt)}${isMine(authorId) ? html` <span class="tag">You</span>` : nothing}`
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
          src=${playerOf(video.youtube)}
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
      hasProfile() && !isMine(post.authorId)
        ? html`<button class="btn plain small push" type="button" data-action="report-open" data-type="thread" data-id=${post.id}>
            Report
          </button>`
        : nothing
    }${isMine(post.authorId) && !state.isModerator ? deletePost : nothing}
  </div>`

const deletePost = html`<button class="btn plain small push" type="button" data-action="ask-delete-thread">Delete post</button>`

const moderation = (post: Thread) =>
  state.isModerator
    ? html`<div class="mod">
        <b>Moderators</b>${setStatus('thread', post.id, post.status)}
        <button class="btn small" type="button" data-action="pin">${post.pinned ? 'Unpin' : 'Pin to top'}</button>
        <button class="btn small danger" type="button" data-action="ask-delete-thread">Delete post</button>
      </div>`
    : nothing
