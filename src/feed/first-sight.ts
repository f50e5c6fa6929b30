import { html, nothing } from 'lit-html'
import { CAT } from '../core/backend/vocabulary'
import type { Feature } from '../core/features/feature'
import { renderPlace } from '../core/page/frame'
import { state } from '../core/state'
import { MINUTE } from '../lib/time'
import { draw, show } from '../ui/draw'
import { poll } from '../ui/poll'
import { renderBento } from './board'
import './feed.css'
import { toggleLike } from './like'
import { renderList, sortBy } from './list'
import { listenForClips } from './media/clips'
import { watchPhotosAndKeys } from './media/frames'
import { turnGallery, watchShapes } from './media/gallery'
import { keepPictureTaps } from './members/early'

/**
 * What a member reads first, and what everybody therefore loads at once: the home board and the post list, with what is
 * tapped most on a card. The post page, sharing, follows, profiles and the rest come with `feed.ts`.
 */
function drawPostsView(section: HTMLElement): void {
  draw(section, frame)
  renderIntro()
  renderBento()
  renderList()
}

const frame = html`<div id="intro" class="view-head read" hidden></div>
  <div id="bentoHome" role="group" aria-label="Your Tavro home"></div>
  <div id="threadList" class="read" hidden></div>`

const ALL_POSTS = {
  name: 'All posts',
  blurb: 'Every post from the community, with the newest activity first.',
}

function renderIntro(): void {
  const category = state.cat === 'all' ? ALL_POSTS : CAT[state.cat]
  if (!show('intro', Boolean(category))) return
  draw(
    'intro',
    html`<h1>${category!.name}</h1>
      <p>${category!.blurb}</p>
      ${
        state.cat === 'discussion'
          ? html`<div><button class="btn primary" type="button" data-action="compose">Post your story</button></div>`
          : nothing
      }`,
  )
}

// "5m ago" grows old, and a page that was away has missed something.
poll(renderPlace, MINUTE)
listenForClips()
watchShapes()
watchPhotosAndKeys()
keepPictureTaps()

const POSTS = ['home', 'posts', 'discussion', 'shoutouts', 'challenges']
const everywhere = <Work>(work: Work) => Object.fromEntries(POSTS.map((name) => [name, work]))

export default {
  draw: everywhere(drawPostsView),
  leave: everywhere(renderBento),
  taps: {
    'data-sort': (sort) => sortBy(sort as typeof state.sort),
    'data-feed-like': toggleLike,
    'data-gallery-step': (_, control) => turnGallery(control),
  },
} satisfies Feature
