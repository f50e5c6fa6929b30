const BURST = 30

/** Lets each sender do something 30 times at once, then at the pace of `most` in five minutes; false means too fast. */
export function limit(most: number): (sender: string) => boolean {
  const senders = new Map<string, { left: number; at: number }>()
  return (sender) => {
    const now = Date.now()
    const { left, at } = senders.get(sender) ?? { left: BURST, at: now }
    const free = Math.min(BURST, left + ((now - at) * most) / (5 * 60_000))
    const may = free >= 1
    senders.set(sender, { left: may ? free - 1 : free, at: now })
    return may
  }
}
