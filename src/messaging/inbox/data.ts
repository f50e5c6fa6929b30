import { state } from '../../core/state'
import { ms } from '../../lib/time'
import type { Notice } from './rules'

interface Row extends Omit<Notice, 'about' | 'at'> {
  scope: string | null
  about: string | null
  at: string
}

/** What waits for the member, newest first, with the number of all that is unread or undecided. */
export async function readInbox(): Promise<{ count: number; notices: Notice[] }> {
  const { data } = await state.sb!.rpc('tav_inbox').throwOnError()
  const { count, rows } = data as unknown as { count: number; rows: Row[] }
  return {
    count,
    notices: rows.map(({ at, scope, about, ...row }) => ({
      ...row,
      at: ms(at),
      about: scope ? `${scope}:${about}` : (about ?? ''),
    })),
  }
}

/** One notice, or all of them. */
export const markRead = (id?: string) => state.sb!.rpc('tav_inbox_read', id ? { p_id: id } : {})
