import { release, unfitForTown } from '../platform/migrations.ts'

/** `npm run release`: a live town has the migrations as they are now. From here on a test keeps them so. */
const problems = await unfitForTown('supabase')
if (problems.length) {
  console.error(problems.join('\n'))
  process.exit(1)
}
console.log(`${await release('supabase')} migrations are released. Commit supabase/released.json.`)
