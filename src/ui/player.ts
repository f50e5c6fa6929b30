import { SECOND } from '../lib/time'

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

const isStuck = (player: HTMLMediaElement) =>
  !player.paused && !player.error && player.readyState < player.HAVE_FUTURE_DATA

const stuck = new WeakSet<HTMLMediaElement>()

/**
 * Phones hold on to a dead line and tell nobody: a player would wait for the rest of its file for ever. Call it when one
 * waits or stalls. While nothing arrives, the file is asked for beside it; once that is answered, the player goes on with
 * it from the same second.
 */
export async function outlastDeadLine(player: HTMLMediaElement): Promise<void> {
  if (stuck.has(player)) return
  stuck.add(player)
  let cameAt = Date.now()
  const comes = () => {
    cameAt = Date.now()
  }
  const isSilent = () => isStuck(player) && Date.now() - cameAt > 4 * SECOND
  player.addEventListener('progress', comes)
  while (isStuck(player)) {
    await new Promise((done) => setTimeout(done, SECOND))
    const { src } = player
    if (!src || !isSilent()) continue
    const address = anew(src)
    // By then it may have its file after all, or another one.
    if (!(await isAnswered(address)) || !isSilent() || player.src !== src) continue
    goOnLater(player)
    player.src = address
    player.play().catch(() => {})
    comes()
  }
  player.removeEventListener('progress', comes)
  stuck.delete(player)
}

/** Browsers let a second request for one address wait for the first. */
function anew(address: string): string {
  const next = new URL(address)
  next.searchParams.set('again', String(Date.now()))
  return next.href
}

async function isAnswered(address: string): Promise<boolean> {
  const line = new AbortController()
  const timer = setTimeout(() => line.abort(), 4 * SECOND)
  const isThere = await fetch(address, { cache: 'no-store', signal: line.signal }).then(
    () => true,
    () => false,
  )
  clearTimeout(timer)
  line.abort()
  return isThere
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
