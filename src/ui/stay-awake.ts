/** Who needs the screen of a phone to stay on: once it is off, the phone soon stops the page too. */
const holders = new Set<string>()
let lock: Promise<WakeLockSentinel | undefined> | undefined

export function stayAwake(holder: string, on: boolean): void {
  if (holders.has(holder) === on) return
  if (on) holders.add(holder)
  else holders.delete(holder)
  hold()
}

function hold(): void {
  void lock?.then((held) => held?.release())
  lock = holders.size ? navigator.wakeLock?.request('screen').catch(() => undefined) : undefined
}

// The browser lets go of it whenever the page is hidden.
document.addEventListener('visibilitychange', () => {
  if (holders.size && !document.hidden) hold()
})
