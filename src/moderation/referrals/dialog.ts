import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { wasUnreached } from '../../core/backend/backend'
import { explain } from '../../core/backend/call'
import { publicUrl } from '../../core/backend/config'
import { whatsApp } from '../../core/backend/services'
import { state } from '../../core/state'
import { fmtDate } from '../../lib/time'
import { type Dialog, openDialog } from '../../ui/dialog'
import { byId } from '../../ui/draw'
import { during } from '../../ui/during'
import { copyText, shareSheet } from '../../ui/share'
import { type Dashboard, refreshTokens, tokens } from './tokens'

let dialog: Dialog | null = null
let status = ''
/** What was answered to a reviewer, by week. */
const answers = new Map<string, string>()

/** The member's link, invitations and tokens, the week's leaders, and earlier winners. */
export async function openReferrals(): Promise<void> {
  if (dialog) return
  status = ''
  const looks = {
    id: 'referralDialog',
    title: 'Referral Challenge',
    titleId: 'rcTitle',
    closeLabel: 'Close Referral Challenge',
    closedBy: { 'data-rc-close': '' },
  }
  dialog = openDialog({ ...looks, onClose: () => (dialog = null) }, nothing)
  paint(true)
  await refreshTokens()
  paint()
}

addEventListener('tavro-auth-changed', () => state.session || dialog?.close())

function paint(isLoading = false): void {
  const { data } = tokens
  dialog?.draw(html`<p class="rc-award">₦20,000 every week</p>
    ${data ? content(data) : html`<p role="status">${isLoading ? 'Loading weekly tokens…' : NOT_LOADED}</p>`}`)
}
const NOT_LOADED = 'Could not load your tokens. Close this screen and try again in a moment.'

function content(data: Dashboard) {
  if (data.needs_profile) {
    return html`<p>Complete your profile, including your photo and phone number, to get your referral link.</p>
      <div class="actions">
        <button class="btn primary" type="button" data-action="me" data-rc-close>Finish profile</button>
      </div>`
  }
  return html`<p class="soft">
      Week beginning
      ${fmtDate(Date.parse(`${data.week}T00:00+01:00`), WEEK, 'en-NG')}
      · Monday–Sunday, Nigeria time.
    </p>
    <ul class="rc-figures">
      <li><b>${count(data.tokens)}</b> Your tokens</li>
      <li><b>${count(data.referral.tokens)}</b> Referral tokens</li>
      <li><b>${count(data.referral.active)}</b> Active invitees</li>
    </ul>
    ${invitation(linkOf(data))}${howToWin}
    <section class="stack">
      <h3>Your invitations this week</h3>
      ${
        data.invites.length
          ? html`<ul class="rc-list">${data.invites.map(
              ({ name, tokens, active }) => html`<li>
                <b>${name}</b><span>${count(tokens)} tokens · ${active ? 'Activity recorded' : 'Waiting for a post or comment'}</span>
              </li>`,
            )}</ul>`
          : html`<p>No new invitations yet. Share your link to get started.</p>`
      }
    </section>
    ${leaders('Top Tokens', data.top_tokens)}${leaders('Referral leaders', data.leaders)}
    ${data.results.length ? results(data) : nothing}`
}

const WEEK = { day: 'numeric', month: 'short', timeZone: 'Africa/Lagos' } as const
const count = (number: number) => number.toLocaleString()
const linkOf = ({ code }: Dashboard) => (code ? `${publicUrl()}/?ref=${code}` : '')

function invitation(link: string) {
  return html`<section class="stack">
    <div class="field">
      <label for="rcLink">Your personal referral link</label>
      <input id="rcLink" readonly .value=${link} />
    </div>
    <div class="row-of">
      <button class="btn primary" type="button" data-rc-copy @click=${() => copy(link)}>Copy link</button>
      <a class="btn" href=${whatsApp(`Join me on Tavro: ${link}`)} target="_blank" rel="noopener">WhatsApp</a>
      ${
        'share' in navigator
          ? html`<button class="btn" type="button" data-rc-share @click=${() => share(link)}>More sharing</button>`
          : nothing
      }
    </div>
    <p id="rcStatus" class="status" role="status">${status}</p>
  </section>`
}

async function copy(link: string): Promise<void> {
  const isCopied = await copyText(link)
  status = isCopied ? 'Referral link copied.' : 'Select and copy the link above.'
  paint()
  if (isCopied) return
  byId('rcLink')?.focus()
  byId<HTMLInputElement>('rcLink')?.select()
}

const share = (url: string) =>
  shareSheet({ title: 'Join me on Tavro', text: 'Meet, share and rise with our Arkelo community.', url })

const howToWin = html`<details>
  <summary>How to win</summary>
  <ol>
    <li>
      Share your link. Only new members who join through it count; existing members and self-referrals do not.
    </li>
    <li>
      Your new invitees need a complete profile, a unique phone number, and at least one qualifying post or comment this
      week. Registration alone earns zero.
    </li>
    <li>
      Their engagement tokens add to your weekly referral score. Highest referral tokens wins; ties use active invitee count,
      then the earliest invitation.
    </li>
    <li>
      Useful post: 5 tokens (up to 3 daily). Comment on another member’s post: 2 (up to 10 daily). Like another member’s
      post: 1 (up to 10 daily). An active day adds 1, including a day with chat activity. Repeated identical content, removed
      content and self-likes do not count.
    </li>
    <li>
      Only members referred this week contribute to that week’s referral prize. Scores reset Monday at midnight in Nigeria;
      the link stays the same. Tokens are activity points, not cash or cryptocurrency.
    </li>
    <li>
      Winners are checked before confirmation. Fake accounts, duplicate phone numbers and suspended accounts do not qualify.
      Admin accounts cannot win. Under-18 winners need a guardian for payment.
    </li>
  </ol>
  <p>
    Join free. No purchase required. One ₦20,000 prize each completed week with an eligible winner; payment is arranged
    privately after review.
  </p>
</details>`

const leaders = (title: string, list: Dashboard['leaders']) => html`<section class="stack">
  <h3>${title}</h3>
  ${
    list.length
      ? html`<ol class="rc-list">${list.slice(0, 10).map(
          ({ name, tokens, active }, index) => html`<li>
            <b>${index + 1}. ${name}</b>
            <span>${count(tokens)} <small>tokens</small>${active === undefined ? nothing : ` · ${count(active)} active`}</span>
          </li>`,
        )}</ol>`
      : html`<p>Be among the first to earn tokens this week.</p>`
  }
</section>`

// ---- Earlier weeks

const results = ({ results, can_review }: Dashboard) => html`<section class="stack">
  <h3>${can_review ? 'Prize review & previous winners' : 'Previous winners'}</h3>
  ${repeat(
    results,
    ({ week_start }) => week_start,
    (result) => html`<section class="rc-result" data-week=${result.week_start}>
      <b>Week of ${result.week_start}</b>
      <p>${result.winner_name || 'No eligible winner'} · ${count(result.tokens)} referral tokens · ${result.status}</p>
      ${can_review ? reviewOf(result.week_start, result.status) : nothing}
    </section>`,
  )}
</section>`

function reviewOf(week: string, status: string) {
  const button = (action: string, label: string) =>
    html`<button
      class="btn"
      type="button"
      data-rc-review=${action}
      @click=${(event: Event) => review(week, action, event.currentTarget as HTMLElement)}
    >
      ${label}
    </button>`
  const buttons: Record<string, unknown> = {
    review: html`${button('cancel', 'Reject result')}${button('approve', 'Approve ₦20,000 prize')}`,
    approved: button('paid', 'Mark paid'),
  }
  if (!buttons[status]) return nothing
  return html`<div class="field">
      <label for="rc-note-${week}">Review / payment note</label>
      <textarea id="rc-note-${week}" rows="2" maxlength="600"></textarea>
    </div>
    ${
      status === 'approved'
        ? html`<p>
            The winner is asked for bank details. Read them under
            <button class="btn plain" type="button" data-action="prizes" data-rc-close>Prizes</button>
          </p>`
        : nothing
    }
    <div class="actions">${buttons[status]}</div>
    <p class="status" role="status">${answers.get(week) ?? ''}</p>`
}

const REVIEWED: Record<string, string> = { approve: 'approved', cancel: 'rejected', paid: 'paid' }

async function review(week: string, action: string, button: HTMLElement): Promise<void> {
  const note = byId<HTMLTextAreaElement>(`rc-note-${week}`)!
  const tell = (answer: string) => {
    answers.set(week, answer)
    paint()
  }
  if (note.value.trim().length < 8) {
    tell('Add a short review or payment note first.')
    return note.focus()
  }
  const hasPaid = () =>
    window.confirm('Only mark this prize paid after the winner has actually received the ₦20,000. Continue?')
  if (action === 'paid' && !hasPaid()) return
  const asked = { p_week: week, p_action: action, p_note: note.value.trim() }
  const { error } = await during(button, state.sb!.rpc('tav_referral_review', asked))
  await refreshTokens()
  const status = tokens.data?.results.find(({ week_start }) => week_start === week)?.status
  // Unless only the answer got lost.
  if (error && !(wasUnreached(error) && status === REVIEWED[action])) return tell(explain(error))
  note.value = ''
  answers.delete(week)
  paint()
}
