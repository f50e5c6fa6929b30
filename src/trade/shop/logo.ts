import { takeFiles } from '../../core/forms/picker'
import { megabytes } from '../../lib/text'
import { decodePicture, encodePicture, type Picture, releasePicture, STILLS, sizeOf } from '../../ui/pictures'
import { change, say, till } from './record'
import { isLogo } from './rules'

const MOST_BYTES = 8 * 1024 * 1024
const MOST_PIXELS = 30_000_000
const LONGEST_SIDE = 192

/** The picture becomes so small that every receipt can carry it. */
export async function prepareLogo(event: Event): Promise<void> {
  const [file] = takeFiles(event.target as HTMLInputElement)
  if (!file || till.busy || till.logoProcessing) return
  const { visit } = till
  change({ logoProcessing: true })
  try {
    const logoDraft = await small(file)
    if (visit !== till.visit) return
    change({ logoDraft })
    say('Logo ready. Save shop details to use it on new receipts.')
  } catch (error) {
    if (visit === till.visit) say((error as Error).message, true)
  } finally {
    if (visit === till.visit) change({ logoProcessing: false })
  }
}

async function small(file: File): Promise<string> {
  if (file.size > MOST_BYTES) throw new Error(`Choose a logo smaller than ${megabytes(MOST_BYTES)}.`)
  if (!STILLS.includes(file.type)) throw new Error('Choose a JPG, PNG or WebP image.')
  const picture = await decodePicture(file).catch(() => {
    throw new Error('Could not read that logo. Try another image.')
  })
  try {
    const logo = await encoded(picture)
    if (!isLogo(logo)) throw new Error('This logo is too detailed. Try a simpler image.')
    return logo
  } finally {
    releasePicture(picture)
  }
}

async function encoded(picture: Picture): Promise<string> {
  const { width, height } = sizeOf(picture)
  if (width * height > MOST_PIXELS) throw new Error('This picture is too large. Choose a smaller logo.')
  const file = await encodePicture(picture, { longest: LONGEST_SIDE, quality: 0.82 })
  if (!file) throw new Error('Could not read that logo. Try another image.')
  return new Promise((done, fail) => {
    const reader = new FileReader()
    reader.onload = () => done(reader.result as string)
    reader.onerror = fail
    reader.readAsDataURL(file)
  })
}
