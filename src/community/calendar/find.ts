import type { Finder } from '../../core/feature'
import { matching } from '../../core/search/find'
import { ms } from '../../lib/time'
import { readForSearch } from './data'
import { dayOf } from './rules'

let events: Awaited<ReturnType<typeof readForSearch>> | undefined

/** What is or was on the calendar, for the site search. */
export default [
  {
    name: 'Festivals & events',
    async find(words, most) {
      events ??= await readForSearch()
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
