import { askServer } from '../../core/backend/ask-server'
import { state } from '../../core/state'
import type { Checkout, Outcome } from './rules'

async function ask<Answer extends object>(action: string, values: object, how = {}): Promise<Answer> {
  if (!state.sb || !navigator.onLine) throw new Error('Please check your connection and try again.')
  return askServer('tavro-pay', { action, ...values }, 'That did not work. Please try again.', how)
}

/** Prepares a payment; the payer goes to its address next. */
export async function startPayment({ purpose, amount, meta, target }: Checkout, email: string) {
  const begun = await ask<{ authorization_url?: string; reference?: string }>('init', {
    ...{ purpose, amount, email, meta, target },
  })
  if (!begun.authorization_url) throw new Error('Could not start the payment. Please try again.')
  return { address: begun.authorization_url, reference: begun.reference ?? '' }
}

export const outcomeOf = (reference: string) => ask<Outcome>('verify', { reference }, { repeats: true })
