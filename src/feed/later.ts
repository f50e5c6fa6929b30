import { parts } from '../core/parts'
import { state } from '../core/state'
import { listenForChatEmoji } from './emoji/chat-emoji'
import { listenForEmoji } from './emoji/emoji'
import './comments'
import { toggleLike } from './like'
import { closeLightbox, openLightbox } from './media/lightbox'
import './members/members'
import './menu'
import { openPostShare } from './share'
import './social/social'
import { TAPS } from './taps'
import { renderThread } from './thread/thread'

/** The rest of the feed: nothing here is needed before the first post shows. */
Object.assign(parts, {
  renderThread,
  openLightbox,
  closeLightbox,
  likeOpenPost: () => void toggleLike(state.open!),
  shareOpenPost: (control: HTMLElement) => openPostShare(state.open!, control),
})
TAPS.feedShare = openPostShare
listenForEmoji()
listenForChatEmoji()
// A shared link opens a post before this has arrived.
renderThread()
