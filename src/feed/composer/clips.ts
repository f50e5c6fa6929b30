import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { toast } from '../../ui/toast'
import { clipProblem, clipType } from './rules'

/** A clip that waits to be published, and the address under which the page plays it. */
export interface Clip {
  file: File
  url: string
}

/** The clips of a draft, chosen or filmed. `chosen` counts its photos and videos together. */
export function makeClipList(chosen: () => number, redraw: () => void) {
  let items: Clip[] = []

  const list = {
    get items(): readonly Clip[] {
      return items
    },
    get count() {
      return items.length
    },

    /** Adds a clip, or tells the member why not. */
    set(file: File): boolean {
      const problem = clipProblem(file, chosen())
      if (problem) {
        toast(problem)
        return false
      }
      const typed = new File([file], file.name, { type: clipType(file)! })
      items.push({ file: typed, url: URL.createObjectURL(typed) })
      redraw()
      return true
    },
    remove(clip: Clip): void {
      items = items.filter((one) => one !== clip)
      URL.revokeObjectURL(clip.url)
      redraw()
    },
    /** Puts an edited clip in the place of the one it was made from, if that is still there. */
    replace(clip: Clip, file: File): void {
      if (!items.includes(clip)) return
      URL.revokeObjectURL(clip.url)
      Object.assign(clip, { file, url: URL.createObjectURL(file) })
      redraw()
    },
    clear(): void {
      for (const { url } of items) URL.revokeObjectURL(url)
      items = []
      redraw()
    },

    view: (locked: boolean, edit: (clip: Clip) => void) =>
      items.length
        ? repeat(
            items,
            (clip) => clip,
            (clip, index) => html`<div class="cp-video">
              <video
                src=${clip.url}
                controls
                playsinline
                preload="metadata"
                aria-label="Selected video ${index + 1}"
              ></video>
              <small>${clip.file.name} · ${(clip.file.size / 1024 / 1024).toFixed(1)} MB</small>
              <div class="row-of">
                <button class="btn small" type="button" ?disabled=${locked} @click=${() => edit(clip)}>
                  Edit video ${index + 1}
                </button>
                <button class="btn small" type="button" ?disabled=${locked} @click=${() => list.remove(clip)}>
                  Remove video ${index + 1}
                </button>
              </div>
            </div>`,
          )
        : nothing,
  }
  return list
}
