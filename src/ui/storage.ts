/** The browser's storage, which may be full, switched off or damaged. It keeps for the whole device, or for this tab alone. */
type Where = 'device' | 'tab'
const shelf = (where: Where) => (where === 'tab' ? sessionStorage : localStorage)

/** What the device does not take stays in this tab, also through a reload: it has room of its own. */
const SPILLED = 'not-on-device '
/** What the tab does not take either is here for as long as the page is open. */
const unkept = new Map<string, string>()

export function recall(key: string, where: Where = 'device'): string | null {
  const here = where === 'tab' ? unkept.get(key) : recall(SPILLED + key, 'tab')
  try {
    return here ?? shelf(where).getItem(key)
  } catch {
    return null
  }
}

/** Keeps a text under a key; null forgets it. */
export function keep(key: string, value: string | null, where: Where = 'device'): void {
  if (where === 'tab') unkept.delete(key)
  else keep(SPILLED + key, null, 'tab')
  try {
    if (value === null) shelf(where).removeItem(key)
    else shelf(where).setItem(key, value)
  } catch {
    if (value === null) return
    if (where === 'tab') unkept.set(key, value)
    else keep(SPILLED + key, value, 'tab')
  }
}

/** Whether the device has taken it, so that it outlives the visit. */
export const isKept = (key: string) => recall(SPILLED + key, 'tab') === null

export function recallJson(key: string, where: Where = 'device'): unknown {
  try {
    return JSON.parse(recall(key, where) ?? 'null')
  } catch {
    return null
  }
}
