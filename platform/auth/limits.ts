/** Counts what a sender did in the last seconds; false once it was too much. */
export function limit(most: number, seconds: number): (sender: string) => boolean {
  const times = new Map<string, number[]>()
  return (sender) => {
    const since = Date.now() - seconds * 1000
    const recent = (times.get(sender) ?? []).filter((time) => time > since)
    if (recent.length >= most) return false
    times.set(sender, [...recent, Date.now()])
    return true
  }
}
