/*
 * Binds the network page to the app: which function draws it, which handler answers each data
 * attribute, and what happens on leaving, going back and signing out. The handlers work on the
 * shared `network` record, through `change` or `searchFor`, which also redraw the page.
 */
import type { Feature } from '../../core/features/feature'
import { renderPlace } from '../../core/page/frame'
import { askForChat } from '../../core/people/ask-chat'
import { requireProfile } from '../../core/people/rights'
import { byId } from '../../ui/draw'
import { expose } from '../../ui/expose'
import { toast } from '../../ui/toast'
import { change, network, searchFor } from './record'
import { drawNetwork } from './view'
import './professional.css'

// Those who can guide and those who look for guidance. For moderators; an introduction is a Daily Update with a tag.

declare global {
  interface Window {
    TavroProfessional: typeof TavroProfessional
  }
}
const TavroProfessional = { sync: renderPlace }
expose('TavroProfessional', TavroProfessional)

const signIn = () => window.TavroCommunity.signIn()

/**
 * The role field belongs to the joining page, so the focus is moved after `change` has asked for
 * that page.
 */
function join(): void {
  if (!requireProfile()) return
  change({ joining: true, status: '' })
  byId('pnNewRole')?.focus()
}

function find(): void {
  searchFor({ role: 'mentor' })
  byId('pnProfession')?.focus()
}

async function ask(peer: string, control: HTMLElement): Promise<void> {
  const refused = await askForChat(
    control,
    peer,
    'Hello, I found your introduction in the Arkelo Professional Network. I would like to connect about mentorship and career guidance.',
  )
  if (refused) toast(refused)
}

export default {
  draw: { professional: drawNetwork },
  // Whoever comes back has published the introduction, or has not.
  leave: {
    // Written straight into the record, so that leaving does not redraw as `change` would.
    professional() {
      network.status = ''
    },
  },
  taps: {
    'data-pn-signin': signIn,
    'data-pn-join': join,
    'data-pn-cancel': () => change({ joining: false, status: '' }),
    'data-pn-find': find,
    'data-pn-chat': ask,
  },
  // The flag is read before `change` clears it; read afterwards, the answer would be false every
  // time. The typed answers are not forgotten here.
  back() {
    const { joining } = network
    if (joining) change({ joining: false, status: '' })
    return joining
  },
  signedOut: () => change({ joining: false, status: '' }),
} satisfies Feature
