import type { Feature } from '../../core/features/feature'
import { state } from '../../core/state'
import { ms, SECOND } from '../../lib/time'
import { byId, draw } from '../../ui/draw'
import { poll } from '../../ui/poll'
import { startSound } from '../../ui/sound'
import { keep, recall, recallJson } from '../../ui/storage'
import { isSeason, mayVisit, PAUSE, toVisits } from './rules'

// Awake on every page: Santa comes by himself now and then, and when a moderator lets him greet everybody.

export interface SantaEvent {
  id: string
  expires_at: string
}

const SEEN = 'tavro-santa-event-seen'
let seen = recall(SEEN)
/** One that came while the member was busy. */
let pending: SantaEvent | null = null
let isComing = false

const isOver = ({ expires_at }: SantaEvent) => ms(expires_at) <= Date.now()

/** Plays a greeting for everybody, once in this browser. */
export async function greet(event: SantaEvent | null): Promise<void> {
  if (!event || event.id === seen || isOver(event)) return
  pending = event
  // He may be told of again while his pictures load.
  if (isComing) return
  isComing = true
  const played = await import('./santa').then(({ play }) => play()).catch(() => false)
  isComing = false
  if (!played) return
  seen = event.id
  keep(SEEN, seen)
  pending = null
}

/** For what the change feed has not told: a page that has just opened, or a line that was down. */
async function look(): Promise<void> {
  const { data } = await state.sb!.rpc('tav_santa_event')
  await greet(data as unknown as SantaEvent | null)
}

poll(() => {
  if (pending && isOver(pending)) pending = null
  if (pending) return greet(pending)
}, 2 * SECOND)

poll(() => state.sb?.realtime.isConnected() || look(), 15 * SECOND)

// ---- By himself

export const VISITS = 'tavro-santa-visits-v1'
let notBefore = Date.now() + 45 * SECOND
export const rest = () => {
  notBefore = Date.now() + PAUSE
}

poll(async () => {
  const now = Date.now()
  if (now >= notBefore && mayVisit(toVisits(recallJson(VISITS)), now)) {
    await (await import('./santa')).visit()
  }
}, 4 * SECOND)

export const MUTED = 'tavro-santa-muted'
/** Browsers let him be heard only if the page was touched before. */
const wakeSound = () => isSeason(Date.now()) && recall(MUTED) !== '1' && startSound()
addEventListener('click', wakeSound)
addEventListener('keydown', wakeSound)

// ---- For moderators

/** Stands first on their Activity page, whoever draws the rest of that. */
function panel(): void {
  const place = byId('activityView')
  if (!place || !state.isModerator) return byId('santaPanel')?.remove()
  if (byId('santaPanel')) return
  const own = document.createElement('div')
  own.id = 'santaPanel'
  place.prepend(own)
  void import('./panel').then(({ santaPanel }) => draw(own, santaPanel))
}

export default {
  news: { tav_santa_events: ({ new: event }) => greet(event) },
  refresh: look,
  everywhere: panel,
} satisfies Feature
