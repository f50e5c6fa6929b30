/** A file that a member has chosen, and the address under which the page shows it. */
export interface Chosen<F extends Blob = Blob> {
  file: F
  url: string
}

/** Photos or clips that wait on the device. Their addresses end with them; `redraw` runs at every change. */
export function chosenFiles<F extends Blob>(redraw: () => void) {
  let items: Chosen<F>[] = []
  return {
    /** Another list after `clear`, so that whoever still prepares a file can see that nobody wants it any more. */
    get items(): readonly Chosen<F>[] {
      return items
    },
    get count() {
      return items.length
    },
    put(file: F): void {
      items.push({ file, url: URL.createObjectURL(file) })
      redraw()
    },
    remove(item: Chosen<F>): void {
      if (!items.includes(item)) return
      items.splice(items.indexOf(item), 1)
      URL.revokeObjectURL(item.url)
      redraw()
    },
    /** Puts an edited file in the place of the one it was made from, if that is still chosen. */
    replace(item: Chosen<F>, file: F): void {
      if (!items.includes(item)) return
      URL.revokeObjectURL(item.url)
      Object.assign(item, { file, url: URL.createObjectURL(file) })
      redraw()
    },
    clear(): void {
      for (const { url } of items) URL.revokeObjectURL(url)
      items = []
      redraw()
    },
  }
}
