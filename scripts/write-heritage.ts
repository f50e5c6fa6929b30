// Writes the entries with which a demo town's archive begins into its seed, from the texts that the page compares with
// them: npx tsx scripts/write-heritage.ts
import { writeFile } from 'node:fs/promises'
import { pathToFileURL } from 'node:url'
import { CREDIT, FIRST_ENTRIES } from '../src/community/heritage/first-entries'

export const SEED = 'supabase/seeds/heritage_first.sql'

const quoted = (value: string | number | null) =>
  typeof value === 'string' ? `'${value.replaceAll("'", "''")}'` : String(value)

export function seedText(): string {
  const rows = Object.entries(FIRST_ENTRIES).map(([id, entry], index) => {
    const { title, category, account_type, year, date_note, source_name, body } = entry
    const values = [
      id,
      title,
      category,
      account_type,
      year,
      date_note,
      source_name,
      CREDIT,
      'published',
      body,
    ]
    return `  (${values.map(quoted).join(', ')}, now() - interval '${60 + index} days')`
  })
  return `-- Written by scripts/write-heritage.ts from src/community/heritage/first-entries.ts.

insert into app.heritage_entries (
  id, title, category, account_type, year, date_note, source_name, credit, status, body, created_at
) values
${rows.join(',\n')};
`
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await writeFile(SEED, seedText())
