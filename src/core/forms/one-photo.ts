import { html, nothing } from 'lit-html'
import { icon } from '../../ui/icon'
import { photoUrl } from '../people/people'
import { type makePicker, PHOTOS } from './picker'
import './one-photo.css'

interface OnePhoto {
  /** Names the field; what is chosen stands in `<id>-thumbs`. */
  id?: string
  /** "Logo", and small words behind it. */
  label: string
  note?: string
  photos: ReturnType<typeof makePicker>
  /** The path of the one that is stored, and what takes it away. */
  kept?: string
  drop?: () => void
}

/** A field for a single picture; another choice takes its place where the picker has room for two. */
export function onePhoto({ id, label, note, photos, kept, drop }: OnePhoto) {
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
      kept && !photos.count
        ? html`<div class="thumbs">
            <div class="thumb">
              <img src=${photoUrl(kept)} alt="" />
              <button class="thumb-x" type="button" aria-label="Remove picture" @click=${drop}>
                <span class="sr">×</span>${icon('close')}
              </button>
            </div>
          </div>`
        : nothing
    }${photos.thumbs({ marks: id ? { id: `${id}-thumbs` } : {} })}
    <label class="btn">Choose ${label.toLowerCase()}<input id=${id ?? nothing} class="sr" type="file" accept=${PHOTOS} @change=${choose} /></label>
  </div>`
}
