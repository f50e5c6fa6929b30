import type { Finder } from '../../core/features/feature'
import { matching } from '../../core/search/find'
import { fmtDate, MINUTE } from '../../lib/time'
import { readForSearch } from './data'
import { nearest, type TownEvent } from './rules'

let events: TownEvent[] = []
let readAt = 0

/** What is or was on the calendar, for the site search. */
export default [
  {
    name: 'Festivals & events',
    order: 20,
    async find(words, most) {
      // Not at every key.
      if (Date.now() - readAt > MINUTE) {
        events = await readForSearch()
        readAt = Date.now()
      }
      const found = matching(events, (one) => `${one.title} ${one.place} ${one.details} ${one.kind}`, words)
      return {
        count: found.length,
        rows: nearest(found, most).map((event) => ({
          icon: '📅',
          title: event.title,
          line: `${fmtDate(event.startsAt, undefined, 'en-GB')}${event.place ? ` · ${event.place}` : ''}`,
          body: event.details,
          address: `#event-${event.id}`,
        })),
      }
    },
  },
] satisfies Finder[]
