import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { icon } from '../ui/icon'
import { shrink } from '../ui/pictures'
import { toast } from '../ui/toast'
import { uploadFiles } from './files'
import './picker.css'

const MOST_BYTES = 5 * 1024 * 1024

/** A photo that waits to be uploaded, and the address under which the page shows it. */
export interface Photo {
  blob: Blob
  url: string
}

/**
 * The photos that a member has chosen for a post, a comment or a logo. They stay on the device until `upload`.
 *
 *     const photos = makePicker(2, redraw)
 *     html`<input type="file" accept=${PHOTOS} multiple hidden @change=${photos.choose} />${photos.thumbs()}`
 */
export function makePicker(limit: number | (() => number), redraw: () => void) {
  let items: Photo[] = []
  let turn: Promise<void> = Promise.resolve()

  async function addInOrder(files: readonly File[]): Promise<void> {
    const list = items
    for (const file of files) {
      const most = typeof limit === 'number' ? limit : limit()
      if (list.length >= most) {
        toast(`You can add up to ${most} photos with your selected media.`)
        return
      }
      const blob = await shrink(file).catch(() => null)
      // Emptied while this photo was being prepared: it belongs to what the member has just thrown away.
      if (list !== items) return
      if (!blob) toast('Use JPG, PNG, WebP or GIF photos.')
      else if (blob.size > MOST_BYTES) toast('That photo is too large. Pick one under 5 MB.')
      else list.push({ blob, url: URL.createObjectURL(blob) })
      redraw()
    }
  }

  function remove(photo: Photo): void {
    if (!items.includes(photo)) return
    items.splice(items.indexOf(photo), 1)
    URL.revokeObjectURL(photo.url)
    redraw()
  }

  const picker = {
    get items(): readonly Photo[] {
      return items
    },
    get count() {
      return items.length
    },

    add(files: readonly File[]): Promise<void> {
      turn = turn.then(() => addInOrder(files))
      return turn
    },
    /** For the `change` of a file input. */
    choose(event: Event): Promise<void> {
      return picker.add(takeFiles(event.target as HTMLInputElement))
    },
    remove,
    /** Puts an edited photo in the place of the one it was made from, if that is still chosen. */
    replace(photo: Photo, blob: Blob): void {
      if (!items.includes(photo)) return
      URL.revokeObjectURL(photo.url)
      Object.assign(photo, { blob, url: URL.createObjectURL(blob) })
      redraw()
    },
    clear(): void {
      for (const { url } of items) URL.revokeObjectURL(url)
      items = []
      redraw()
    },
    /** The storage paths in the order shown. Fails with the storage's error, and then nothing stays uploaded. */
    upload: (): Promise<string[]> => uploadFiles(items.map((photo) => photo.blob)),

    /** The chosen photos, each with its ×. `under` adds controls below a photo; `locked` while nothing may change. */
    thumbs({ locked = false, under }: { locked?: boolean; under?: (photo: Photo) => unknown } = {}) {
      if (!items.length) return nothing
      return html`<div class="thumbs">
        ${repeat(
          items,
          (photo) => photo,
          (photo) => html`<div class="thumb">
            <img src=${photo.url} alt="" />
            <button
              class="thumb-x"
              type="button"
              aria-label="Remove photo"
              ?disabled=${locked}
              @click=${() => remove(photo)}
            >
              <span class="sr">×</span>${icon('close')}
            </button>
            ${under?.(photo) ?? nothing}
          </div>`,
        )}
      </div>`
    },
  }
  return picker
}

/** What a photo input accepts. */
export const PHOTOS = 'image/jpeg,image/png,image/webp,image/gif'

/** The files just chosen. The input is emptied, so that the same file can be chosen again. */
export function takeFiles(input: HTMLInputElement): File[] {
  const files = [...(input.files ?? [])]
  input.value = ''
  return files
}
