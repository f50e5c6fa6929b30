/**
 * The room service tells who has come in, and who begins to send something. It admits every pass that it can read, and a
 * pass outlives the right that it was written for: whoever was removed meanwhile, or whose class is over, goes out again;
 * whoever may send less, does.
 */
import { databaseOfServer } from '../_shared/caller.ts'
import { judge } from '../_shared/judge.ts'
import { newcomer } from '../_shared/rooms.ts'

Deno.serve(async (request) => {
  const event = await newcomer(request).catch(() => undefined)
  if (event === undefined)
    return Response.json({ error: 'Only the room service is heard here.' }, { status: 401 })
  // After a failure the service tells it again.
  if (event) await judge(databaseOfServer(), event.room, event.id, event.may)
  return Response.json({})
})
