import { parseList } from '../rest/parse.ts'

type Test = (value: unknown, given: string) => boolean

/** Whether a row is among those that a listener asked for: `id=eq.2`, `status=in.(open,held)`. */
export function passes(row: Record<string, unknown>, filter: string): boolean {
  const [, column = '', operator = '', given = ''] = /^\s*(\w+)=(\w+)\.(.*)$/s.exec(filter) ?? []
  const value = row[column]
  // As in SQL, nothing is known of what is missing.
  return value !== null && value !== undefined && (tests[operator]?.(value, given) ?? false)
}

const tests: Record<string, Test> = {
  eq: (value, given) => compare(value, given) === 0,
  neq: (value, given) => compare(value, given) !== 0,
  lt: (value, given) => compare(value, given) < 0,
  lte: (value, given) => compare(value, given) <= 0,
  gt: (value, given) => compare(value, given) > 0,
  gte: (value, given) => compare(value, given) >= 0,
  in: (value, given) => parseList(given).some((one) => compare(value, one) === 0),
}

/** Numbers by their size, times by their moment, everything else letter by letter. */
function compare(value: unknown, given: string): number {
  const text = String(value)
  const read = typeof value === 'number' ? Number : isTime(text) && isTime(given) ? Date.parse : String
  const [left, right] = [read(text), read(given)]
  return left < right ? -1 : left > right ? 1 : left === right ? 0 : Number.NaN
}

const isTime = (text: string) => /^\d{4}-\d\d-\d\d([T ][\d:.]+([+-][\d:]+|Z)?)?$/.test(text)
