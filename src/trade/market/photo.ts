import { megabytes } from '../../lib/text'
import { decodePicture, encodePicture, releasePicture, STILLS } from '../../ui/pictures'

const MOST_BYTES = 15 * 1024 * 1024
const LONGEST_SIDE = 1400

/** A photo of a product ready for upload, without the place where it was taken. Fails with a sentence for the member. */
export async function productPhoto(file: Blob): Promise<Blob> {
  if (!STILLS.includes(file.type) || file.size > MOST_BYTES) {
    throw new Error(`Choose JPG, PNG or WebP photos under ${megabytes(MOST_BYTES)}.`)
  }
  const picture = await decodePicture(file).catch(() => null)
  if (!picture) throw new Error('Could not prepare a photo')
  try {
    const photo = await encodePicture(picture, { longest: LONGEST_SIDE, quality: 0.82 })
    if (!photo) throw new Error('Could not prepare a photo')
    return photo
  } finally {
    releasePicture(picture)
  }
}
