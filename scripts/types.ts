import { startTown } from '../platform/index.ts'
import { writeTypes } from '../platform/types.ts'

const file = 'src/core/database.types.ts'

/** Writes the types of the migrated database for the page's client. */
const town = await startTown()
await writeTypes(town.ground.database, file)
await town.close()
console.log(`${file} is up to date.`)
