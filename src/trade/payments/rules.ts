import type { ForumConfig } from '../../core/backend/config'
import { naira } from '../../lib/money'

/** What a feature hands over to have something paid. */
export interface PayOptions {
  /** Anything unknown is a gift. */
  purpose?: string
  /** Whole naira, where the thing has a price. */
  amount?: number
  /** The id of what is paid for. */
  target?: string
  meta?: object
  /** What is paid for, in words. */
  label?: string
  /** Where the way back leads, if not to the place where the member is. */
  back?: string
}

interface Purpose {
  title: (label?: string) => string
  lead: (price: string) => string
  logo: string
  verb: 'Give' | 'Pay'
  /** The price is the thing's own; otherwise the giver chooses. */
  hasPrice?: true
}

const PURPOSES = {
  donation: {
    title: () => 'Support Tavro Arkelo',
    lead: () => 'A gift of any size helps us keep Tavro free for the community. Thank you.',
    logo: '💚',
    verb: 'Give',
  },
  sponsorship: {
    title: () => 'Sponsor Tavro Arkelo',
    lead: () => 'Your sponsorship keeps Tavro running for young people across Arkelo and the diaspora.',
    logo: '💚',
    verb: 'Pay',
  },
  class_fee: {
    title: (label) => (label ? `Join ${label}` : 'Join this class'),
    lead: (price) =>
      `Pay ${price} to enrol. You'll get the lessons, homework and quizzes as soon as your payment is confirmed.`,
    logo: '🎓',
    verb: 'Pay',
    hasPrice: true,
  },
  event_fee: {
    title: (label) => label || 'Get your ticket',
    lead: (price) =>
      `Pay ${price} for your ticket. You'll be on the guest list as soon as your payment is confirmed.`,
    logo: '🎟️',
    verb: 'Pay',
    hasPrice: true,
  },
  vantu_tip: {
    title: (label) => label || 'Support this creator',
    lead: () => 'Your support goes to the creator and helps them make more.',
    logo: '💚',
    verb: 'Pay',
  },
  vantu_promo: {
    title: (label) => label || 'Promote your video',
    lead: (price) => `Pay ${price}, and more members see your video as soon as your payment is confirmed.`,
    logo: '💚',
    verb: 'Pay',
    hasPrice: true,
  },
} satisfies Record<string, Purpose>

export interface Checkout {
  purpose: keyof typeof PURPOSES
  title: string
  lead: string
  logo: string
  verb: string
  /** What the giver may tap; none where there is a price. */
  chips: number[]
  /** Whole naira; 0 while nothing valid is typed. */
  amount: number
  target?: string
  meta?: object
  back?: string
}

type Settings = NonNullable<ForumConfig['payments']>

const filled = (list: number[] | undefined, otherwise: number[]) => (list?.length ? list : otherwise)
const whole = (amount: unknown) => Math.max(0, Math.floor(Number(amount)) || 0)

export function checkoutOf(
  { purpose = '', amount, label, target, meta, back }: PayOptions,
  settings: Settings,
): Checkout {
  const known = Object.hasOwn(PURPOSES, purpose) ? (purpose as keyof typeof PURPOSES) : 'donation'
  const { title, lead, logo, verb, hasPrice }: Purpose = PURPOSES[known]
  const chips =
    known === 'sponsorship'
      ? filled(settings.sponsorPresets, [5000, 10_000, 20_000, 50_000])
      : filled(settings.presets, [500, 1000, 2000, 5000])
  const due = hasPrice ? whole(amount) : (chips[1] ?? chips[0] ?? 1000)
  return {
    purpose: known,
    title: title(label),
    lead: lead(naira(due)),
    logo,
    verb,
    target,
    meta: sendable(meta),
    back,
    chips: hasPrice ? [] : chips,
    amount: due,
  }
}

/** What cannot travel is left out, rather than the payment. */
function sendable(meta?: object): object | undefined {
  try {
    return meta && JSON.parse(JSON.stringify(meta))
  } catch {
    return undefined
  }
}

export const typedAmount = whole

/** "Pay ₦1,500", or the verb alone while there is no amount. */
export const buttonOf = ({ verb, amount }: Checkout) => (amount > 0 ? `${verb} ${naira(amount)}` : verb)

/** What the database takes, in naira. The site's settings may only narrow it. */
export const LIMITS = { least: 100, most: 5_000_000 }

export const limitsOf = ({ minNaira, maxNaira }: Settings) => ({
  least: Math.max(minNaira || 0, LIMITS.least),
  most: Math.min(maxNaira || Infinity, LIMITS.most),
})

/** Why this cannot be paid, and the field that says so. */
export function problemWith({ chips, amount }: Checkout, email: string, settings: Settings) {
  const { least, most } = limitsOf(settings)
  if (chips.length && amount < least)
    return { field: 'amount', message: `Please enter at least ${naira(least)}.` }
  if (chips.length && amount > most) {
    return { field: 'amount', message: `For gifts above ${naira(most)}, please contact the team directly.` }
  }
  if (!/.+@.+\..+/.test(email.trim())) {
    return { field: 'email', message: 'Please enter a valid email for your receipt.' }
  }
  return null
}

// ---- Coming back

/** What the server says of a payment; the amount in kobo. */
export interface Outcome {
  status: string
  purpose: string
  amount: number
  /** Why the money goes back to the payer, in a sentence for them. */
  goes_back?: string
}

export interface Receipt {
  logo: string
  title: string
  text: string
}

export const CHECKING: Receipt = {
  logo: '⏳',
  title: 'Confirming your payment…',
  text: 'One moment while we check with Paystack.',
}

/** The payment service has ended these; all others may still be confirmed. */
const NOT_PAID = ['failed', 'abandoned', 'reversed']

export function receiptOf({ status, purpose, amount, goes_back }: Outcome): Receipt {
  const paid = naira((amount || 0) / 100)
  if (NOT_PAID.includes(status)) {
    return {
      logo: '⚠️',
      title: 'The payment was not completed',
      text: 'It was stopped or declined, so nothing has been paid here. You can try again whenever you like.',
    }
  }
  if (status !== 'success') {
    return {
      logo: '⌛',
      title: 'Payment received — awaiting confirmation',
      text: 'If you completed payment, it will confirm shortly. We will email your receipt.',
    }
  }
  if (goes_back) return { logo: '↩️', title: 'Your money comes back', text: goes_back }
  if (purpose === 'class_fee') {
    return {
      logo: '🎓',
      title: "You're enrolled!",
      text: `Your payment of ${paid} is confirmed. Open the class to start learning.`,
    }
  }
  if (purpose === 'event_fee') {
    return { logo: '🎟️', title: "You're going!", text: `Your ticket for ${paid} is confirmed. See you there!` }
  }
  const what = purpose === 'sponsorship' ? 'sponsorship' : 'gift'
  return {
    logo: '🎉',
    title: 'Thank you!',
    text: `Your ${what} of ${paid} is confirmed. You make Tavro possible.`,
  }
}

export const notConfirmed = (reason: string): Receipt => ({
  logo: '⚠️',
  title: 'We could not confirm it yet',
  text: reason || 'Please check your email for a Paystack receipt, or try again.',
})
