import { clipToSend } from '../../lib/quick-start'
import { decodePicture, drawingSurface, encodePicture, releasePicture } from '../../ui/pictures'
import { findLength, happens, release, seek } from '../../ui/player'
import { problemWithFile, problemWithFilm, problemWithPicture } from './rules'

/** A video that was chosen or filmed, as it will travel. */
export interface Film {
  name: string
  /** Without what the phone wrote beside it, such as the place. */
  file: Blob
  /** Opens it on this device. */
  address: string
  duration: number
  width: number
  height: number
  /** What members see before they watch. */
  picture: Picture | null
}

export interface Picture {
  file: Blob
  address: string
}

/** Larger ones would cost every visitor of the library their data. */
const PICTURE = { longest: 720, quality: 0.8 }

/** Reads a chosen file, or fails with a sentence. `firstFrame` gives a picture from it a little later. */
export async function readFilm(chosen: File): Promise<{ film: Film; firstFrame: Promise<Picture | null> }> {
  const refused = problemWithFile(chosen)
  if (refused) throw new Error(refused)
  const type = chosen.type.split(';')[0]!
  const clean = await clipToSend(chosen)
  const file = clean.type === type ? clean : new Blob([clean], { type })
  const address = URL.createObjectURL(file)
  const player = document.createElement('video')
  Object.assign(player, { muted: true, playsInline: true, preload: 'metadata' })
  try {
    const read = happens(player, 'loadedmetadata', 'This video could not be read. Try an MP4.', 15)
    player.src = address
    await read
    const duration = await findLength(player)
    const { videoWidth: width, videoHeight: height } = player
    const problem = problemWithFilm({ duration, width })
    if (problem) throw new Error(problem)
    const film = { name: chosen.name, file, address, duration, width, height, picture: null }
    const firstFrame = frameOf(player, duration).finally(() => release(player))
    return { film, firstFrame }
  } catch (error) {
    release(player)
    URL.revokeObjectURL(address)
    throw error
  }
}

/** Many films begin black. */
async function frameOf(player: HTMLVideoElement, duration: number): Promise<Picture | null> {
  try {
    await seek(player, Math.min(0.5, duration / 2))
    const canvas = drawingSurface(player.videoWidth, player.videoHeight)
    canvas.getContext('2d')!.drawImage(player, 0, 0)
    return toPicture(await encodePicture(canvas, PICTURE))
  } catch {
    return null
  }
}

const toPicture = (file: Blob | null) => file && { file, address: URL.createObjectURL(file) }

export async function readPicture(chosen: File): Promise<Picture> {
  const refused = problemWithPicture(chosen)
  if (refused) throw new Error(refused)
  const unusable = 'This photo could not be used. Choose another.'
  const decoded = await decodePicture(chosen).catch(() => {
    throw new Error(unusable)
  })
  try {
    const picture = toPicture(await encodePicture(decoded, PICTURE))
    if (!picture) throw new Error(unusable)
    return picture
  } finally {
    releasePicture(decoded)
  }
}

export function releaseFilm(film: Film | null): void {
  if (!film) return
  URL.revokeObjectURL(film.address)
  if (film.picture) URL.revokeObjectURL(film.picture.address)
}
