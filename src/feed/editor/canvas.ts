import { type Picture, sizeOf } from '../../ui/pictures'
import { type Cut, frameOf } from './frame'
import type { Pen } from './paint'

export type Source = Picture | HTMLVideoElement

const turnedPicture = document.createElement('canvas')
const frame = document.createElement('canvas')

/**
 * The finished frame: the source turned, cut and painted on by `decorate`. It is the same canvas each time. Null
 * while the source has no picture yet.
 */
export function renderFrame(
  source: Source,
  cut: Cut,
  longestSide: number,
  flipped: boolean,
  decorate: (pen: Pen, width: number, height: number) => void,
): HTMLCanvasElement | null {
  const isVideo = source instanceof HTMLVideoElement
  const size = isVideo ? { width: source.videoWidth, height: source.videoHeight } : sizeOf(source)
  if (!size.width || !size.height) return null

  const { reduced, turned, crop, output } = frameOf(size, cut, isVideo ? 'video' : 'photo', longestSide)

  const turning = resized(turnedPicture, turned.width, turned.height)
  turning.clearRect(0, 0, turned.width, turned.height)
  turning.save()
  turning.translate(turned.width / 2, turned.height / 2)
  turning.rotate((cut.turn * Math.PI) / 180)
  if (flipped) turning.scale(-1, 1)
  turning.drawImage(source, -reduced.width / 2, -reduced.height / 2, reduced.width, reduced.height)
  turning.restore()

  const { width, height } = output
  const pen = resized(frame, width, height)
  pen.fillStyle = '#fff'
  pen.fillRect(0, 0, width, height)
  pen.drawImage(turnedPicture, crop.left, crop.top, crop.width, crop.height, 0, 0, width, height)
  decorate(pen, width, height)
  return frame
}

/** Shows a finished frame on another canvas, which takes its size. */
export function copyTo(canvas: HTMLCanvasElement, from: HTMLCanvasElement) {
  resized(canvas, from.width, from.height).drawImage(from, 0, 0)
}

/** Giving a canvas its size again would empty its memory and take a new one, 30 times a second. */
function resized(canvas: HTMLCanvasElement, width: number, height: number): Pen {
  if (canvas.width !== width) canvas.width = width
  if (canvas.height !== height) canvas.height = height
  const pen = canvas.getContext('2d')!
  pen.imageSmoothingQuality = 'high'
  return pen
}
