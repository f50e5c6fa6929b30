import { insist } from '../../core/backend/insist'
import { storeBy } from '../../core/backend/store-row'
import { state } from '../../core/state'
import type { Listing, Sector, toSave } from './rules'

const MOST = 300
/** What comes at first; the others once somebody reads on or looks for something. */
export const FIRST = 60
const listings = () => state.sb!.from('tav_market_items').select('*')

export async function newestListings(all: boolean): Promise<Listing[]> {
  const newest = listings().order('created_at', { ascending: false }).order('id')
  return (await newest.limit(all ? MOST : FIRST).throwOnError()).data
}

/** How many are offered in a market, as far as the page would read them. */
export async function countIn(sector: Sector): Promise<number> {
  const offered = state
    .sb!.from('tav_market_items')
    .select('id', { count: 'exact', head: true })
    .eq('status', 'active')
  const here =
    sector === 'local' ? offered.not('category', 'in', '(cocoa,wood)') : offered.eq('category', sector)
  return Math.min(MOST, (await here.throwOnError()).count ?? 0)
}

/** Everything that the member has posted, however long ago. */
export async function ownListings(me: string): Promise<Listing[]> {
  const own = listings().eq('seller_id', me).order('created_at', { ascending: false }).limit(MOST)
  return (await own.throwOnError()).data
}

export async function activeListing(id: string): Promise<Listing | null> {
  return (await listings().eq('id', id).eq('status', 'active').maybeSingle().throwOnError()).data
}

interface News {
  /** To ask with next time. */
  until: string
  listings: Listing[]
  /** Ids of those that nobody but their member sees any more. */
  gone: string[]
}

/** What has changed since; null when that was so much that the list is better read anew. */
export async function newsSince(since: string): Promise<News | null> {
  const { data } = await state.sb!.rpc('tav_market_news', { p_since: since }).throwOnError()
  const news = data as unknown as News
  return news.listings.length + news.gone.length < MOST ? news : null
}

/** Stores the listing under this id, be it new or known. A lost answer never makes a second one. */
export const saveListing = (id: string, isNew: boolean, listing: ReturnType<typeof toSave>) =>
  storeBy<string>(id, () =>
    state.sb!.rpc('tav_market_save', { p_item: isNew ? null : id, p_data: listing, p_id: id }),
  )

export const setStatus = (id: string, status: string) =>
  insist(() => state.sb!.rpc('tav_market_status', { p_item: id, p_status: status }))
