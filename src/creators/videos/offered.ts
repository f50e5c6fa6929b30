import { uploadInPieces } from '../../core/backend/upload-in-pieces'
import { renderPlace } from '../../core/page/frame'
import { whenMeKnown } from '../../core/people/rights'
import { state, uid } from '../../core/state'
import { isId } from '../../lib/ids'
import { expose } from '../../ui/expose'
import { toast } from '../../ui/toast'
import { FILMS } from './data'
import { loadReviews, openDesk } from './desk'
import { beginAnew, here, hold, known } from './record'
import { MOST, type Video } from './rules'
import { loadStanding } from './standing'
import { closeStudio, isSending, openStudio } from './studio'
import { watch } from './watch'

// What others may call of Creators.

const isHere = () => state.view === 'vantu'
const redraw = () => isHere() && renderPlace()

const TavroVantu = {
  /** Draws what has changed, and follows an address that names a video. */
  sync(): void {
    const [, video = ''] = location.hash.split('#vantu=')
    if (isHere() && isId(video) && video.toLowerCase() !== here.watched) void watch(video.toLowerCase())
    else redraw()
  },

  /** Feeds and search begin anew. */
  refresh(): void {
    beginAnew()
    redraw()
  },

  async openReviewQueue(): Promise<void> {
    await whenMeKnown()
    if (state.isModerator) openDesk()
    else toast('Use your moderator account with two-step sign-in to review videos.')
  },

  /** Puts a video first, with the addresses of its film and picture where they lie elsewhere. */
  addLocalVideo({
    src,
    thumb,
    ...video
  }: Partial<Video> & { id: string; src?: string; thumb?: string }): void {
    const usual = { caption: '', hashtags: [], creator_id: uid(), creator_name: '', status: 'published' }
    const files = { ...(src && { storage_path: src }), ...(thumb && { thumb_path: thumb }) }
    const [id] = hold([{ ...usual, ...video, ...files } as Video])
    const { foryou } = known.feeds
    if (foryou.ids) foryou.ids = [...new Set([id!, ...foryou.ids])]
    redraw()
  },
}

const TavroVantuUpload = {
  open: ({ hashtag }: { hashtag?: string } = {}) => openStudio(hashtag),
  close: (): void => void (isSending() || closeStudio()),
  limits: { MAX_SECS: MOST.seconds, MAX_MB: MOST.megabytes },
}

const TavroCreatorTransfer = {
  start(file: Blob, path: string, { progress, status }: Reports = {}) {
    const { done, cancel, ...handle } = uploadInPieces(FILMS, path, file, {
      onProgress: (share) => progress?.(Math.round(share * file.size), file.size),
      onStatus: status,
    })
    return { ...handle, promise: done.then(() => ({ path })), cancel: async () => cancel() }
  },
}
interface Reports {
  progress?(bytes: number, total: number): void
  status?(kind: 'paused' | 'uploading', message: string): void
}

const TavroCreatorReview = {
  /** How the member stands with the reviewers; null for nobody. */
  status: async () => (uid() ? loadStanding() : null),
  /** Reads the queue anew while a moderator looks at it. */
  refresh: async () => void (isHere() && here.view === 'desk' && (await loadReviews())),
}

declare global {
  interface Window {
    TavroVantu: typeof TavroVantu
    TavroVantuUpload: typeof TavroVantuUpload
    TavroCreatorTransfer: typeof TavroCreatorTransfer
    TavroCreatorReview: typeof TavroCreatorReview
  }
}
expose('TavroVantu', TavroVantu)
expose('TavroVantuUpload', TavroVantuUpload)
expose('TavroCreatorTransfer', TavroCreatorTransfer)
expose('TavroCreatorReview', TavroCreatorReview)
