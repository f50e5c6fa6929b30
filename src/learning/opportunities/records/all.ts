import type { Opportunity } from '../rules'
import { LEADING } from './leading'
import { NATIONAL } from './national'
import { ONDO } from './ondo'

/**
 * The directory's own entries, in the order in which they show. Whoever has looked an entry up at its provider writes the
 * day into `checked`; `npm run sources` lists the pages. A closing date stands only where the provider gives it.
 */
export const OPPORTUNITIES: Opportunity[] = [...LEADING, ...ONDO, ...NATIONAL]
