import { askServer } from '../../core/backend/ask-server'
import { state } from '../../core/state'
import type { Checkout, Outcome } from './rules'

const OFFLINE = 'Please check your connection and try again.'

async function ask<Answer extends object>(
  action: string,
  values: object,
  otherwise: string,
  how = {},
): Promise<Answer> {
  if (!state.sb || !navigator.onLine) throw new Error(OFFLINE)
  return askServer('tavro-pay', { action, ...values }, otherwise, how)
}

/** Prepares a payment; the payer goes to its address next. */
export async function startPayment({ purpose, amount, meta, target }: Checkout, email: string) {
  const failed = 'That did not work. Please try again.'
  const begun = await ask<{ authorization_url?: string; reference?: string }>(
    'init',
    { purpose, amount, email, meta, target },
    failed,
    { unreached: failed },
  )
  if (!begun.authorization_url) throw new Error('Could not start the payment. Please try again.')
  return { address: begun.authorization_url, reference: begun.reference ?? '' }
}

/** Fails without a word when nobody can say it now: who may have paid must not read that it did not work. */
export const outcomeOf = (reference: string) =>
  ask<Outcome>('verify', { reference }, '', { repeats: true, unreached: OFFLINE })
