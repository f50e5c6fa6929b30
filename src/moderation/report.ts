import { html, nothing } from 'lit-html'
import { LONGEST } from '../core/backend/limits'
import { REASONS } from '../core/backend/vocabulary'
import { renderPlace } from '../core/page/frame'
import { openRegister, openSignIn } from '../core/page/panels'
import { hasProfile, isMeKnown } from '../core/people/rights'
import { state } from '../core/state'
import { byId } from '../ui/draw'
import { toast } from '../ui/toast'

const CALLED: Record<string, string | undefined> = {
  thread: 'post',
  reply: 'comment',
  live: 'class',
  challenge_entry: 'entry',
}

/** The report form under the thing that it is about; only one is open in the whole page. */
export const reportBox = (type: string, id: string) =>
  state.reporting?.type === type && state.reporting.id === id
    ? html`<section class="well stack" aria-labelledby="rep-title">
        <h3 id="rep-title">Report this ${CALLED[type] ?? 'item'}</h3>
        <select id="rep-reason" aria-label="Reason">
          ${Object.entries(REASONS).map(([key, label]) => html`<option value=${key}>${label}</option>`)}
        </select>
        <textarea
          id="rep-details"
          rows="3"
          maxlength=${LONGEST.report}
          aria-label="Details"
          placeholder="Anything the moderators should know? (optional)"
        ></textarea>
        <div class="actions">
          <button class="btn" type="button" data-action="report-cancel">Cancel</button>
          <button class="btn primary" type="button" data-action="report-send">Send report</button>
        </div>
      </section>`
    : nothing

let openedFrom: HTMLElement | undefined

export function openReport(button: HTMLElement): void {
  if (!state.session) return void openSignIn()
  if (isMeKnown() && !hasProfile()) return void openRegister({ required: true })
  openedFrom = button
  report({ type: button.dataset.type!, id: button.dataset.id! })
  byId('rep-reason')?.focus()
}

export function closeReport(): void {
  report(null)
  openedFrom?.focus()
}

export async function sendReport(): Promise<void> {
  const target = state.reporting
  if (!target) return
  const { error } = await state.sb!.from('reports').insert({
    target_type: target.type,
    target_id: target.id,
    reason: byId<HTMLSelectElement>('rep-reason')!.value,
    details: byId<HTMLTextAreaElement>('rep-details')!.value.trim(),
  })
  const isRepeated = error?.code === '23505'
  if (error && !isRepeated) return toast('Your report was not sent. Try again.')
  if (state.reporting === target) closeReport()
  toast(
    isRepeated
      ? 'You already reported this. A moderator will look at it.'
      : 'Thanks. A moderator will review it.',
  )
}

function report(target: typeof state.reporting): void {
  state.reporting = target
  renderPlace()
}
