import { html } from 'lit-html'
import type { Feature } from '../../core/features/feature'
import { go, render } from '../../core/page/frame'
import { state } from '../../core/state'
import { isId } from '../../lib/ids'
import { draw } from '../../ui/draw'
import { during } from '../../ui/during'
import { release } from '../../ui/player'
import { bookmark, follow, like, remove, report, share, tip } from './actions'
import { forgetWeek, newChallenge, openChallenge, openPromotion } from './challenges'
import { channelView, hubView, openChannel, showHub } from './channel'
import { dashboardView, forgetTyped, openDashboard, switchBankForm } from './dashboard'
import type { Feed } from './data'
import { deskView, forgetDesk, loadDesk, moderateReported, openDesk, payOut } from './desk'
import { libraryView, loadFeed, loadMore, showFeed } from './library'
import './offered'
import { switchSaver, viewed } from './player'
import { forgetAll, goOnReading, here, known, renewOld } from './record'
import { forgetStanding, loadStanding, standingNotice } from './standing'
import { closeStudio, goOnWithFilm, isSending, openStudio } from './studio'
import { openComments, redrawComments } from './talk'
import './videos.css'
import { leaveWatching, watch, watchView } from './watch'

// Arkelo Creators: the town's short videos. Members watch, search and follow; creators publish after a review, and earn.

const VIEWS = {
  feed: () => (here.watched ? watchView(here.watched) : libraryView()),
  hub: hubView,
  creator: channelView,
  dashboard: dashboardView,
  desk: deskView,
}

function drawVideos(section: HTMLElement): void {
  // The right to it may have ended.
  if (here.view === 'desk' && !state.isModerator) here.view = 'feed'
  const films = [...section.querySelectorAll('video')]
  draw(
    section,
    html`<div class="stack vt">
      ${standingNotice()}
      <nav aria-label="Return to Tavro">
        <button class="btn plain back" type="button" data-action="home">
          <span>← Back to home<span class="vt-unseen">page</span></span>
        </button>
      </nav>
      ${VIEWS[here.view]()}
    </div>`,
  )
  for (const film of films) if (!film.isConnected) release(film)
  redrawComments()
}

function enter(id: string | null): void {
  // Who wants to upload is told when it cannot be read.
  loadStanding().catch(() => {})
  void goOnWithFilm()
  // Where notices about a creator's own videos and money lead.
  if (id === 'mine') return void openDashboard()
  if (!id) return void RENEW[here.view]?.()
  if (isId(id)) void watch(id.toLowerCase())
  else backToFeed()
}

/** Whoever comes back reads what has become of it meanwhile. */
const RENEW: { [view in typeof here.view]?: () => unknown } = {
  feed: () => here.watched === null && renewOld(),
  dashboard: openDashboard,
  desk: loadDesk,
}

/** A film that nobody sees would go on loading. */
function rest(): void {
  for (const film of document.querySelectorAll<HTMLVideoElement>('#vantuView video')) film.pause()
}

function backToFeed(): void {
  Object.assign(here, { view: 'feed', watched: null })
  known.channel = null
  state.open = null
  render()
  goOnReading()
}

export default {
  draw: { vantu: drawVideos },
  enter: { vantu: enter },
  leave: { vantu: rest },
  taps: {
    // From the menu it begins at the start.
    vantu() {
      Object.assign(here, { view: 'feed', watched: null })
      go('vantu')
    },
    'creators-desk': openDesk,
    'data-vt-delete': remove,
    'data-vt-hub': showHub,
    'data-vt-watch': backToFeed,
    'data-vt-more-creators': () => loadFeed('foryou', Boolean(known.feeds.foryou.ids)),
    'data-vt-tab': (feed) => showFeed(feed as Feed),
    'data-vt-clear-search': () => showFeed(here.feed),
    'data-vt-load-more': loadMore,
    'data-vt-dash': openDashboard,
    'data-vt-challenge': openChallenge,
    'data-vt-newchallenge': newChallenge,
    // "Browse videos" leads to the library, also from where a creator's videos were chosen.
    'data-vt-allvideos': (to) => (to ? backToFeed() : leaveWatching()),
    'data-vt-tip': tip,
    'data-vt-promote': openPromotion,
    'data-vt-bank': switchBankForm,
    'data-vt-wd-action': payOut,
    'data-vt-ds': switchSaver,
    // Whether the member may upload is asked first.
    'data-vt-upload': (_, button) => during(button, openStudio()),
    'data-vt-like': like,
    'data-vt-bookmark': bookmark,
    'data-vt-follow': follow,
    'data-vt-share': share,
    'data-vt-report': report,
    'data-vt-comments': openComments,
    'data-vt-mod': openDesk,
    'data-vt-mod-action': moderateReported,
    'data-vt-creator': openChannel,
    'data-vt-open': watch,
    'data-vt-back': backToFeed,
  },
  back() {
    if (!here.watched && here.view === 'feed') return false
    if (here.view === 'feed') leaveWatching()
    else backToFeed()
    return true
  },
  busy: isSending,
  signedOut() {
    forgetAll()
    forgetDesk()
    forgetStanding()
    forgetTyped()
    forgetWeek()
    closeStudio()
    viewed.clear()
  },
} satisfies Feature
