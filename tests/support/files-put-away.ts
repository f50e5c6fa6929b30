/** How many files the browser keeps for each list of a draft. Runs in the page. */
export async function filesPutAway(): Promise<number[]> {
  const [known] = await indexedDB.databases()
  if (!known) return []
  const opened = await new Promise<IDBDatabase>((done, fail) => {
    const asked = indexedDB.open(known.name!)
    asked.onsuccess = () => done(asked.result)
    asked.onerror = () => fail(asked.error)
  })
  const lists = await new Promise<unknown[][]>((done) => {
    const asked = opened.transaction(known.name!).objectStore(known.name!).getAll()
    asked.onsuccess = () => done(asked.result)
  })
  opened.close()
  return lists.map((files) => files.length)
}
