import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import type { Choice, Row } from './device'
import type { textFor } from './rules'

interface Settings {
  text: NonNullable<ReturnType<typeof textFor>>
  row: Row | null
  /** What the member reads out when something does not arrive. */
  code: string
  site: string
  busy: boolean
  note: string
  isLeader: boolean
  choose(choice: Choice, wanted: boolean): void
}

export const SIGN_IN_FIRST = html`<p class="soft">
  Sign in and finish registering to turn on notifications on this device.
</p>`

const CHOICES: [Choice, string][] = [
  ['want_chat', "New messages in groups I've joined"],
  ['want_activity', 'Live sessions, comment replies & prize updates'],
  ['want_daily', 'New Daily Updates'],
  ['want_groups', 'New community groups & private invitations'],
]
const HANDS: [Choice, string] = ['want_hands', 'Raised hands in live classes']

export function settingsView(settings: Settings) {
  const { text, site, note } = settings
  const status = html`<p class="status" role="status">${note}</p>`
  switch (text) {
    case 'native':
      return html`<p>
        🔔 Notifications in the Tavro app are coming soon. For now, open <b>${site}</b> in Chrome (Android) or add it to
        your Home Screen from Safari (iPhone), and turn them on there.
      </p>`
    case 'apple':
      return html`<p>
        🔔 <b>Get notifications on iPhone or iPad:</b> open ${site} in <b>Safari</b>, tap Share →
        <b>Add to Home Screen</b>, then open Tavro from the new Home Screen icon and come back here to turn them on.
        (Needs iOS 16.4 or newer.)
      </p>`
    case 'unsupported':
      return html`<p>
        🔔 This browser can't show Tavro notifications. Open <b>${site}</b> in Chrome, Edge, Firefox or Safari to turn
        them on. (If you came from a WhatsApp or Facebook link, use the menu to open it in your browser.)
      </p>`
    case 'blocked':
      return html`<p>
        🔕 Notifications are blocked for Tavro in this browser. To get them, allow notifications in the browser's site
        settings, then come back here.
      </p>`
    case 'on':
      return html`${switchedOn(settings)}${status}`
    case 'off':
      return html`${switchedOff(settings)}${status}`
  }
}

const switchedOn = ({ row, code, busy, isLeader, choose }: Settings) => html`<p>
    🔔 <b>Notifications are on</b> for this device.<br /><span class="soft">Device code: ${code}</span>
  </p>
  ${[...CHOICES, ...(isLeader ? [HANDS] : [])].map(
    ([choice, label]) =>
      html`<label class="tick"
        ><input
          type="checkbox"
          data-push-want=${choice}
          .checked=${live(row![choice])}
          ?disabled=${busy}
          @change=${(event: Event) => choose(choice, (event.target as HTMLInputElement).checked)}
        /><span>${label}</span></label
      >`,
  )}
  <div class="row-of">
    <button class="btn small" type="button" data-push="test">Send a test notification</button>
    <button class="btn small" type="button" data-push="off" ?disabled=${busy}>Turn off on this device</button>
  </div>`

const switchedOff = ({ busy }: Settings) => html`<p>
    🔔 Get alerts when a moderator goes live or someone replies to your comment. You can also choose post and group
    alerts. Browser permission is needed for alerts while Tavro is closed.
  </p>
  <div>
    <button class="btn" type="button" data-push="on" ?disabled=${busy} aria-busy=${busy ? 'true' : nothing}>
      ${busy ? 'Turning on…' : 'Turn on notifications'}
    </button>
  </div>`
