// The library's own index would bring every kind of code there is, four times as much.
import BarcodeFormat from '@zxing/library/esm/core/BarcodeFormat'
import BinaryBitmap from '@zxing/library/esm/core/BinaryBitmap'
import GlobalHistogramBinarizer from '@zxing/library/esm/core/common/GlobalHistogramBinarizer'
import DecodeHintType from '@zxing/library/esm/core/DecodeHintType'
import MultiFormatOneDReader from '@zxing/library/esm/core/oned/MultiFormatOneDReader'
import RGBLuminanceSource from '@zxing/library/esm/core/RGBLuminanceSource'
import { drawingSurface, sizeOf } from '../../ui/pictures'
import type { Reader, Seen } from './reader'

const { EAN_13, EAN_8, UPC_A, UPC_E, CODE_128, CODE_39 } = BarcodeFormat
const hints = new Map<DecodeHintType, unknown>([
  [DecodeHintType.POSSIBLE_FORMATS, [EAN_13, EAN_8, UPC_A, UPC_E, CODE_128, CODE_39]],
  [DecodeHintType.TRY_HARDER, true],
])
const reader = new MultiFormatOneDReader(hints)

/** Bars finer than this are not read from a hand-held phone anyway. */
const LONGEST_SIDE = 1280
/** Bars run through the whole code, so a few lines across the picture meet it. The camera has the next look. */
const LINES = { camera: 16, photo: 64 }

/** Reads a picture as it lies, and turned by a quarter. */
export const readBarcode: Reader = async (picture) => {
  if (!take(picture)) return null
  const lines = picture instanceof HTMLVideoElement ? LINES.camera : LINES.photo
  return read(lines, false) ?? read(lines, true)
}

/** One surface for all looks: a new one for each would take longer than the reading. */
const pen = drawingSurface(1, 1).getContext('2d', { willReadFrequently: true })!

/** Draws the picture, if there is one to see. */
function take(picture: Seen): boolean {
  const { canvas } = pen
  const { width, height } =
    picture instanceof HTMLVideoElement
      ? { width: picture.videoWidth, height: picture.videoHeight }
      : sizeOf(picture)
  if (!width || !height) return false
  const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height))
  const [wide, high] = [Math.ceil(width * scale), Math.ceil(height * scale)]
  if (canvas.width !== wide || canvas.height !== high) Object.assign(canvas, { width: wide, height: high })
  // Transparent parts are white, as paper is.
  pen.fillStyle = '#fff'
  pen.fillRect(0, 0, wide, high)
  pen.drawImage(picture, 0, 0, wide, high)
  return true
}

/** Looks along so many lines across the picture, or down. */
function read(lines: number, isDown: boolean): string | null {
  const { width, height } = pen.canvas
  const [length, breadth] = isDown ? [height, width] : [width, height]
  const grey = new Uint8ClampedArray(length * lines)
  for (let line = 0; line < lines; line++) {
    const at = Math.floor(((line + 0.5) / lines) * breadth)
    const { data } = isDown ? pen.getImageData(at, 0, 1, height) : pen.getImageData(0, at, width, 1)
    for (let i = 0; i < length; i++)
      grey[line * length + i] = (data[4 * i]! + 2 * data[4 * i + 1]! + data[4 * i + 2]!) >> 2
  }
  try {
    const bitmap = new BinaryBitmap(new GlobalHistogramBinarizer(new RGBLuminanceSource(grey, length, lines)))
    return reader.decode(bitmap, hints).getText()
  } catch {
    // Its way to say that there is none.
    return null
  }
}
