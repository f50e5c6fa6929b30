import { html, nothing } from 'lit-html'
import { photoUrl } from '../../core/people'
import { type makePicker, PHOTOS } from '../../core/picker'
import { icon } from '../../ui/icon'

interface LogoField {
  note: string
  photos: ReturnType<typeof makePicker>
  /** The path of the one that is stored, and what takes it away. */
  kept?: string
  drop?: () => void
}

/** One picture for a business; another choice takes its place. */
export function logoField({ note, photos, kept, drop }: LogoField) {
  const choose = (event: Event) => {
    const chosen = [...photos.items]
    void photos.choose(event).then(() => {
      // What cannot be used leaves the earlier one.
      if (photos.count > 1) for (const one of chosen) photos.remove(one)
    })
  }
  return html`<div class="field sp-pick">
    <span class="label">Logo <small>${note}</small></span>
    ${
      kept && !photos.count
        ? html`<div class="thumbs">
            <div class="thumb">
              <img src=${photoUrl(kept)} alt="" />
              <button class="thumb-x" type="button" aria-label="Remove logo" @click=${drop}>
                <span class="sr">×</span>${icon('close')}
              </button>
            </div>
          </div>`
        : nothing
    }${photos.thumbs()}
    <label class="btn">Choose logo<input class="sr" type="file" accept=${PHOTOS} @change=${choose} /></label>
  </div>`
}
