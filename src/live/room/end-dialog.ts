import { html } from 'lit-html'
import { type Dialog, openDialog } from '../../ui/dialog'
import { during } from '../../ui/during'
import { type LiveSession, LONGEST } from '../rules'
import { endSession } from '../status'

let dialog: Dialog | null = null
export const closeEndDialog = () => dialog?.close()

/** Every end of a session goes through this question: it disconnects everybody. */
export function askToEnd(session: LiveSession): void {
  closeEndDialog()
  dialog = openDialog(
    { title: 'End this session?', id: 'hallEndDialog', onClose: () => (dialog = null) },
    content(session),
  )
}

const content = (session: LiveSession, problem = '') => html`
  <form id="hallEndForm" class="stack" @submit=${(event: Event) => end(event, session)}>
    <p>Everyone will be disconnected.</p>
    <label class="field">
      Short summary (optional)
      <textarea name="summary" rows="3" maxlength=${LONGEST.summary} .value=${session.summary}></textarea>
    </label>
    <label class="field">
      Next meeting (optional · your local time)
      <input name="next" type="datetime-local" />
    </label>
    <p class="err-line" role="alert">${problem}</p>
    <div class="actions">
      <button class="btn" type="button" data-hall="cancel-end">Keep session open</button>
      <button class="btn danger primary">End session for everyone</button>
    </div>
  </form>
`

async function end(event: Event, session: LiveSession): Promise<void> {
  event.preventDefault()
  const form = event.target as HTMLFormElement
  const { summary, next } = Object.fromEntries(new FormData(form)) as Record<string, string>
  const say = (problem: string) => dialog?.draw(content(session, problem))
  if (next && new Date(next).getTime() <= Date.now()) return say('Choose a future meeting date.')
  say('')
  const ending = endSession(session.id, summary!.trim(), next ? new Date(next).toISOString() : null)
  const hasEnded = await during(form.querySelector<HTMLElement>('.danger')!, ending)
  if (hasEnded) closeEndDialog()
  else say('The session could not end. Please try again.')
}
