import type { Finder } from '../../core/features/feature'
import { matching } from '../../core/search/find'
import { MINUTE, ms } from '../../lib/time'
import { readForSearch } from './data'
import { dayOf } from './rules'

let events: Awaited<ReturnType<typeof readForSearch>> = []
let readAt = 0

/** What is or was on the calendar, for the site search. */
export default [
  {
    name: 'Festivals & events',
    async find(words, most) {
      // Not at every key.
      if (Date.now() - readAt > MINUTE) {
        events = await readForSearch()
        readAt = Date.now()
      }
      const found = matching(events, (event) => `${event.title} ${event.place} ${event.details}`, words)
      return {
        count: found.length,
        rows: found.slice(0, most).map((event) => ({
          icon: '📅',
          title: event.title,
          line: `${dayOf(ms(event.starts_at))}${event.place ? ` · ${event.place}` : ''}`,
          body: event.details,
          address: `#event-${event.id}`,
        })),
      }
    },
  },
] satisfies Finder[]
