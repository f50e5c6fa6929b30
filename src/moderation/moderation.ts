import { html } from 'lit-html'
import type { Feature, Tap } from '../core/features/feature'
import { state } from '../core/state'
import { byId } from '../ui/draw'
import { dismissReports, removeWord, setStatus } from './decide'
import './moderation.css'
import { loadReview } from './queue'
import { registerTools } from './register'
import { closeReport, openReport, reportBox, sendReport } from './report'
import { renderReview } from './review'
import { closeModPanel, drawModPanel, openModPanel } from './sanction'
import { appointHost, appointModerator, giveRole, liftSuspension, removePhoto, verify } from './standing'

type Act = (button: HTMLElement) => unknown

const FOR_EVERYBODY: Record<string, Act> = {
  'report-open': openReport,
  'report-cancel': closeReport,
  'report-send': sendReport,
}

const FOR_MODERATORS: Record<string, Act> = {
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

/** A second tap waits for the answer to the first. */
const once =
  (act: Act, isAllowed = () => true): Tap =>
  async (_, button) => {
    if (!isAllowed() || button.ariaBusy === 'true') return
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

const taps = (acts: Record<string, Act>, isAllowed?: () => boolean) =>
  Object.fromEntries(Object.entries(acts).map(([name, act]) => [name, once(act, isAllowed)]))

const modPanel = html`<section id="modPanel" data-panel class="panel read" aria-label="Moderator action" hidden></section>`

export default {
  draw: { review: renderReview },
  enter: { review: loadReview },
  everywhere: drawModPanel,
  taps: { ...taps(FOR_EVERYBODY), ...taps(FOR_MODERATORS, () => state.isModerator) },
  adds: { panels: () => modPanel, report: reportBox, 'register-tools': registerTools },
} satisfies Feature
