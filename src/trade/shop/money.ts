/** No line and no sale is above ₦100 billion. */
const MOST = 10_000_000_000_000
const TOO_LARGE = 'Sale total is too large.'

/** What an amount needs to know of a line of the sale: the price in kobo, and the quantity as it was typed. */
interface Priced {
  price_kobo: number
  quantity: string
}

/** The till's arithmetic: whole kobo and whole thousandths of a unit, never fractions. The database reckons the same way. */
export const TavroPOSMath = {
  /** A typed price in kobo. */
  money: (said: unknown) =>
    whole(said, /^(\d{1,11})(?:\.(\d{1,2}))?$/, 2, 'Enter a price with up to two decimal places.'),

  /** A typed quantity in thousandths. */
  quantity: (said: unknown) =>
    whole(said, /^(\d{1,9})(?:\.(\d{1,3}))?$/, 3, 'Use a quantity with up to three decimal places.'),

  /** Half a kobo counts up. */
  line(price: number, quantity: unknown): number {
    const total = (BigInt(price) * BigInt(TavroPOSMath.quantity(quantity)) + 500n) / 1000n
    if (total > MOST) throw new Error(TOO_LARGE)
    return Number(total)
  },

  total(cart: Priced[]): number {
    let total = 0
    for (const { price_kobo, quantity } of cart) total += TavroPOSMath.line(price_kobo, quantity)
    if (!Number.isSafeInteger(total) || total > MOST) throw new Error(TOO_LARGE)
    return total
  },

  /** "₦1,234.50" */
  format: (kobo?: number | string | null) => naira.format(Number(kobo || 0) / 100),
}
const naira = new Intl.NumberFormat('en-NG', { style: 'currency', currency: 'NGN' })

function whole(said: unknown, form: RegExp, decimals: number, refusal: string): number {
  const [, units, rest = ''] = String(said).trim().match(form) ?? []
  if (!units) throw new Error(refusal)
  return Number(units + rest.padEnd(decimals, '0'))
}
