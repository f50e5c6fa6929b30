import type { IDBPDatabase } from 'idb'
import { type BareFile, bareFile, wholeFile } from '../../lib/bare-files'
import { randomHex } from '../../lib/ids'
import { DAY } from '../../lib/time'
import { chosenFiles } from '../../ui/chosen-files'
import { draftOf, FILES, keepDraft } from './drafts'

/** Chosen photos or clips that outlive a reload, like the text beside them; `place` names them among the drafts. */
export function keptFiles<File extends Blob>(place: string, redraw: () => void) {
  const kept = draftOf<string>(place)
  const key = kept ?? `${Date.now()} ${randomHex()}`
  let shelved: readonly File[] = []
  /** One write at a time, and only what is chosen by then. */
  let turn = Promise.resolve()
  const choice = chosenFiles<File>(() => {
    redraw()
    keepDraft(place, files.count ? key : null)
    turn = turn.then(write).then(
      () => tell(true),
      () => tell(false),
    )
  })
  /** The device may have no room for them. */
  const files = Object.assign(choice, { isKept: true })
  function tell(isKept: boolean): void {
    if (files.isKept === isKept) return
    files.isKept = isKept
    redraw()
  }
  if (kept) turn = restore().catch(() => {})
  return files

  async function restore(): Promise<void> {
    const list = files.items
    const kept: (File | BareFile)[] = (await (await openShelf()).get(FILES, key)) ?? []
    const found = kept.map((file) => wholeFile(file) as File)
    shelved = found
    // Thrown away meanwhile.
    if (list !== files.items) return
    for (const file of found) files.put(file)
  }

  async function write(): Promise<void> {
    const chosen = files.items.map((one) => one.file)
    if (chosen.length === shelved.length && chosen.every((file, index) => file === shelved[index])) return
    const shelf = await openShelf()
    if (!chosen.length) await shelf.delete(FILES, key)
    else {
      await shelf
        .put(FILES, chosen, key)
        .catch(async () => shelf.put(FILES, await Promise.all(chosen.map(bareFile)), key))
    }
    shelved = chosen
  }
}

let shelf: Promise<IDBPDatabase> | undefined

/** The browser's own database, because files are too large for its other storage. */
function openShelf(): Promise<IDBPDatabase> {
  shelf ??= import('idb').then(async ({ openDB }) => {
    const opened = await openDB(FILES, 1, {
      upgrade: (made) => void made.createObjectStore(FILES),
      // A sign-out takes it away.
      blocking() {
        opened.close()
        shelf = undefined
      },
    })
    // Left behind by tabs that were closed.
    for (const key of await opened.getAllKeys(FILES)) {
      if (Number.parseInt(String(key), 10) < Date.now() - 7 * DAY) await opened.delete(FILES, key)
    }
    return opened
  })
  return shelf
}
