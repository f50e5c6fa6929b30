/**
 * The browser's storage, which may be full, switched off or damaged: a preference then simply is not kept. It keeps for
 * the whole device, or for this tab alone.
 */
type Where = 'device' | 'tab'
const shelf = (where: Where) => (where === 'tab' ? sessionStorage : localStorage)

export function recall(key: string, where: Where = 'device'): string | null {
  try {
    return shelf(where).getItem(key)
  } catch {
    return null
  }
}

/** Keeps a text under a key; null forgets it. */
export function keep(key: string, value: string | null, where: Where = 'device'): void {
  try {
    if (value === null) shelf(where).removeItem(key)
    else shelf(where).setItem(key, value)
  } catch {
    // Nothing depends on a preference being kept.
  }
}

export function recallJson(key: string, where: Where = 'device'): unknown {
  try {
    return JSON.parse(recall(key, where) ?? 'null')
  } catch {
    return null
  }
}
