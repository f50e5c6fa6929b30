import type { Database } from './ground.ts'

/**
 * Does the work after commits, and at once for those before: once more when others came meanwhile, never twice at the
 * same time. Gives what ends it, which waits for work under way.
 */
export function afterCommits(database: Database, work: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | undefined
  let waiting = false
  let ended = false

  async function catchUp() {
    while (waiting && !ended) {
      waiting = false
      await work().catch((error) => console.error('After a commit:', error))
    }
    running = undefined
  }

  function begin() {
    waiting = true
    running ??= catchUp()
  }
  database.onCommit(begin)
  begin()
  return async () => {
    ended = true
    await running
  }
}
