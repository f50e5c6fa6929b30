import { OPPORTUNITIES } from '../src/learning/opportunities/records/all.ts'
import { FIRST_CHECK } from '../src/learning/opportunities/rules.ts'

// `npm run sources` lists the official pages behind the directory of opportunities, what was looked at longest ago first.
// Whoever has read one writes the day into `checked` of the entries named beside it.

const pages = new Map<string, { checked: string; ids: string[] }>()
for (const { id, url, source, extraSource, checked = FIRST_CHECK } of OPPORTUNITIES) {
  for (const address of new Set([url, source, extraSource ?? url])) {
    const page = pages.get(address) ?? { checked, ids: [] }
    const [first = checked] = [page.checked, checked].sort()
    pages.set(address, { checked: first, ids: [...page.ids, id] })
  }
}
const rows = [...pages].sort(([, one], [, other]) => one.checked.localeCompare(other.checked))
for (const [address, { checked, ids }] of rows)
  console.log(`${checked}  ${address}\n            ${ids.join(', ')}`)
