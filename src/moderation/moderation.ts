import { parts } from '../core/parts'
import { state } from '../core/state'
import { byId } from '../ui/draw'
import { dismissReports, openReview, removeWord, setStatus } from './decide'
import './moderation.css'
import { acknowledgeWarning, deleteMyDetails } from './own'
import { loadReview, reviewCount } from './queue'
import { closeReport, openReport, reportBox, sendReport } from './report'
import { renderReview } from './review'
import { closeModPanel, openModPanel } from './sanction'
import { appointHost, appointModerator, giveRole, liftSuspension, removePhoto, verify } from './standing'

type Act = (button: HTMLElement) => unknown

const FOR_EVERYBODY: Record<string, Act | undefined> = {
  'report-open': openReport,
  'report-cancel': closeReport,
  'report-send': sendReport,
  'warn-ack': acknowledgeWarning,
  'delete-me': deleteMyDetails,
}

const FOR_MODERATORS: Record<string, Act | undefined> = {
  review: openReview,
  'mod-status': setStatus,
  'rev-dismiss': dismissReports,
  'word-del': removeWord,
  'mod-warn': (button) => openModPanel('warn', button),
  'mod-ban': (button) => openModPanel('ban', button),
  'mod-cancel': closeModPanel,
  'mod-unban': liftSuspension,
  'mod-photo': removePhoto,
  'mod-verify': verify,
  'mod-host': appointHost,
  'mod-role': giveRole,
  'mod-team': appointModerator,
}

/** Carries out a tap on one of the buttons above. A second tap waits for the answer to the first. */
async function safetyAction(action: string, button: HTMLElement): Promise<void> {
  const act = FOR_EVERYBODY[action] ?? (state.isOwner ? FOR_MODERATORS[action] : undefined)
  if (!act || button.ariaBusy === 'true') return
  const work = act(button)
  if (!(work instanceof Promise)) return
  button.ariaBusy = 'true'
  const item = button.closest('#reviewView article, #reviewView li')
  const next = item?.nextElementSibling ?? item?.previousElementSibling
  await work.finally(() => {
    button.ariaBusy = null
  })
  // What was dealt with has left the queue; who works by keyboard goes on with what came after it.
  if (item && !item.isConnected && document.activeElement === document.body) {
    const rest = next?.isConnected ? next : byId('reviewView')
    rest?.querySelector('button')?.focus()
  }
}

Object.assign(parts, { loadReview, renderReview, reviewCount, reportBox, safetyAction })
