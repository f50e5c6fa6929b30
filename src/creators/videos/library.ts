import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { renderPlace } from '../../core/page/frame'
import { isMine } from '../../core/people/people'
import { profileComplete } from '../../core/people/rights'
import { face } from '../../core/people/who'
import { state } from '../../core/state'
import { failed } from '../../ui/failed'
import { choice } from '../../ui/field'
import { icon } from '../../ui/icon'
import { keepsRoom } from '../../ui/kept-room'
import { promoBar } from './challenges'
import { type Feed, findVideos, PAGE, readFeed } from './data'
import { dropPicture, films, hasPicture, savesData, takePicture } from './player'
import { emptyList, here, hold, known, type List, readInto, videosOf } from './record'
import { CATEGORIES, categoryName, lengthOf, postedOn, shortCount, titleOf, type Video } from './rules'
import { CHART, FLAG, PLAY, plusUpload, uploadSign, verified } from './signs'

// The library: the feeds and the search, with a card for each video.

const feed = () => known.feeds[here.feed]

export async function loadFeed(name: Feed, more = false): Promise<void> {
  const list = known.feeds[name]
  if (list.isLoading) return
  const held = more ? (list.ids ?? []) : []
  const reading = readInto(list, readFeed(name, videosOf(held)), (rows) => {
    list.isAtEnd = rows.length < PAGE
    list.ids = [...new Set([...held, ...hold(rows)])]
  })
  // The first page is asked for while the place is being drawn.
  queueMicrotask(renderPlace)
  await reading
  renderPlace()
}

export async function search(text: string, category: string): Promise<void> {
  const list = { ...emptyList(), text, category }
  Object.assign(here, { view: 'feed', feed: 'foryou', watched: null })
  known.search = list
  const reading = readInto(list, findVideos(text, category), (rows) => {
    list.ids = hold(rows)
  })
  renderPlace()
  await reading
  renderPlace()
}

export function showFeed(name: Feed): void {
  known.search = null
  // A creator may have accepted a follower since, or somebody published the first video.
  if (!known.feeds[name].ids?.length) known.feeds[name] = emptyList()
  Object.assign(here, { view: 'feed', feed: name, watched: null })
  renderPlace()
}

export const loadMore = () => loadFeed(here.feed, true)

// ---- What is shown

export function libraryView() {
  const { search: sought } = known
  const isFiltered = Boolean(sought?.text || sought?.category)
  if (!sought && !feed().ids && !feed().isLoading && !feed().problem) void loadFeed(here.feed)
  return html`${header(
    choice({
      name: 'category',
      id: 'vtSimpleCategory',
      label: 'Video type',
      value: sought?.category ?? '',
      options: [['', 'All videos'], ...CATEGORIES],
      chosen: (category) => search(known.search?.text ?? '', category),
    }),
  )}
    ${
      here.feed === 'foryou' && !isFiltered
        ? html`<div ${keepsRoom('videos-week', innerWidth < 480 ? 48 : 36)}><div>${promoBar()}</div></div>`
        : nothing
    }
    <div class="row-of">
      <h2>${heading()}</h2>
      ${
        isFiltered
          ? html`<button class="btn small push" type="button" data-vt-clear-search>Clear filters</button>`
          : nothing
      }
    </div>
    ${listOf(sought ?? feed(), isFiltered)}`
}

/** `narrow` is what narrows the list down, beside the search. */
export const header = (narrow: unknown = nothing) => html`<div class="vt-head">
  <h1>
    <button class="vt-brand" type="button" data-vt-tab="foryou" aria-label="Arkelo Creators home">
      Arkelo Creators${icon(PLAY)}
    </button>
  </h1>
  <button class="btn primary" type="button" data-vt-upload>${plusUpload}Upload video</button>
  <details class="vt-more" @click=${closeMenu} @focusout=${closeMenu}>
    <summary class="btn">More</summary>
    <div class="drop">
      ${
        profileComplete()
          ? html`<button class="mobile-menu-item" type="button" data-vt-dash>${icon(CHART)}My videos</button>`
          : nothing
      }
      <button class="mobile-menu-item" type="button" data-vt-hub>${icon('members')}Find creators</button>
      <button class="mobile-menu-item" type="button" data-vt-tab="following">Following</button>
      <button class="mobile-menu-item" type="button" data-vt-tab="trending">Popular videos</button>
      <button class="mobile-menu-item" type="button" data-vt-ds>Data saver: ${savesData() ? 'on' : 'off'}</button>
      ${
        state.isModerator
          ? html`<button class="mobile-menu-item" type="button" data-vt-mod>${icon(FLAG)}Moderation</button>`
          : nothing
      }
    </div>
  </details>
  <form class="vt-search" role="search" data-vt-library-search @submit=${submitSearch}>
    <input
      id="vtVideoSearch"
      type="search"
      maxlength="100"
      placeholder="Find a video…"
      aria-label="Search videos"
      .value=${known.search?.text ?? ''}
    />
    <button class="icon-btn" type="submit" aria-label="Search videos">${icon('search')}</button>
  </form>
  ${narrow}
</div>`

/** A menu closes once something in it was tapped, or the focus has gone elsewhere. */
function closeMenu({
  type,
  target,
  currentTarget,
  relatedTarget,
}: Event & { relatedTarget?: EventTarget | null }): void {
  const menu = currentTarget as HTMLDetailsElement
  const isTapped = type === 'click' && (target as Element).closest('.drop')
  const hasLeft = type === 'focusout' && relatedTarget && !menu.contains(relatedTarget as Node)
  if (isTapped || hasLeft) menu.open = false
}

function submitSearch(event: Event): void {
  event.preventDefault()
  const field = (event.target as HTMLFormElement).querySelector('input')!
  field.blur()
  void search(field.value.trim(), known.search?.category ?? '')
}

const HEADINGS: Record<Feed, string> = {
  foryou: 'Latest videos',
  following: 'From creators you follow',
  trending: 'Popular videos',
}

function heading(): string {
  const { text, category } = known.search ?? {}
  if (text) return 'Search results'
  return category ? categoryName(category, 'Videos') : HEADINGS[here.feed]
}

function listOf(list: List, isFiltered: boolean) {
  const videos = videosOf(list.ids ?? [])
  const failure = list.problem ? failed(list.problem, again) : nothing
  if (!list.ids) return list.problem ? failure : html`<p class="loading" role="status">Loading videos…</p>`
  // All that had come may have been deleted since.
  if (!videos.length && (list.isAtEnd || list === known.search)) return nothingHere(isFiltered)
  return html`${cards(videos)}${failure}${list.problem ? nothing : endOf(list)}`
}

const again = () =>
  known.search ? search(known.search.text, known.search.category) : loadFeed(here.feed, Boolean(feed().ids))

function endOf(list: List) {
  if (list === known.search) {
    return html`<p class="soft">
      Showing up to 24 matching videos. Refine your search for more specific results.
    </p>`
  }
  return list.isAtEnd
    ? html`<p class="soft">You’re all caught up.</p>`
    : html`<button class="btn vt-on" type="button" data-vt-load-more ?disabled=${list.isLoading}>
        ${icon('play')}${list.isLoading ? 'Loading videos…' : 'Load more videos'}
      </button>`
}

const nothingHere = (isFiltered: boolean) => html`<div class="empty">
  <b>${isFiltered ? 'No matching videos' : 'No videos here yet'}</b>
  <p>
    ${
      isFiltered
        ? 'Try another title or choose a different category.'
        : here.feed === 'following'
          ? 'Follow creators to see their latest videos here.'
          : 'Share an original video with your community.'
    }
  </p>
  <button class="btn" type="button" data-vt-upload>${uploadSign}Upload a video</button>
</div>`

// ---- Cards

export const cards = (videos: Video[]) =>
  html`<div class="vt-cards">${repeat(videos, ({ id }) => id, card)}</div>`

function card(video: Video) {
  // Its address comes along with those of the pictures, and the film begins a question sooner.
  films.of(video.storage_path)
  const title = titleOf(video.caption)
  // A voice that asks for what it reads there finds it.
  const label = hasPicture(video.thumb_path) ? `Watch ${title}` : `Watch ${title}, ${kindOf(video)}`
  const name = video.creator_name || 'Community creator'
  const posted = postedOn(video.created_at)
  return html`<article class="vt-card">
    <div class="vt-thumb">
      <button type="button" data-vt-open=${video.id} aria-label=${label}>${thumb(video, title)}</button>
      <span class="vt-length">${lengthOf(video.duration_secs)}</span>
      ${video.promoted ? html`<span class="tag wait">Promoted</span>` : nothing}
    </div>
    <button class="avatar" type="button" data-vt-creator=${video.creator_id} aria-label="View ${video.creator_name || 'creator'} channel">
      ${face(video.creator_id)}
    </button>
    <div class="vt-words">
      <button class="vt-title" type="button" data-vt-open=${video.id}>${title}</button>
      <button class="vt-name" type="button" data-vt-creator=${video.creator_id}>
        ${name}${video.creator_verified ? verified : nothing}
      </button>
      <small>${shortCount(video.views_count)} views${posted ? ` · ${posted}` : ''}</small>
    </div>
    ${deleteButton(video)}
  </article>`
}

const kindOf = ({ category }: Video) => categoryName(category, 'Arkelo video')

export function thumb(video: Video, title: string) {
  const { thumb_path: path } = video
  const address = films.of(path)
  const isThere = hasPicture(path)
  return html`${
    isThere ? nothing : html`<span class="vt-blank" aria-hidden="true">${icon('play')}${kindOf(video)}</span>`
  }${
    address
      ? html`<img
          class=${isThere ? '' : 'waits'}
          src=${address}
          alt=${title}
          loading="lazy"
          @load=${() => takePicture(path!)}
          @error=${() => dropPicture(path!)}
        />`
      : nothing
  }`
}

/** For the creator, and for moderators. */
export const deleteButton = ({ id, creator_id }: Pick<Video, 'id' | 'creator_id'>) =>
  (isMine(creator_id) && profileComplete()) || state.isModerator
    ? html`<button class="btn small danger" type="button" data-vt-delete=${id} aria-label="Delete video" title="Delete video">
        ${icon('delete')}Delete
      </button>`
    : nothing
