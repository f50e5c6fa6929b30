import { html, nothing } from 'lit-html'
import { publicUrl } from '../../core/backend/config'
import { photoUrl } from '../../core/backend/public-files'
import { servicesFor } from '../../core/backend/services'
import { type Dialog, openDialog } from '../../ui/dialog'
import { EXT } from '../../ui/pictures'
import { saveFile } from '../../ui/save-file'
import { copyText, shareSheet } from '../../ui/share'
import { type Listing, SHARED_KEY, sharedText } from './rules'

interface Sharing {
  dialog: Dialog
  title: string
  text: string
  address: string
  /** The address of the first photo. */
  photo?: string
  /** The same as a file, once the member has asked for it. */
  file?: File
  busy: boolean
  said: string
}
let sharing: Sharing | null = null

const MOST_BYTES = 15 * 1024 * 1024

export function openShare(listing: Listing): void {
  closeShare()
  const address = `${publicUrl()}/?${SHARED_KEY}=${encodeURIComponent(listing.id)}#buy-sell`
  const photo = listing.images[0]
  const dialog = openDialog(
    {
      title: 'Share this item',
      label: 'Share a market item',
      onClose: () => {
        if (sharing?.dialog === dialog) sharing = null
      },
    },
    '',
  )
  sharing = {
    dialog,
    title: listing.title,
    text: sharedText(listing, address),
    address,
    busy: false,
    said: '',
    photo: photo && photoUrl(photo),
  }
  change({})
}

export function closeShare(): boolean {
  const wasOpen = sharing !== null
  sharing?.dialog.close()
  return wasOpen
}

function change(more: Partial<Sharing>): void {
  if (!sharing) return
  Object.assign(sharing, more)
  sharing.dialog.draw(content(sharing))
}
const say = (said: string) => change({ said })

const content = ({ title, text, address, photo, file, busy, said }: Sharing) => {
  const { whatsapp, facebook, telegram } = servicesFor({ url: address, words: title, whole: text })
  const service = (to: string, label: string) =>
    html`<a class="btn" href=${to} target="_blank" rel="noopener noreferrer">${label}</a>`
  return html`
    <p><b>${title}</b></p>
    <p>Choose where to share. Nothing is posted until you confirm in the other app.</p>
    <div class="options">
      <button class="btn primary" type="button" data-ms="apps" ?disabled=${busy} @click=${shareToApps}>Share to apps</button>
      ${service(whatsapp, 'WhatsApp')}
      ${service(facebook, 'Facebook')}
      ${service(`https://x.com/intent/tweet?text=${encodeURIComponent(text)}`, 'X')}
      ${service(telegram, 'Telegram')}
      <button class="btn" type="button" data-ms="copy" ?disabled=${busy} @click=${copy}>Copy details & link</button>
    </div>
    <details>
      <summary>Status & stories · Instagram · Threads · other apps</summary>
      <div class="stack">
        <p>
          Use Share to apps to choose an installed app. For a status or story, copy the details, then prepare the photo
          below. Choose Status or Story if your app offers it, or save the photo and add it in that app.
        </p>
        ${
          photo
            ? html`<div class="row-of">
                <button class="btn" type="button" data-ms="prepare" ?disabled=${busy} @click=${prepare}>
                  Prepare product photo
                </button>
                ${
                  file && mayShare(file)
                    ? html`<button class="btn" type="button" data-ms="photo" ?disabled=${busy} @click=${sharePhoto}>Share photo to apps</button>`
                    : nothing
                }
                ${file ? html`<button class="btn" type="button" data-ms="save" ?disabled=${busy} @click=${savePhoto}>Save photo</button>` : nothing}
              </div>`
            : html`<p>This listing has no photo. Copy its details and paste them into your status or story.</p>`
        }
      </div>
    </details>
    <textarea id="marketShareText" rows="5" readonly aria-label="Product details and link" .value=${text}></textarea>
    <p class="status" role="status">${said}</p>
    <div class="actions"><button class="btn" type="button" data-ms="close" ?disabled=${busy} @click=${closeShare}>Done</button></div>`
}

async function shareToApps(): Promise<void> {
  const { title, text, address } = sharing!
  if (!navigator.share) {
    return say('Use a social button, or copy the details and paste them into your chosen app.')
  }
  const outcome = await shareSheet({ title, text, url: address })
  if (outcome === 'unavailable') say('Sharing is unavailable here. Use a social button or copy the details.')
}

async function copy(): Promise<void> {
  if (await copyText(sharing!.text)) return say('Copied. Paste into your post, message, status or story.')
  const field = sharing?.dialog.element.querySelector('textarea')
  field?.focus()
  field?.select()
  say('Select and copy the details above.')
}

// ---- The photo, for a status or story

/** The Android wrapper has no way to hand over a file. */
const mayShare = (file: File) => !window.TAVRO_NATIVE && Boolean(navigator.canShare?.({ files: [file] }))

async function prepare(): Promise<void> {
  const mine = sharing!
  change({ busy: true, said: 'Preparing photo…' })
  const file = await fetchPhoto(mine.photo!).catch(() => null)
  // Another listing is open now.
  if (mine !== sharing) return
  change({
    busy: false,
    ...(file && { file }),
    said: file
      ? 'Photo ready. Save it for your status or story, or share it where supported.'
      : 'Could not prepare this photo. You can still share or copy the product link.',
  })
}

async function fetchPhoto(address: string): Promise<File> {
  const answer = await fetch(address)
  const photo = await answer.blob()
  const ending = EXT[photo.type]
  if (!answer.ok || !ending || ending === 'gif' || photo.size > MOST_BYTES) throw new Error('No photo')
  return new File([photo], `ruv-er-product.${ending}`, { type: photo.type })
}

async function sharePhoto(): Promise<void> {
  const { title, text, file } = sharing!
  const outcome = await shareSheet({ title, text, files: [file!] })
  if (outcome === 'unavailable') {
    say('This app could not share the photo. Save it and upload it in your chosen app.')
  }
}

function savePhoto(): void {
  const { file } = sharing!
  saveFile(file!, file!.name)
  say('Photo download requested. Add it to your status or story and paste the copied details.')
}
