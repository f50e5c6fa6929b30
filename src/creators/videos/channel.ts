import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { renderPlace } from '../../core/page/frame'
import { isMine } from '../../core/people/people'
import { profileComplete } from '../../core/people/rights'
import { face } from '../../core/people/who'
import { mentions } from '../../lib/text'
import { failed } from '../../ui/failed'
import { icon } from '../../ui/icon'
import { readChannel } from './data'
import { cards, loadFeed } from './library'
import { type Channel, emptyList, hold, known, readInto, show, videosOf } from './record'
import { categoryName, shortCount, type Video } from './rules'
import { CHART, uploadSign, verified } from './signs'
import { followButton } from './watch'

// The creators behind the videos: a showcase of those who published lately, and the channel of each.

// ---- The showcase

let sought = ''

export function showHub(): void {
  sought = ''
  show({ view: 'hub' })
  known.feeds.foryou.problem = ''
  renderPlace()
}

export function hubView() {
  const { foryou, following, trending } = known.feeds
  if (!foryou.ids && !foryou.isLoading && !foryou.problem) void loadFeed('foryou')
  const { isLoading } = foryou
  const ids = [foryou, following, trending].flatMap(({ ids }) => ids ?? [])
  const seen = new Map<string, Video>()
  for (const video of videosOf([...ids, known.watchedLast ?? ''])) {
    if (video.status === 'published') seen.set(video.creator_id, video)
  }
  const creators = [...seen.values()]
  const shown = creators.filter(({ creator_name }) => mentions([creator_name], sought))
  return html`<div class="view-head">
      <p class="kicker">MADE BY OUR PEOPLE</p>
      <h1>Arkelo Creators</h1>
      <p>
        Meet the storytellers, entertainers and creative voices sharing their work with our community.
      </p>
      <div class="row-of">
        <button class="btn" type="button" data-vt-watch>Watch videos</button>
        <button class="btn" type="button" data-vt-upload>${uploadSign}Share your work</button>
        ${profileComplete() ? html`<button class="btn" type="button" data-vt-dash>${icon(CHART)}My creator dashboard</button>` : nothing}
      </div>
    </div>
    <div class="field">
      <label for="vtCreatorSearch">Find a featured creator</label>
      <input id="vtCreatorSearch" type="search" placeholder="Search by name" data-vt-search .value=${sought} @input=${seek} />
      <small>
        Creators shown here have recently published videos. This is a growing showcase, not a complete directory or a ranking.
      </small>
    </div>
    <div class="vt-creators">${repeat(shown, ({ creator_id }) => creator_id, creatorCard)}</div>
    ${foryou.problem ? failed(foryou.problem, () => loadFeed('foryou', Boolean(foryou.ids))) : nothing}
    <p class="status" role="status">
      ${
        isLoading
          ? 'Loading creators…'
          : !creators.length && foryou.ids
            ? 'No published creator videos yet. Share your first original video to help build this showcase.'
            : ''
      }
    </p>
    <p class="status" role="status" data-vt-no-match>
      ${creators.length && !shown.length ? 'No featured creators match that name.' : ''}
    </p>
    <div class="row-of">
      ${
        foryou.isAtEnd || isLoading
          ? nothing
          : html`<button class="btn" type="button" data-vt-more-creators>Discover more creators</button>`
      }
      <button class="btn plain" type="button" data-vt-watch>Explore the video feed →</button>
    </div>`
}

function seek({ target }: Event): void {
  sought = (target as HTMLInputElement).value
  renderPlace()
}

const creatorCard = (
  video: Video,
) => html`<article class="card vt-creator" data-creator-name=${video.creator_name}>
  ${face(video.creator_id)}
  <div>
    <b>${video.creator_name || 'Creator'}</b>${
      video.creator_verified
        ? html` <span class="verified" role="img" aria-label="Verified creator">${icon('verified')}</span>`
        : nothing
    }
    <small>${categoryName(video.category, 'Community creator')}</small>
  </div>
  <button class="btn small" type="button" data-vt-creator=${video.creator_id}>View creator & work</button>
</article>`

// ---- A channel

export async function openChannel(id: string): Promise<void> {
  const channel: Channel = { ...emptyList(), id }
  known.channel = channel
  show({ view: 'creator' })
  const reading = readInto(channel, readChannel(id), ({ creator, videos }) => {
    channel.creator = creator
    channel.ids = hold(videos)
  })
  renderPlace()
  await reading
  renderPlace()
}

export const backButton = () =>
  html`<button class="btn plain back" type="button" data-vt-back>← Back to videos</button>`

export function channelView() {
  const { channel } = known
  if (!channel) return nothing
  const { id, ids, creator, isLoading, problem } = channel
  if (problem) {
    return html`<div class="view-head">${backButton()}<h1>Creator</h1></div>
      ${failed(problem, () => openChannel(id))}`
  }
  if (!creator) {
    return html`<div class="view-head">${backButton()}<h1>Creator</h1></div>
      ${isLoading ? html`<p class="loading" role="status">Loading…</p>` : html`<p class="card">This creator is no longer here.</p>`}`
  }
  const videos = videosOf(ids ?? [])
  const figure = (n: number, label: string) =>
    html`<div><b>${shortCount(n)}</b> <small>${label}</small></div>`
  return html`<div class="view-head">${backButton()}<h1>Creator profile</h1></div>
    <div class="card vt-profile">
      ${face(id)}
      <h2>${creator.creator_name}${creator.creator_verified ? verified : nothing}</h2>
      <div class="vt-figures">
        ${figure(creator.videos_count, 'Videos')}${figure(creator.followers_count, 'Followers')}${figure(creator.total_views, 'Views')}
      </div>
      ${isMine(id) ? html`<p>This is you.</p>` : followButton(id, creator.following)}
    </div>
    ${videos.length ? cards(videos) : html`<p class="card">No videos yet.</p>`}`
}
