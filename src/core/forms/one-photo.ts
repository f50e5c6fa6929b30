import { html, nothing } from 'lit-html'
import { icon } from '../../ui/icon'
import { photoUrl } from '../backend/public-files'
import { type makePicker, PHOTOS } from './picker'
import './one-photo.css'

interface OnePhoto {
  /** Names the field; what is chosen stands in `<id>-thumbs`. */
  id?: string
  /** "Logo", and small words behind it. */
  label: string
  note?: string
  photos: ReturnType<typeof makePicker>
  /** The one that is stored, by what others find it, and the action that takes it away. */
  kept?: { path: string; id: string; drop: string }
}

/** A field for a single picture; another choice takes its place where the picker has room for two. */
export function onePhoto({ id, label, note, photos, kept }: OnePhoto) {
  const choose = (event: Event) => {
    const chosen = [...photos.items]
    void photos.choose(event).then(() => {
      // What cannot be used leaves the earlier one.
      if (photos.count > 1) for (const one of chosen) photos.remove(one)
    })
  }
  return html`<div class="field one-photo">
    <span class="label">${label}${note ? html` <small>${note}</small>` : nothing}</span>
    ${
      kept?.path && !photos.count
        ? html`<div id=${kept.id} class="thumbs">
            <div class="thumb">
              <img src=${photoUrl(kept.path)} alt="" />
              <button class="thumb-x" type="button" data-action=${kept.drop} aria-label="Remove ${label.toLowerCase()}">
                <span class="sr">×</span>${icon('close')}
              </button>
            </div>
          </div>`
        : nothing
    }${photos.thumbs({ marks: id ? { id: `${id}-thumbs` } : {} })}
    <label class="btn">Choose ${label.toLowerCase()}<input id=${id ?? nothing} class="sr" type="file" accept=${PHOTOS} @change=${choose} /></label>
  </div>`
}
