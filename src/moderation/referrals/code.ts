import { keep, recall } from '../../ui/storage'

// Who follows a member's link, `?ref=<code>`, keeps the code until it is known whether it counts: through the sign-in,
// also when the e-mailed link opens in another browser.

const KEY = 'tavro-pending-referral'
export const isCode = (text: unknown): text is string =>
  typeof text === 'string' && /^[0-9a-f]{32}$/.test(text)

const kept = recall(KEY)
let pending = isCode(kept) ? kept : null

export const pendingCode = () => pending

export function forgetCode(): void {
  pending = null
  keep(KEY, null)
}

/** Takes the code out of the address, which is copied and shared. The first one that came stays. */
export function captureCode(): void {
  const address = new URL(location.href)
  const code = address.searchParams.get('ref')
  if (code === null) return
  if (!pending && isCode(code)) {
    pending = code
    keep(KEY, code)
  }
  address.searchParams.delete('ref')
  history.replaceState(history.state, '', address)
}

/** An address with the code on it. */
export function withCode(base: string): string {
  if (!pending) return base
  try {
    const address = new URL(base)
    address.searchParams.set('ref', pending)
    return address.href
  } catch {
    return base
  }
}
