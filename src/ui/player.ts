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

const watched = new WeakSet<HTMLMediaElement>()

/**
 * Phones hold on to a dead line and tell nobody: a player would wait for the rest of its file for ever. Call it when one
 * plays, waits or stalls. While it stands still and nothing arrives, the file is asked for beside it; once that is answered,
 * the player goes on with it from the same second.
 */
export async function outlastDeadLine(player: HTMLMediaElement): Promise<void> {
  if (watched.has(player)) return
  watched.add(player)
  let { src, currentTime: place } = player
  /** On the way back to the place with a new file: until it is there, a player may say that it stands at the start. */
  let returns = false
  let arrived = 0
  let movedAt = Date.now()
  const moves = () => {
    movedAt = Date.now()
  }
  const look = () => {
    const { currentTime, readyState, buffered } = player
    const before = arrived
    arrived = buffered.length && buffered.end(buffered.length - 1)
    if (arrived !== before) moves()
    if (player.src === src && (currentTime === place || !readyState || returns)) return
    ;({ src } = player)
    place = currentTime
    isBack()
  }
  const isBack = () => {
    returns = false
    moves()
  }
  player.addEventListener('progress', moves)
  while (!player.paused && !player.error) {
    await new Promise((done) => setTimeout(done, SECOND))
    look()
    // Browsers read up to the place without a word, and a slow line takes its time.
    const patience = (returns ? 30 : 4) * SECOND
    const isStill = () => !player.paused && src !== '' && Date.now() - movedAt > patience
    if (!isStill()) continue
    const address = anew(src)
    if (!(await isAnswered(address))) continue
    look()
    if (!isStill()) continue
    const goOn = () => {
      if (player.src !== address) return
      player.currentTime = place
      player.addEventListener('seeked', isBack, { once: true })
    }
    player.addEventListener('loadedmetadata', goOn, { once: true })
    player.src = src = address
    returns = true
    player.play().catch(() => {})
    moves()
  }
  player.removeEventListener('progress', moves)
  watched.delete(player)
}

/** Browsers let a second request for one address wait for the first. */
function anew(address: string): string {
  const next = new URL(address)
  next.searchParams.set('again', String(Date.now()))
  return next.href
}

/** Asks as players do: browsers keep their connections apart from those of the page's own questions. */
async function isAnswered(address: string): Promise<boolean> {
  const line = new AbortController()
  const timer = setTimeout(() => line.abort(), 4 * SECOND)
  const asPlayers: RequestInit = { mode: 'no-cors', credentials: 'include' }
  const isThere = await fetch(address, { ...asPlayers, cache: 'no-store', signal: line.signal }).then(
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
