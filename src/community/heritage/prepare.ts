import { clipToSend } from '../../lib/quick-start'
import { decodePicture, encodePicture, releasePicture } from '../../ui/pictures'
import { kindOf, MOST_PHOTO_BYTES, typeOf } from './rules'

const SMALLER = { longest: 1600, quality: 0.78 }

/** A sentence for the member on a file that did not travel. */
export class WrongFile extends Error {}

/** What travels in the place of a chosen file: a smaller photo, and no clip that tells where it was taken. */
export async function prepared(file: File): Promise<Blob> {
  if (kindOf(file) !== 'image') {
    const clip = await clipToSend(file)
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
    // Some browsers write no WebP.
    return (
      (await encodePicture(picture, { ...SMALLER, type: 'image/webp' })) ??
      (await encodePicture(picture, SMALLER))
    )
  } finally {
    releasePicture(picture)
  }
}
