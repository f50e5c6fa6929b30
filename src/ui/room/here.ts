/** With what lets go of each. */
const rooms = new Map<object, () => void>()

/** This page is in a call, a class or a show, or on its way in. Whoever opens another one asks first. */
export const isInRoom = () => rooms.size > 0

/** The member wants to be somewhere else: whoever opened the others hears that they are over. */
export function leaveRooms(): void {
  for (const leave of [...rooms.values()]) leave()
}

export const comeIn = (room: object, leave: () => void) => void rooms.set(room, leave)
export const goOut = (room: object) => void rooms.delete(room)
