import { readdirSync } from 'node:fs'
import { join } from 'node:path'

/**
 * `npm run bench` measures what the site promises about its speed and judges nothing; `npm run bench -- feed` takes
 * only the files of that name. Each exported function of a `*.bench.ts` gives a list of figures.
 */
export interface Figure {
  what: string
  measured: number
  unit: string
  /** What the site promises: one of the two. */
  atMost?: number
  atLeast?: number
}

const words = process.argv.slice(3)
const root = join(import.meta.dirname, '..')
const files = ['bench', 'src']
  .flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' }).map((name) => join(folder, name)),
  )
  .filter(
    (name) => name.endsWith('.bench.ts') && (!words.length || words.some((word) => name.includes(word))),
  )
  .sort()

for (const file of files) {
  console.log(`\n${file}`)
  const figures: Figure[] = []
  for (const measure of Object.values(await import(join(root, file)))) {
    if (typeof measure === 'function') figures.push(...(await measure()))
  }
  print(figures)
}
process.exit()

function print(figures: Figure[]): void {
  const rows = figures.map(({ what, measured, unit, atMost, atLeast }) => [
    what,
    `${measured < 10 ? measured.toFixed(1) : Math.round(measured)} ${unit}`,
    atMost === undefined ? `at least ${atLeast} ${unit}` : `at most ${atMost} ${unit}`,
  ])
  const widths = [0, 1, 2].map((column) => Math.max(0, ...rows.map((row) => row[column]!.length)))
  for (const [what, measured, promise] of rows) {
    console.log(`${what!.padEnd(widths[0]!)}  ${measured!.padStart(widths[1]!)}  ${promise}`)
  }
}
