import { clipWithoutNotes } from '../../lib/private-clip'
import { decodePicture, drawingSurface, encode, encodeJpeg, releasePicture, sizeOf } from '../../ui/pictures'
import { kindOf, MOST_PHOTO_BYTES, typeOf } from './rules'

const LONGEST_SIDE = 1600
const QUALITY = 0.78

/** A sentence for the member on a file that did not travel. */
export class WrongFile extends Error {}

/** What travels in the place of a chosen file: a smaller photo, and no clip that tells where it was taken. */
export async function prepared(file: File): Promise<Blob> {
  if (kindOf(file) !== 'image') {
    const clip = await clipWithoutNotes(file)
    return clip.slice(0, clip.size, typeOf(file))
  }
  const photo = await smaller(file)
  if (!photo) throw new WrongFile('Photo could not be prepared.')
  if (photo.size > MOST_PHOTO_BYTES)
    throw new WrongFile('Your text is saved. Please use a smaller photo in a new contribution.')
  return photo
}

async function smaller(file: File): Promise<Blob | null> {
  const picture = await decodePicture(file).catch(() => null)
  if (!picture) return null
  try {
    const { width, height } = sizeOf(picture)
    const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height))
    const [wide, high] = [Math.round(width * scale), Math.round(height * scale)]
    const canvas = drawingSurface(wide, high)
    canvas.getContext('2d')?.drawImage(picture, 0, 0, wide, high)
    // Some browsers write no WebP.
    return (await encode(canvas, 'image/webp', QUALITY)) ?? (await encodeJpeg(picture, wide, high, QUALITY))
  } finally {
    releasePicture(picture)
  }
}
