import { html } from 'lit-html'
import type { Feature } from '../core/features/feature'
import './comments'
import { community } from './community'
import { closeComposer, draft, hideComposer } from './composer/composer'
import { listenForChatEmoji } from './emoji/chat-emoji'
import { listenForEmoji } from './emoji/emoji'
import { closeLightbox, openLightbox } from './media/lightbox'
import { TavroMembers } from './members/members'
import './menu'
import './post-actions'
import { openPostShare } from './share'
import { followsBox } from './social/follows-box'
import './social/social'
import { renderThread } from './thread/thread'

listenForEmoji()
listenForChatEmoji()

const composer = html`<section id="composer" data-panel class="panel read" aria-label="New post" hidden></section>`

/** The rest of the feed: nothing here is needed before the first post shows. */
export default {
  draw: { thread: renderThread },
  leave: { thread: renderThread },
  taps: {
    compose: community.composeUpdate,
    'data-feed-share': openPostShare,
    'data-photo': openLightbox,
    'close-lightbox': closeLightbox,
    'data-member-profile': TavroMembers.open,
    'data-members-directory': TavroMembers.directory,
  },
  adds: { panels: () => composer, me: [20, followsBox] },
  close: hideComposer,
  signedOut: closeComposer,
  busy() {
    const { body, media } = draft()
    return Boolean(body.trim() || media)
  },
  community,
} satisfies Feature
