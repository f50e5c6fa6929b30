// What players need.

/** A player whose address has run out gets another: once it has its file again, it goes on from the same second. */
export function goOnLater(player: HTMLMediaElement): void {
  const { currentTime, paused } = player
  const goOn = () => {
    player.currentTime = currentTime
    if (!paused) player.play().catch(() => {})
  }
  player.addEventListener('loadedmetadata', goOn, { once: true })
}

/** A player that is done with would go on loading what nobody watches. */
export function release(player: HTMLMediaElement): void {
  player.removeAttribute('src')
  player.load()
}

// ---- To read a clip that was chosen on this device, in a player that nobody looks at

export async function seek(player: HTMLVideoElement, time: number): Promise<void> {
  const arrived = happens(player, 'seeked', 'Could not seek to the start.', 10)
  player.currentTime = time
  await arrived
}

/** Clips recorded in a browser do not say how long they are until they have been read to the end. */
export async function findLength(player: HTMLVideoElement): Promise<number> {
  if (player.duration === Number.POSITIVE_INFINITY) {
    await seek(player, 1e7).catch(() => {})
    await seek(player, 0).catch(() => {})
  }
  return player.duration
}

/** Waits for an event; an error event, or too many seconds, fails with the sentence. */
export function happens(target: EventTarget, event: string, failure: string, atMost?: number): Promise<void> {
  return new Promise<void>((done, fail) => {
    const give = () => fail(new Error(failure))
    const timer = atMost && setTimeout(give, atMost * 1000)
    const once = { once: true }
    target.addEventListener(event, () => done(), once)
    target.addEventListener('error', give, once)
    if (timer) target.addEventListener(event, () => clearTimeout(timer), once)
  })
}
