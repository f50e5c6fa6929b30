/**
 * Sends those out of calls, classes and shows who may not be there any more, and closes what is over. The database
 * calls it whenever it has decided so, and every minute as long as there is something left to do or to look after. Its
 * key alone opens the orders, so nobody else gets anything done here.
 */
import { databaseOfCaller, refusal } from '../_shared/caller.ts'
import { judge } from '../_shared/judge.ts'
import { closeRoom, peopleIn, sendOut } from '../_shared/rooms.ts'

interface Order {
  id: number
  room: string
  /** Null for everybody. */
  member: string | null
  /** It was carried out before: somebody looks whether it still holds. */
  done: boolean
  /** Some time has passed, and the member may have been let in again. */
  late: boolean
}

Deno.serve(async (request) => {
  const database = databaseOfCaller(request)
  const { data, error } = await database.rpc('srv_take_room_orders')
  if (error) return refusal(error)

  /** Says whether somebody had to go. */
  async function carryOut({ room, member, late }: Order): Promise<boolean> {
    if (!late) {
      await (member ? sendOut(room, member) : closeRoom(room))
      return true
    }
    const inside = (await peopleIn(room)).filter((id) => !member || id === member)
    const stays = await Promise.all(inside.map((id) => judge(database, room, id)))
    return stays.includes(false)
  }

  const orders = data as Order[]
  // The service may have been out of reach for a moment.
  const tried = await Promise.allSettled(orders.map((order) => carryOut(order).catch(() => carryOut(order))))
  const done = orders.filter((order, at) => {
    const { value } = tried[at] as Partial<PromiseFulfilledResult<boolean>>
    return value || (value === false && !order.done)
  })
  if (done.length) await database.rpc('srv_room_orders_done', { p_orders: done.map(({ id }) => id) })
  const failed = tried.filter((one) => one.status === 'rejected')
  for (const { reason } of failed) console.error('Somebody may still be in a room:', reason)
  return Response.json({ done: done.length }, { status: failed.length ? 502 : 200 })
})
