/**
 * The room service tells who has come in. It admits every pass that it can read, and a pass outlives the right that it
 * was written for: whoever was removed meanwhile, or whose class is over, goes out again; whoever may send less, does.
 */
import { databaseOfServer, refusal } from '../_shared/caller.ts'
import { grant, newcomer, type Source, sendOut } from '../_shared/rooms.ts'

Deno.serve(async (request) => {
  const event = await newcomer(request).catch(() => undefined)
  if (event === undefined)
    return Response.json({ error: 'Only the room service is heard here.' }, { status: 401 })
  if (!event) return Response.json({})

  const { room, id, may } = event
  const { data, error } = await databaseOfServer().rpc('srv_room_rights', { p_room: room, p_member: id })
  // The service tells it again.
  if (error) return refusal(error)
  const now = data as Source[] | null
  if (!now) await sendOut(room, id)
  else if (may.some((source) => !now.includes(source))) await grant(room, id, now)
  return Response.json({})
})
