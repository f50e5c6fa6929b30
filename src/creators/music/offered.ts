import { render } from 'lit-html'
import { go, renderPlace } from '../../core/page/frame'
import { state } from '../../core/state'
import { expose } from '../../ui/expose'
import { openReviews } from './artist-review'
import { openArtist, startUpload } from './artists'
import { loadMyself } from './library'
import { stop } from './player'
import { isSiteOwner, mayUpload, music } from './record'
import { artistButtons } from './view'

// What others may call of Viveverove.

const TavroViveverove = {
  sync: (): void => void (state.view === 'viveverove' && renderPlace()),
  /** Ends what plays, and closes the player. */
  stop,
  /** The form for who may publish; everybody else learns how to ask. */
  openUpload: startUpload,
}

/** For moderators, who need no approval. */
export async function uploadDirectly(): Promise<void> {
  if (!state.isModerator)
    throw new Error('Confirm your moderator access with two-step login to upload directly.')
  if (state.view !== 'viveverove') go('viveverove')
  await startUpload()
}

/** The member as an artist, as the page knows it since the last `load`. */
const TavroArtists = {
  load: async (): Promise<void> => void (state.session && (await loadMyself())),
  /** Whether the member may publish now. */
  async check(): Promise<boolean> {
    await TavroArtists.load()
    return state.session !== null && mayUpload()
  },
  open: openArtist,
  openReviews,
  openUpload: uploadDirectly,
  /** The buttons over the library, as markup. */
  button(): string {
    const buttons = document.createElement('div')
    render(artistButtons(), buttons)
    return buttons.innerHTML.replace(/<!--.*?-->/g, '').trim()
  },
  name: () => music.artist?.artist_name ?? '',
  isOwner: isSiteOwner,
  canDirectUpload: () => state.isModerator,
}

declare global {
  interface Window {
    TavroViveverove: typeof TavroViveverove
    TavroArtists: typeof TavroArtists
  }
}
expose('TavroViveverove', TavroViveverove)
expose('TavroArtists', TavroArtists)
