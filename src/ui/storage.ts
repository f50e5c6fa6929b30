/**
 * The browser's storage, which may be full, switched off or damaged: what it does not take is kept for as long as the page
 * is open. It keeps for the whole device, or for this tab alone.
 */
type Where = 'device' | 'tab'
const shelf = (where: Where) => (where === 'tab' ? sessionStorage : localStorage)

const unkept = new Map<string, string>()

export function recall(key: string, where: Where = 'device'): string | null {
  const here = unkept.get(where + key)
  if (here !== undefined) return here
  try {
    return shelf(where).getItem(key)
  } catch {
    return null
  }
}

/** Keeps a text under a key; null forgets it. */
export function keep(key: string, value: string | null, where: Where = 'device'): void {
  unkept.delete(where + key)
  try {
    if (value === null) shelf(where).removeItem(key)
    else shelf(where).setItem(key, value)
  } catch {
    if (value !== null) unkept.set(where + key, value)
  }
}

/** Whether the browser has taken it, so that it outlives the page. */
export const isKept = (key: string, where: Where = 'device') => !unkept.has(where + key)

export function recallJson(key: string, where: Where = 'device'): unknown {
  try {
    return JSON.parse(recall(key, where) ?? 'null')
  } catch {
    return null
  }
}
