import { state } from '../../core/state'
import { ms } from '../../lib/time'
import type { Sign } from '../../ui/icon'

export interface Notice {
  id: string
  title: string
  at: number
  unread: boolean
  lead: Lead
}

/** What stands beside the title and where a tap leads, as `app.add_alerts` explains. */
interface Lead {
  icon: Sign
  /** The second line. */
  hint: string
  address?: string
  marks?: Record<string, string>
  call?: string
  about?: string
  waits?: boolean
  answers?: { label: string; marks: Record<string, string> }[]
}

/** What waits for the member, newest first, with the number of all that is unread or undecided. */
export async function readInbox(): Promise<{ count: number; notices: Notice[] }> {
  const { data } = await state.sb!.rpc('tav_inbox').throwOnError()
  const { count, rows } = data as unknown as { count: number; rows: (Omit<Notice, 'at'> & { at: string })[] }
  return { count, notices: rows.map((row) => ({ ...row, at: ms(row.at) })) }
}

/** One notice, or all of them. */
export const markRead = (id?: string) => state.sb!.rpc('tav_inbox_read', id ? { p_id: id } : {})
