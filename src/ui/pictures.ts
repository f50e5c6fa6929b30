import type { Shape } from '../lib/media'
import { withoutPrivateData } from '../lib/private-data'

/** The photo types that members may add, with the ending their files get. */
export const EXT: Record<string, string> = {
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/webp': 'webp',
  'image/gif': 'gif',
}
/** The same where no picture may move. */
export const STILLS = ['image/jpeg', 'image/png', 'image/webp']

export type Picture = ImageBitmap | HTMLImageElement

const LONGEST_SIDE = 1600
const LIGHT_ENOUGH = 1_500_000

/**
 * A photo ready for upload: at most 1,600 pixels long and without the place where it was taken. Fails for a file
 * that is no JPEG, PNG, WebP or GIF.
 */
export async function shrink(file: Blob): Promise<Blob> {
  if (!Object.hasOwn(EXT, file.type)) throw new Error('Use JPG, PNG, WebP or GIF photos.')

  const picture = await decodePicture(file).catch(() => null)
  if (picture) {
    const { width, height } = sizeOf(picture)
    try {
      const clean = Math.max(width, height) <= LONGEST_SIDE && file.size < LIGHT_ENOUGH && (await clear(file))
      if (clean) return clean
      const smaller = await encodePicture(picture, { longest: LONGEST_SIDE, quality: 0.85 })
      if (smaller) return smaller
    } finally {
      releasePicture(picture)
    }
  }

  // An old phone may lack the memory for a picture that others show well; only what is no picture is refused.
  const clean = await clear(file)
  if (!clean) throw new Error('Use JPG, PNG, WebP or GIF photos.')
  return clean
}

/**
 * The same photo for cards and lists, a third as heavy, with the shape that the photo's name tells; null where it is small
 * already, or moves.
 */
export async function forCards(
  photo: Blob,
  side: Shape['side'] = 800,
): Promise<{ smaller: Blob; shape: Shape } | null> {
  const type = photo.type
  if (type !== 'image/jpeg' && type !== 'image/webp') return null
  const picture = await decodePicture(photo).catch(() => null)
  if (!picture) return null
  try {
    const size = sizeOf(picture)
    if (Math.max(size.width, size.height) <= side) return null
    const smaller = await encodePicture(picture, { longest: side, quality: 0.8, type })
    return smaller && smaller.size < photo.size * 0.7 ? { smaller, shape: { ...size, side } } : null
  } finally {
    releasePicture(picture)
  }
}

/** The picture the right way up, as the camera was held. Give it back with `releasePicture`. */
export async function decodePicture(file: Blob): Promise<Picture> {
  if (typeof createImageBitmap === 'function') {
    try {
      return await createImageBitmap(file)
    } catch {
      // Some browsers decode more through an image element.
    }
  }
  const image = new Image()
  const url = URL.createObjectURL(file)
  try {
    image.src = url
    await image.decode()
    return image
  } finally {
    URL.revokeObjectURL(url)
  }
}

export function releasePicture(picture: Picture) {
  if ('close' in picture) picture.close()
}

export function sizeOf(picture: Picture | HTMLCanvasElement) {
  return 'naturalWidth' in picture
    ? { width: picture.naturalWidth, height: picture.naturalHeight }
    : { width: picture.width, height: picture.height }
}

interface Encoding {
  quality: number
  /** How many pixels its longer side may have. */
  longest?: number
  type?: 'image/jpeg' | 'image/webp'
  /** What a JPEG shows where the picture is transparent; white unless set. */
  behind?: string
}

/** The picture as a file. Null when the browser cannot write it. */
export async function encodePicture(
  picture: Picture | HTMLCanvasElement,
  { quality, longest = Number.POSITIVE_INFINITY, type = 'image/jpeg', behind = '#fff' }: Encoding,
) {
  const size = sizeOf(picture)
  const scale = Math.min(1, longest / Math.max(size.width, size.height))
  const [width, height] = [size.width, size.height].map((side) => Math.max(1, Math.round(side * scale)))
  const canvas = drawingSurface(width!, height!)
  const isSolid = type === 'image/jpeg'
  const pen = canvas.getContext('2d', { alpha: !isSolid })
  if (!pen) return null
  pen.fillStyle = behind
  if (isSolid) pen.fillRect(0, 0, width!, height!)
  pen.imageSmoothingQuality = 'high'
  pen.drawImage(picture, 0, 0, width!, height!)
  return encode(canvas, type, quality)
}

/** What a canvas shows as a file; null when the browser cannot write this type. */
export const encode = (canvas: HTMLCanvasElement, type: string, quality: number) =>
  new Promise<Blob | null>((done) => {
    // A browser that does not know the type writes a PNG instead.
    canvas.toBlob((file) => done(file?.size && file.type === type ? file : null), type, quality)
  })

/** An element, because it writes its file in small steps; an OffscreenCanvas would hold up the page meanwhile. */
export const drawingSurface = (width: number, height: number) =>
  Object.assign(document.createElement('canvas'), { width, height })

async function clear(file: Blob) {
  const clean = withoutPrivateData(new Uint8Array(await file.arrayBuffer()))
  return clean && new Blob([clean], { type: file.type })
}
