const rooms = new Set<object>()

/** This page is in a call, a class or a show, or on its way in. Whoever opens another one asks first. */
export const isInRoom = () => rooms.size > 0

export const comeIn = (room: object) => void rooms.add(room)
export const goOut = (room: object) => void rooms.delete(room)
