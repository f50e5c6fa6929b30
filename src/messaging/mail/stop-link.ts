import { html, render } from 'lit-html'
import type { Feature } from '../../core/features/feature'
import { state } from '../../core/state'
import { isId } from '../../lib/ids'
import { inTime } from '../../lib/in-time'
import { SECOND } from '../../lib/time'
import './mail.css'

// The link at the foot of every e-mail, `/?email-off=<code>&what=comments`: one tap, without signing in.

const STOPPED: Record<string, string> = {
  comments: 'emails about comments on your posts',
  live: 'live-class emails',
  all: 'Tavro emails',
}

async function followStopLink(): Promise<void> {
  const link = new URLSearchParams(location.search)
  const code = link.get('email-off')
  const what = link.get('what') ?? 'all'
  if (code === null) return
  // The code must not be copied with a shared address, nor lie in the history.
  history.replaceState(history.state, '', location.pathname + location.hash)
  const tell = openCard()
  const isWhole = isId(code) && Object.hasOwn(STOPPED, what)
  tell(isWhole && (await stop(code, what)) ? done(what) : failed)
}

async function stop(code: string, what: string): Promise<boolean> {
  const question = state.sb!.rpc('tav_email_unsubscribe', { p_token: code, p_what: what })
  const answer = await inTime(question, 10 * SECOND).catch(() => null)
  return answer?.data === 'ok'
}

/** Says at once that something is under way; the returned function says what became of it. */
function openCard() {
  const card = document.createElement('div')
  card.className = 'ep-card'
  card.role = 'status'
  document.body.append(card)
  const tell = (words: unknown) =>
    render(html`${words}<button class="btn" type="button" @click=${() => card.remove()}>OK</button>`, card)
  tell(html`<p>One moment…</p>`)
  return tell
}

const place = html`<b>Me → Email alerts</b>`

const done = (what: string) => html`<p><b>Done. You won't get ${STOPPED[what]} any more.</b></p>
  <p>You can switch them back on any time under ${place}.</p>`

const failed = html`<p><b>That link didn't work.</b></p>
  <p>Sign in and go to ${place} to change your emails.</p>`

void followStopLink()

export default {} satisfies Feature
