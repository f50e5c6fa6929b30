import type { Database } from '../../core/database.types'
import { fmtDay } from '../../lib/time'

type Functions = Database['public']['Functions']
export type Payout = Functions['prize_payout_list']['Returns'][number]

export const PLACES: Record<number, string> = { 1: '🥇 1st', 2: '🥈 2nd', 3: '🥉 3rd' }
/** What the town gives until it has said otherwise. */
export const USUAL_AMOUNTS: readonly number[] = [50_000, 30_000, 20_000]
export const MOST_NAIRA = 10_000_000

export const monthName = (month: string) => fmtDay(month, { month: 'long', year: 'numeric' })

/** "November 2026", or the week of another prize. */
export const wonIn = ({ month, week }: Payout) =>
  week
    ? `Referral Challenge, week of ${fmtDay(week, { weekday: undefined, day: 'numeric', month: 'short', year: 'numeric' })}`
    : monthName(month)

/** Where the money goes; a minor's prize goes to a parent or guardian. */
export interface BankDetails {
  account_name: string
  bank_name: string
  account_number: string
  guardian_name: string
  guardian_relationship: string
}
export const NO_DETAILS: BankDetails = {
  account_name: '',
  bank_name: '',
  account_number: '',
  guardian_name: '',
  guardian_relationship: '',
}

export const cleaned = (typed: BankDetails, isMinor: boolean): BankDetails => ({
  account_name: typed.account_name.trim(),
  bank_name: typed.bank_name.trim(),
  account_number: typed.account_number.replace(/\s/g, ''),
  guardian_name: isMinor ? typed.guardian_name.trim() : '',
  guardian_relationship: isMinor ? typed.guardian_relationship.trim() : '',
})

/** The first thing that stands in the way, with the field that it is about. */
export function problemWithDetails(
  details: BankDetails,
  isMinor: boolean,
): { field: keyof BankDetails; message: string } | null {
  const { guardian_name, guardian_relationship, account_name, bank_name, account_number } = details
  if (isMinor && (guardian_name.length < 3 || guardian_relationship.length < 2)) {
    const field = guardian_name.length < 3 ? 'guardian_name' : 'guardian_relationship'
    return { field, message: "Enter your parent or guardian's name and how they're related to you." }
  }
  if (account_name.length < 3) {
    return { field: 'account_name', message: 'Enter the account name exactly as the bank shows it.' }
  }
  if (bank_name.length < 2) return { field: 'bank_name', message: 'Enter the bank name.' }
  if (!/^\d{10}$/.test(account_number)) {
    return { field: 'account_number', message: 'Enter the 10-digit account number.' }
  }
  return null
}
