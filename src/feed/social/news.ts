import { renderPlace } from '../../core/frame'
import { uid } from '../../core/people'
import { state } from '../../core/state'
import { SECOND } from '../../lib/time'
import { merged } from '../../ui/merged'
import { poll } from '../../ui/poll'
import { settle } from '../../ui/settle'
import { afterDrawing } from '../draw-posts'
import { type Follow, social, wanted } from './record'

interface News {
  follows?: Part<Follow[]>
  followers?: Part<[string, number][]>
  views?: Part<[string, number][]>
  reposts?: Part<typeof state.reposts>
  reposted?: Part<string[]>
}
interface Part<Rows> {
  mark: string
  rows: Rows | null
}

const EVERY = 15 * SECOND
/** How often the page looks whether it is time to ask: every own follow moves that time. */
const LOOK = 2 * SECOND

let owner = uid()
/** The mark of each part as last read: what the backend need not send again. */
let known: Record<string, string> = {}
let asked = 0

/** Asks what is new among follows, followers, views and reposts. Without `force` at most every fifteen seconds. */
export const refresh = (force = false): Promise<void> =>
  force || Date.now() - asked >= EVERY ? ask() : Promise.resolve()

const ask = merged(async () => {
  const { sb } = state
  if (!sb) return false
  forgetOthers()
  asked = Date.now()
  const members = [...wanted]
  const { data, error } = await sb.rpc('tav_feed_news', { p_known: known, p_members: members })
  if (error || owner !== uid()) return true
  take(data as News)
  return true
})

/** What belongs to one member goes with that member. Follower totals are public and stay. */
function forgetOthers(): void {
  if (owner === uid()) return
  owner = uid()
  known = {}
  Object.assign(social, { follows: [], views: null })
  social.changes++
}

function take(news: News): void {
  const answered = Object.entries(news)
  if (!answered.length) return
  for (const [part, { mark }] of answered) known[part] = mark
  const { follows, followers, views, reposts, reposted } = news
  if (follows) social.follows = follows.rows ?? []
  if (followers) social.followers = new Map([...social.followers, ...(followers.rows ?? [])])
  if (views) social.views = new Map(views.rows)
  if (reposts) state.reposts = reposts.rows ?? []
  if (reposted) state.myReposts = new Set(reposted.rows)
  social.changes++
  renderPlace()
  dispatchEvent(new Event('tavro-social-news'))
}

const askSoon = settle(() => void refresh(true), 200)

/** New authors on the page are worth a question of their own. */
export function askForNewcomers(): void {
  if ([...wanted].some((id) => !social.followers.has(id))) askSoon()
}

const postsShow = () => state.view === 'thread' || (state.view === 'list' && state.cat !== 'events')
const refreshPosts = () => (postsShow() ? refresh() : undefined)

/** Asks again and again while posts are on show, and at once when the member comes back to them. */
export function followNews(): void {
  poll(refreshPosts, LOOK)
  afterDrawing.push(refreshPosts, askForNewcomers)
  void refresh(true)
}
