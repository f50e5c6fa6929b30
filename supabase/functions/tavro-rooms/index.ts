/**
 * Sends those out of calls, classes and shows who may not be there any more, and closes what is over. The database
 * calls it whenever it has decided so. Its key alone opens the orders, so nobody else gets anything done here.
 */
import { databaseOfCaller, refusal } from '../_shared/caller.ts'
import { closeRoom, sendOut } from '../_shared/rooms.ts'

interface Order {
  room: string
  member: string | null
}

const carryOut = ({ room, member }: Order) => (member ? sendOut(room, member) : closeRoom(room))

Deno.serve(async (request) => {
  const { data, error } = await databaseOfCaller(request).rpc('srv_take_room_orders')
  if (error) return refusal(error)
  const orders = data as Order[]
  // The service may have been out of reach for a moment.
  const done = await Promise.allSettled(orders.map((order) => carryOut(order).catch(() => carryOut(order))))
  const failed = done.filter((one) => one.status === 'rejected')
  for (const { reason } of failed) console.error('Somebody may still be in a room:', reason)
  return Response.json({ done: done.length - failed.length }, { status: failed.length ? 502 : 200 })
})
