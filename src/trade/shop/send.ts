import { html, nothing } from 'lit-html'
import { exampleEmail } from '../../core/backend/config'
import { state } from '../../core/state'
import { isAppleDevice } from '../../lib/device'
import { byId } from '../../ui/draw'
import { choice, field } from '../../ui/field'
import { attempt, change, read, say, till } from './record'
import { type Channel, sendingLink } from './rules'

const NAMES: Record<Channel, [app: string, address: string]> = {
  whatsapp: ['WhatsApp', 'WhatsApp number'],
  sms: ['SMS', 'Mobile number'],
  email: ['email', 'Email address'],
}
const OTHER = 'other'

/** What is typed here is stored nowhere. */
const NOBODY = { to: '', from: '', ownAddress: '' }
let typed = NOBODY

export function sendBy(sending: Channel | 'choose' | null): void {
  typed = { ...NOBODY, from: senders()[0]![0] }
  change({ sending })
  if (sending === 'choose') byId('posSending')?.scrollIntoView({ behavior: 'smooth', block: 'nearest' })
  else byId('pos-to')?.focus()
}

function senders(): [string, string][] {
  const own = [till.data?.shop?.receipt_email, state.session?.user.email].filter((one) => one !== undefined)
  return [
    ...[...new Set(own)].filter(Boolean).map((one): [string, string] => [one, one]),
    ['', 'Choose in my email app'],
    [OTHER, 'Another email address'],
  ]
}

function submit(event: Event): void {
  event.preventDefault()
  const { sending, receipt } = till
  if (!receipt || !sending || sending === 'choose') return
  attempt(() => {
    const link = read('pos-to', () => sendingLink(sending, typed.to, receipt, isAppleDevice(navigator)))
    const isWeb = sending === 'whatsapp'
    Object.assign(document.createElement('a'), {
      href: link,
      ...(isWeb && { target: '_blank', rel: 'noopener noreferrer' }),
    }).click()
    const from = sending === 'email' && (typed.from === OTHER ? typed.ownAddress.trim() : typed.from)
    say(
      from
        ? `In your email app, choose ${from} in the From field, review the receipt and tap Send.`
        : 'The receipt is ready in your chosen app. Review it there and tap Send.',
    )
  })
}

export function sendingView() {
  if (!till.sending) return nothing
  return html`<section id="posSending" class="card stack">
    ${till.sending === 'choose' ? choices : deliveryForm(till.sending)}
  </section>`
}

const choices = html`<h3>How do you want to send it?</h3>
  <div class="options">
    <button class="btn" type="button" data-pos="whatsapp">WhatsApp</button>
    <button class="btn" type="button" data-pos="sms">SMS</button>
    <button class="btn" type="button" data-pos="email">Email</button>
    <button class="btn" type="button" data-pos="share-receipt">Share receipt file</button>
    <button class="btn" type="button" data-pos="delivery-cancel">Close</button>
  </div>
  <p class="soft">
    WhatsApp, SMS and email open a text receipt for you to send. Share the receipt file to include your logo, or download
    it and attach it.
  </p>`

function fill({ target }: Event): void {
  const { name, value } = target as HTMLInputElement
  typed = { ...typed, [name]: value }
  if (name === 'from') change({})
}

function deliveryForm(channel: Channel) {
  const [app, address] = NAMES[channel]
  const isEmail = channel === 'email'
  return html`<form id="posDeliveryForm" class="stack" @input=${fill} @submit=${submit}>
    <h3>Send by ${app}</h3>
    ${field({
      name: 'to',
      id: 'pos-to',
      label: `Customer’s ${address.toLowerCase()}`,
      value: typed.to,
      required: true,
      ...(isEmail
        ? { type: 'email', most: 254, placeholder: exampleEmail() }
        : { type: 'tel', most: 30, placeholder: '+234… or Nigerian mobile number' }),
    })}
    ${
      isEmail
        ? html`${choice({ name: 'from', id: 'pos-from', label: 'Send from', value: typed.from, options: senders() })}
            ${
              typed.from === OTHER
                ? field({
                    name: 'ownAddress',
                    id: 'pos-own',
                    label: 'Your sending email',
                    value: typed.ownAddress,
                    type: 'email',
                    most: 254,
                    placeholder: exampleEmail(),
                    required: true,
                  })
                : nothing
            }
            <p class="notice">
              Your email app opens next. Select the chosen address in its From field, then tap Send. The account must
              already be added to that app. Tavro cannot switch your email account automatically.
            </p>`
        : html`<p class="notice">
            ${
              channel === 'whatsapp'
                ? 'WhatsApp opens next.'
                : 'Your messaging app opens next; your mobile network may charge for the SMS.'
            }
            Check the receipt and tap Send there. The contact is not saved here.
          </p>`
    }
    <div class="actions">
      <button class="btn" type="button" data-pos="send-receipt">← Back</button>
      <button class="btn primary" type="submit">Send receipt →</button>
    </div>
  </form>`
}
