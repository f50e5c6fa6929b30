import { html, nothing } from 'lit-html'
import { keptForm } from '../../core/forms/kept-form'
import { ask } from '../../core/forms/question'
import { field } from '../../ui/field'
import { work } from './data'
import { reload, say } from './desk'

/** A change in a work area: nothing is done without a reason, which stays on record. */
export function change(
  label: string,
  action: string,
  data: { id?: string; user_id?: string; [field: string]: unknown },
  after?: () => unknown,
) {
  const fields = keptForm(`reason for ${action} ${data.id ?? data.user_id}`, () => ({ reason: '' }))
  return html`<button
    class="btn small"
    type="button"
    data-work=${action}
    data-id=${data.id ?? nothing}
    data-user=${data.user_id ?? nothing}
    data-request=${data.request_id ?? nothing}
    data-status=${data.status ?? nothing}
    data-pinned=${data.pinned ?? nothing}
    data-approve=${data.approve ?? nothing}
    @click=${open}
  >${label}</button>`

  function open(): void {
    ask({
      title: label,
      fields,
      body: () => html`${field({
        name: 'reason',
        label: 'Reason',
        value: fields.values.reason,
        lines: 3,
        least: 5,
        most: 300,
        required: true,
      })}
        <p class="soft">Changes are recorded in staff activity.</p>`,
      async act() {
        await work(action, { pinned: false, approve: false, ...data, ...fields.values })
        say('Saved and recorded in staff activity.')
        reload()
        after?.()
      },
    })
  }
}
