import { html } from 'lit-html'
import { closeGaps } from '../../lib/text'
import { fmtDate, ms } from '../../lib/time'
import { choice, named } from '../../ui/field'
import { act, type Report, reportsOn, requestChat } from './data'
import { closePanel, openPanel, panelStatus, run, say } from './panel'
import { directory, load } from './record'
import { type Artisan, REPORT_REASONS } from './rules'

// What the panel asks before something is done to a listing.

const answers = (yes: unknown, no = 'Cancel') => html`${panelStatus()}
  <div class="actions">
    <button class="btn" type="button" data-art="cancel" ?disabled=${directory.busy}>${no}</button>${yes}
  </div>`
const submit = (label: string) =>
  html`<button class="btn primary" type="submit" ?disabled=${directory.busy}>${label}</button>`

const note = (label: string) => html`<div class="field">
  <label for="art-note">${label}</label><textarea id="art-note" name="note" rows="2" maxlength="240"></textarea>
</div>`
/** Carries out what a form asks for, with what is typed into it. */
const answered = (work: (typed: { reason: string; note: string }) => Promise<unknown>) => (event: Event) => {
  event.preventDefault()
  const typed = new FormData(event.target as HTMLFormElement)
  void run(() => work({ reason: String(typed.get('reason') ?? ''), note: String(typed.get('note') ?? '') }))
}

export function askToContact({ user_id, business_name, display_name }: Artisan): void {
  openPanel({
    title: `Contact ${business_name}`,
    body: () => html`<p>
        Send ${display_name} a private chat request. They must accept before you can talk. If you already chat, this opens
        your conversation.
      </p>
      ${answers(
        html`<button class="btn primary" type="button" data-art-send=${user_id} ?disabled=${directory.busy}>
          Send chat request / open chat
        </button>`,
      )}`,
  })
}

export const contact = (artisan: string) =>
  run(async () => {
    const chat = await requestChat(artisan)
    closePanel()
    await window.TavroChat?.open('direct', chat)
  })

export function askToReport({ user_id, business_name }: Artisan): void {
  let chosen = ''
  // The panel is drawn anew with every news of the directory; the choice stays.
  const keep = ({ target }: Event) => {
    if (target instanceof HTMLSelectElement) chosen = target.value
  }
  const send = answered(async ({ reason, note }) => {
    await act('report', { p_artisan: user_id, p_reason: reason, p_note: note })
    closePanel()
    say('Your report has been sent to the admins.')
  })
  openPanel({
    title: `Report ${business_name}`,
    body: () => html`<form id="artisanReport" class="stack" @change=${keep} @submit=${send}>
      ${choice({
        name: 'reason',
        id: 'art-reason',
        label: 'What is wrong?',
        value: chosen,
        required: true,
        options: [['', 'Choose a reason'], ...named(REPORT_REASONS)],
      })}
      ${note('Tell the admin more (optional)')}
      <p class="soft">Your report goes to site admins. It is not shown on the listing.</p>
      ${answers(submit('Send report'))}
    </form>`,
  })
}

export function askAdmin({ user_id, blocked }: Artisan): void {
  const confirm = answered(async ({ note }) => {
    await act(blocked ? 'admin-restore' : 'admin-hide', { p_artisan: user_id, p_note: note })
    closePanel()
    await load()
    say('Listing updated.')
  })
  openPanel({
    title: blocked ? 'Restore this listing?' : 'Hide this listing?',
    body: () => html`<form id="artisanAdmin" class="stack" @submit=${confirm}>
      ${note('Note for the artisan (optional)')}${answers(submit('Confirm'))}
    </form>`,
  })
}

export const readReports = (artisan: string) =>
  run(async () => {
    const reports = await reportsOn(artisan)
    openPanel({
      title: 'Listing reports',
      body: () => html`${reports.length ? reports.map(report) : html`<p>No reports.</p>`}
        <div class="actions"><button class="btn" type="button" data-art="cancel">Close</button></div>`,
    })
  })

const report = ({ reason, note, created_at }: Report) => html`<div>
  <h3>${reason}</h3>
  <p class="as-written">${closeGaps(note) || 'No extra details.'}</p>
  <small>${fmtDate(ms(created_at))}</small>
</div>`

export function askToHide(): void {
  openPanel({
    title: 'Hide your listing?',
    body: () => html`<p>Members will not see it in this directory. You can edit and publish it again later.</p>
      ${answers(
        html`<button class="btn danger" type="button" data-art="confirm-hide" ?disabled=${directory.busy}>
          Hide my listing
        </button>`,
        'Keep my listing',
      )}`,
  })
}

export const hideOwn = () =>
  run(async () => {
    await act('hide-own')
    closePanel()
    await load()
    say('Your listing is hidden.')
  })
