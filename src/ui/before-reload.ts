import { recall } from './storage'

const [opening] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]

/**
 * What this tab has kept under a key, for a page that is here again: phones take a page out of their memory and load it
 * anew by themselves. Nothing for a page that somebody has opened.
 */
export const beforeReload = (key: string): string | null =>
  opening && opening.type !== 'navigate' ? recall(key, 'tab') : null
