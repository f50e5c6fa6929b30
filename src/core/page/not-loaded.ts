import { inTime } from '../../lib/in-time'
import { codeNamedIn, isWhatWasAsked } from '../../lib/served'
import { MINUTE, SECOND } from '../../lib/time'
import { keep, recall } from '../../ui/storage'
import { endToast, toast } from '../../ui/toast'
import { Failure } from '../backend/call'
import { isFree } from './focus'

// What happens when code does not come. After a release the host may have lost what a page that stayed open asks for.

/** The line brings nothing, the page is not the newest, or the host has trouble. */
type Reason = 'line' | 'release' | 'host'

const ADVICE: Record<Reason, string> = {
  line: 'Check your connection and try again.',
  release: 'Tavro has been updated. Reload the page to go on.',
  host: 'Please try again in a moment.',
}
let reason: Reason = 'line'

/** What helps, as far as is known since the last `findReason`. */
export const advice = () => ADVICE[reason]

/** What the button beside it says. */
export const remedy = () => (reason === 'release' ? 'Reload' : 'Try again')

/** Goes over to the newest page where that is the reason and loses nothing, or offers it. */
export const findReason = (): Promise<void> => {
  finding ??= find().finally(() => {
    finding = undefined
  })
  return finding
}
let finding: Promise<void> | undefined

// Also where nobody tapped: whatever is awake on every page may be what is missing.
addEventListener('vite:preloadError', findReason)

/** The same for a place that shows `advice` and `remedy` itself: it need not be said twice. */
export async function findAdvice(): Promise<void> {
  await findReason()
  if (reason === 'release') endToast()
}

async function find(): Promise<void> {
  reason = await reasonNow()
  if (reason !== 'release') return
  if (isFree() && recall(RENEWED, 'tab') !== ownCode()) renew()
  else toast(ADVICE.release, MINUTE, { label: 'Reload', act: renew })
}

/** For what cannot wait: only what was being typed is kept. */
export async function renewAtOnce(): Promise<void> {
  await findReason()
  if (reason === 'release' && recall(RENEWED, 'tab') !== ownCode()) renew()
}

/** Code that was called by name has not come; the message says what helps. */
export class NotLoaded extends Failure {}

// Whoever calls and does not ask whether it worked leaves it to the page to tell the member.
addEventListener('unhandledrejection', (event) => {
  if (!(event.reason instanceof NotLoaded)) return
  event.preventDefault()
  void tellNotLoaded()
})

/** For a tap that led nowhere. */
export async function tellNotLoaded(): Promise<void> {
  await findReason()
  if (reason === 'release') return
  // Some browsers never ask again for code that once did not come: there only a new page helps.
  const reload = reason === 'host' ? { label: 'Reload', act: () => location.reload() } : undefined
  toast(`This could not be loaded. ${advice()}`, 8000, reload)
}

/** Once by itself for a page: where the old one comes again, the member decides. */
const RENEWED = 'tavro-renewed'
function renew(): void {
  keep(RENEWED, ownCode(), 'tab')
  location.reload()
}

/** The name of the page's first code, which tells its release. */
const ownCode = () =>
  new URL(document.querySelector<HTMLScriptElement>('script[type="module"]')!.src).pathname

const PATIENCE = 10 * SECOND

const reasonNow = (): Promise<Reason> => inTime(askHost(), PATIENCE).catch(() => 'line')

async function askHost(): Promise<Reason> {
  // The offline worker is the last file of a release, and names the others.
  const answer = await fetch('/sw.js', { cache: 'no-store' })
  const files = answer.ok ? await answer.text() : ''
  const isOther = files.includes('/assets/') && !files.includes(ownCode())
  return isOther && (await isWhole()) ? 'release' : 'host'
}

/** Not every host gets the files in that order: a page that came before its code would lead nowhere. */
async function isWhole(): Promise<boolean> {
  const page = await fetch('/', { cache: 'no-store' })
  const isThere = async (path: string) => {
    const { ok, headers } = await fetch(path, { method: 'HEAD', cache: 'no-store' })
    return ok && isWhatWasAsked(path, headers.get('content-type'))
  }
  return (await Promise.all(codeNamedIn(await page.text()).map(isThere))).every(Boolean)
}

/** Idle for so long, nobody reads at the place that a new page would lose. */
const IDLE = 10 * MINUTE
let touchedAt = Date.now()
for (const sign of ['pointerdown', 'keydown', 'scroll']) {
  addEventListener(sign, () => (touchedAt = Date.now()), { passive: true })
}

/** For a page whose offline worker belongs to a newer release. */
export function renewWhenIdle(): void {
  const look = setInterval(async () => {
    if (Date.now() - touchedAt < IDLE || !isFree()) return
    const found = await reasonNow()
    if (found === 'release') renew()
    // This page is the newest already.
    if (found !== 'line') clearInterval(look)
  }, MINUTE)
}
