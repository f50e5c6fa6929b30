import { untyped } from '../../core/backend/backend'
import { state } from '../../core/state'
import { SECOND } from '../../lib/time'
import type { Checkout, Sale, Shop } from './rules'

export const SALES_A_PAGE = 50

const TOO_SLOW =
  'The request took too long. Check your connection, then refresh to see whether it saved before trying again.'

/** Asks the shop's database. Nothing leaves without a network, and nobody waits longer than 20 seconds. */
async function ask<Answer>(name: string, values: object): Promise<Answer> {
  if (!navigator.onLine)
    throw new Error('You are offline. Reconnect before saving stock or completing a sale.')
  if (!state.sb) throw new Error('Please sign in again.')
  const request = untyped(state.sb).rpc(name, values)
  return bounded((signal) => request.abortSignal(signal))
}

interface Answered {
  data: unknown
  error: object | null
}

async function bounded<Answer>(send: (signal: AbortSignal) => PromiseLike<Answered>): Promise<Answer> {
  const stop = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  const tooSlow = new Promise<never>((_, fail) => {
    timer = setTimeout(() => {
      fail(Object.assign(new Error(TOO_SLOW), { code: 'NETWORK_TIMEOUT' }))
      stop.abort()
    }, 20 * SECOND)
  })
  try {
    const { data, error } = await Promise.race([send(stop.signal), tooSlow])
    if (error) throw error
    return data as Answer
  } finally {
    clearTimeout(timer)
  }
}

/** The logo that the shop still has travels once, and not with every sale. */
export async function readShop(branch: string): Promise<Shop> {
  const data = await ask<Shop>('tav_pos_v2_snapshot', { p_branch: branch || null })
  for (const { shop } of data.sales) shop.logo_data_url ??= data.shop!.logo_data_url
  return data
}
export const saveDetails = (values: object) => ask('tav_pos_v3_shop_save', values)
export const saveBranch = (values: object) => ask('tav_pos_branch_save', values)
export const saveItem = (id: string, data: object) => ask('tav_pos_product_save', { p_id: id, p_data: data })
export const changeStock = (values: object) => ask('tav_pos_v2_stock', values)
export const sell = (request: Checkout) => ask<Sale>('tav_pos_v2_checkout', request)
export const voidSale = (id: string, reason: string) => ask('tav_pos_void', { p_sale: id, p_reason: reason })

const sales = () => untyped(state.sb!).from('tav_pos_sales').select()

/** The sale that a request has made, if it arrived. */
export const saleOf = (request: string) =>
  bounded<Sale | null>((signal) => sales().eq('request_id', request).abortSignal(signal).maybeSingle())

interface OlderSales {
  sales: (Omit<Sale, 'shop'> & { letterhead: string })[]
  /** The shop as its receipts show it, logo and all, travels once for all that look the same. */
  shops: Record<string, Sale['shop']>
}

/** Only reads: it may take its time. */
export async function olderSales(p_branch: string, p_from: number): Promise<Sale[]> {
  const page = { p_branch, p_from, p_most: SALES_A_PAGE }
  const { data, error } = await untyped(state.sb!).rpc('tav_pos_older_sales', page)
  if (error) throw error
  const { sales, shops } = data as OlderSales
  return sales.map((sale) => ({ ...sale, shop: shops[sale.letterhead]! }))
}
