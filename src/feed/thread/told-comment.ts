import { earlierComments, isTalkHere } from '../../core/posts/forum'
import { state } from '../../core/state'
import { byId } from '../../ui/draw'
import { bringToTop, holdInView } from '../../ui/motion'

/** The comment that an alert speaks of, until its post shows it. */
let told: { id: string; post: string; isMissing: boolean } | null = null

/** Brings a comment of the post that has just been opened before the member's eyes. */
export function showComment(id: string): void {
  told = state.open ? { id, post: state.open, isMissing: false } : null
  showTold()
}

/** Called after each drawing of a post's page. */
export function showTold(): void {
  if (!told) return
  const { id, post, isMissing } = told
  const comment = byId(`c-${id}`)
  if (state.open !== post) told = null
  else if (comment) {
    told = null
    // Whoever listens goes on from here.
    comment.tabIndex = -1
    comment.focus({ preventScroll: true })
    let top = Number.NaN
    const place = () => {
      // What comes below does not move it.
      if (comment.getBoundingClientRect().top === top) return
      comment.scrollIntoView()
      top = comment.getBoundingClientRect().top
    }
    holdInView(comment, place)
  } else if (isTalkHere(post)) {
    // It is an early one, or newer than what the page has read. If it has been deleted, the others tell the rest.
    told = isMissing ? null : { id, post, isMissing: true }
    if (told) earlierComments.bring(post)
    else bringToTop(byId('postTalk'))
  }
}
