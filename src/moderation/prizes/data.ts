import { rowsChanged } from '../../core/backend/backend'
import { explain } from '../../core/backend/call'
import type { Database } from '../../core/database.types'
import { state } from '../../core/state'
import { type BankDetails, type Payout, USUAL_AMOUNTS } from './rules'

type Tables = Database['public']['Tables']
export type Flag = Tables['prize_flags']['Row']
export type Run = Tables['prize_runs']['Row']

/** The amounts in the order of their places. Null without an answer. */
export async function readAmounts(): Promise<readonly number[] | null> {
  const { data, error } = await state.sb!.from('prize_settings').select('place,amount').order('place')
  if (error) return null
  return data.length
    ? [1, 2, 3].map((place) => data.find((one) => one.place === place)?.amount ?? 0)
    : USUAL_AMOUNTS
}

export const myPayouts = async (): Promise<Payout[] | null> => (await state.sb!.rpc('prize_payout_list')).data

export interface Book {
  payouts: Payout[]
  runs: Run[]
  flags: Flag[]
}

/** Everything that admins keep; null when any of it could not be read. */
export async function readBook(): Promise<Book | null> {
  const sb = state.sb!
  const [payouts, runs, flags] = await Promise.all([
    sb.rpc('prize_payout_list', { p_all: true }),
    sb.from('prize_runs').select().order('month', { ascending: false }).limit(24),
    sb.from('prize_flags').select().order('created_at', { ascending: false }).order('id').limit(300),
  ])
  if (!payouts.data || !runs.data || !flags.data) return null
  return { payouts: payouts.data, runs: runs.data, flags: flags.data }
}

export const saveAmount = async (place: number, amount: number) =>
  rowsChanged(await state.sb!.from('prize_settings').update({ amount }).eq('place', place).select('place'))

/** Null when it is done, else why it is not. */
const done = async (
  call: PromiseLike<{ error: { code?: string; message: string } | null }>,
  fallback: string,
): Promise<string | null> => {
  const { error } = await call
  return error && explain(error, fallback)
}

export const sendDetails = (payout: string, details: BankDetails) =>
  done(
    state.sb!.rpc('submit_prize_details', {
      p_payout: payout,
      p_account_name: details.account_name,
      p_bank_name: details.bank_name,
      p_account_number: details.account_number,
      p_guardian_name: details.guardian_name,
      p_guardian_relationship: details.guardian_relationship,
    }),
    'They were not sent. Please try again.',
  )

export const clearFlag = (id: number, note: string) =>
  done(state.sb!.rpc('clear_prize_flag', { p_flag: id, p_note: note }), 'The flag was not cleared.')

export const disqualify = (payout: string, reason: string) =>
  done(state.sb!.rpc('disqualify_winner', { p_payout: payout, p_reason: reason }), 'That did not work.')

export const markPaid = (payout: string) =>
  done(state.sb!.rpc('mark_prize_paid', { p_payout: payout }), 'That did not work.')

export const openDetails = (payout: string) => state.sb!.rpc('get_prize_details', { p_payout: payout })
