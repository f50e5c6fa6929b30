import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { megabytes } from '../../lib/text'
import { attributes } from '../../ui/attributes'
import { type Chosen, chosenFiles } from '../../ui/chosen-files'
import { icon } from '../../ui/icon'
import { EXT, shrink } from '../../ui/pictures'
import { toast } from '../../ui/toast'
import { uploadFiles } from '../backend/files'
import { MOST_BYTES } from '../backend/limits'
import { keptFiles } from './kept-files'
import './picker.css'

/**
 * The photos that a member has chosen for a post, a comment or a logo. They stay on the device until `upload`; with a
 * `place` among the member's drafts they are there again after a reload.
 *
 *     const photos = makePicker(2, redraw)
 *     html`<input type="file" accept=${PHOTOS} multiple hidden @change=${photos.choose} />${photos.thumbs()}`
 */
export function makePicker(limit: number | (() => number), redraw: () => void, place?: string) {
  const photos = place ? keptFiles<Blob>(place, redraw) : chosenFiles<Blob>(redraw)
  let turn: Promise<void> = Promise.resolve()

  async function addInOrder(files: readonly File[]): Promise<void> {
    const list = photos.items
    for (const file of files) {
      const most = typeof limit === 'number' ? limit : limit()
      if (list.length >= most) {
        toast(`You can add up to ${most} photos with your selected media.`)
        return
      }
      const photo = await shrink(file).catch(() => null)
      // Emptied while this photo was being prepared: it belongs to what the member has just thrown away.
      if (list !== photos.items) return
      if (!photo) toast('Use JPG, PNG, WebP or GIF photos.')
      else if (photo.size > MOST_BYTES.photo)
        toast(`That photo is too large. Pick one under ${megabytes(MOST_BYTES.photo)}.`)
      else photos.put(photo)
    }
  }

  function add(files: readonly File[]): Promise<void> {
    turn = turn.then(() => addInOrder(files))
    return turn
  }

  return Object.assign(photos, {
    add,
    /** For the `change` of a file input. */
    choose: (event: Event) => add(takeFiles(event.target as HTMLInputElement)),
    /** Whoever sends them waits for this: a phone takes a moment to make a photo smaller. */
    ready: () => turn,
    /** The storage paths in the order shown. Fails with the storage's error, and then nothing stays uploaded. */
    upload: (): Promise<string[]> => uploadFiles(photos.items.map((photo) => photo.file)),

    thumbs: (more?: Shown) => thumbsOf(photos, more),
  })
}

interface Shown {
  /** Nothing may change now. */
  locked?: boolean
  /** What a photo is, for who does not see it. */
  alt?: string
  /** Adds controls below a photo. */
  under?: (photo: Chosen, index: number) => unknown
  /** By what others find them. */
  marks?: Record<string, string>
}

/** Chosen photos, each with its ×. */
export const thumbsOf = (
  photos: ReturnType<typeof chosenFiles<Blob>> & { isKept?: boolean },
  { locked = false, alt = '', under, marks = {} }: Shown = {},
) =>
  photos.count
    ? html`<div class="thumbs" ${attributes(marks)}>
        ${repeat(
          photos.items,
          (photo) => photo,
          (photo, index) => html`<div class="thumb">
            <img src=${photo.url} alt=${alt} />
            <button
              class="thumb-x"
              type="button"
              aria-label="Remove photo"
              data-i=${index}
              ?disabled=${locked}
              @click=${() => photos.remove(photo)}
            >
              <span class="sr">×</span>${icon('close')}
            </button>
            ${under?.(photo, index) ?? nothing}
          </div>`,
        )}
      </div>
      ${
        photos.isKept === false
          ? html`<small>Your device has no room to keep these photos. Send them before you leave this page.</small>`
          : nothing
      }`
    : nothing

/** What a photo input accepts. */
export const PHOTOS = Object.keys(EXT).join()

/** The files just chosen. The input is emptied, so that the same file can be chosen again. */
export function takeFiles(input: HTMLInputElement): File[] {
  const files = [...(input.files ?? [])]
  input.value = ''
  return files
}
