import type { databaseOfServer } from './caller.ts'
import { ALL, grant, type Source, sendOut } from './rooms.ts'

/**
 * Asks the database what somebody in a room may do there by now. Whoever may not be there goes out, and whoever may send
 * less than they can (`may`), does. Says whether they stay.
 */
export async function judge(
  database: ReturnType<typeof databaseOfServer>,
  room: string,
  id: string,
  may = ALL,
): Promise<boolean> {
  const { data, error } = await database.rpc('srv_room_rights', { p_room: room, p_member: id })
  if (error) throw new Error(error.message)
  const now = data as Source[] | null
  if (!now) await sendOut(room, id)
  else if (may.some((source) => !now.includes(source))) await grant(room, id, now)
  return now !== null
}
