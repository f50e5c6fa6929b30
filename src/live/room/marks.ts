import { state } from '../../core/state'
import { byId } from '../../ui/draw'
import type { LiveSession } from '../rules'
import { isFullScreen } from './full'
import { panels } from './panels'
import { hasPicture, onStage } from './rules'
import { isIn, now, people } from './visit'

/** The body of the page says what a class shows, for the styles and for others. */
export function markPage(session: LiveSession): void {
  const shows = onStage(people(), session.hostId)
  const marks = {
    'hall-session': true,
    'hall-preparing': session.status === 'scheduled',
    'hall-more-open': panels.more,
    'hall-speakers-open': panels.speakers,
    'hall-comments-open': panels.comments,
    'hall-audio-only': isIn() && !hasPicture(shows),
    'lr-on': isIn() && session.status === 'live',
    'live-contain-frame': now.isWhole,
    'live-video-split': shows.cameras.length > 0,
    'live-screen-open': isFullScreen(),
  }
  for (const [name, isSo] of Object.entries(marks)) document.body.classList.toggle(name, isSo)
  marked = Object.keys(marks)
  document.body.dataset.lrSave = now.savesData ? '1' : '0'
}

/** All of it goes with the hall. */
export function unmarkPage(): void {
  if (!marked.length || (state.view === 'session' && byId('liveHall'))) return
  document.body.classList.remove(...marked)
  delete document.body.dataset.lrSave
  marked = []
}
let marked: string[] = []
