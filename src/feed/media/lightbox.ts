import { html } from 'lit-html'
import { photoUrl } from '../../core/backend/public-files'
import { byId, draw } from '../../ui/draw'
import './lightbox.css'

const layer = () => byId<HTMLDialogElement>('lightbox')

/** Shows one photo over the whole page. Close, Escape and a tap beside the photo lead back. */
export function openLightbox(path: string, control?: HTMLElement): void {
  const dialog = layer()
  if (!dialog) return
  const shown = control?.querySelector('img')?.alt ?? ''
  draw(
    dialog,
    html`<button class="btn" type="button" data-action="close-lightbox">Close</button>
      <img id="lightboxImg" src=${photoUrl(path)} alt=${shown} />`,
  )
  if (!dialog.open) dialog.showModal()
}

export const closeLightbox = () => layer()?.close()

layer()?.addEventListener('click', (event) => {
  if (event.target === layer()) closeLightbox()
})
// A photo that nobody looks at need not go on travelling.
layer()?.addEventListener('close', () => draw(layer(), null))
