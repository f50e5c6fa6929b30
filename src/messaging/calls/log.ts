import { html, nothing } from 'lit-html'
import { person, profileOf } from '../../core/people/people'
import { state } from '../../core/state'
import { avatar } from '../../lib/initials'
import { ms } from '../../lib/time'
import { type Dialog, openDialog } from '../../ui/dialog'
import { icon } from '../../ui/icon'
import { toast } from '../../ui/toast'
import { callLog } from './data'
import { isMissed, type LogRow, outcomeOf, timeOfCall } from './rules'
import './calls.css'

/** The open list. */
let log: { dialog: Dialog; rows?: LogRow[]; failed?: boolean; said?: string } | null = null

export async function openLog(): Promise<void> {
  if (!state.session) return toast('Please sign in to see your calls.')
  log?.dialog.close()
  const dialog = openDialog(
    {
      title: 'Recent calls',
      closedBy: { 'data-tavcl': 'close' },
      onClose: () => own === log && forget(),
    },
    nothing,
  )
  const own: NonNullable<typeof log> = { dialog }
  log = own
  // A call back leads out of the list.
  dialog.element.addEventListener('click', ({ target }) => {
    if ((target as Element).closest('[data-tav-call-thread]')) dialog.close()
  })
  drawLog()
  try {
    own.rows = await callLog()
  } catch {
    own.failed = true
  }
  drawLog()
}

const forget = () => {
  log = null
}

/** A message that the member reads in the open list, which covers all others. Says whether there is one. */
export function tellInLog(message: string): boolean {
  if (log) log.said = message
  drawLog()
  return log !== null
}

/** Also when names and pictures of members have come. */
export function drawLog(): void {
  if (!log) return
  const { dialog, rows, failed, said } = log
  dialog.draw(html`
    <button class="btn" type="button" data-call-test-ring>Test ringtone</button>
    <p class="status" role="status">${said}</p>
    ${
      failed
        ? html`<p class="fail">Your calls could not load. Please try again.</p>`
        : !rows
          ? html`<p class="loading">Loading…</p>`
          : rows.length
            ? html`<ul class="call-log">${rows.map(line)}</ul>`
            : html`<div class="empty small">
                <b>No calls yet.</b>
                <p>Start a call from any chat and it will show here.</p>
              </div>`
    }
  `)
}

function line(row: LogRow) {
  const { other_id: id, other_name: name, direction, thread_id: thread, created_at: time } = row
  return html`<li class=${isMissed(row) ? 'missed' : ''}>
    <img class="avatar" src=${profileOf(id) ? person(id).avatarUrl : avatar(id, name)} alt="" />
    <div>
      <b>${name}</b>
      <small>${direction === 'out' ? '↗' : '↙'} ${outcomeOf(row)} · ${timeOfCall(ms(time), Date.now())}</small>
    </div>
    ${
      thread
        ? html`<button
            class="icon-btn"
            type="button"
            data-tav-call-thread=${thread}
            data-tav-call-name=${name}
            data-tav-call-audio
            aria-label="Call ${name} back"
          >
            ${icon('phone')}
          </button>`
        : nothing
    }
  </li>`
}
