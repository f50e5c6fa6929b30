// The library's own index would bring every kind of code there is, four times as much.
import BarcodeFormat from '@zxing/library/esm/core/BarcodeFormat'
import BinaryBitmap from '@zxing/library/esm/core/BinaryBitmap'
import HybridBinarizer from '@zxing/library/esm/core/common/HybridBinarizer'
import DecodeHintType from '@zxing/library/esm/core/DecodeHintType'
import MultiFormatOneDReader from '@zxing/library/esm/core/oned/MultiFormatOneDReader'
import RGBLuminanceSource from '@zxing/library/esm/core/RGBLuminanceSource'
import { drawingSurface } from '../../ui/pictures'
import type { Reader, Seen } from './reader'

const { EAN_13, EAN_8, UPC_A, UPC_E, CODE_128, CODE_39 } = BarcodeFormat
const hints = new Map<DecodeHintType, unknown>([
  [DecodeHintType.POSSIBLE_FORMATS, [EAN_13, EAN_8, UPC_A, UPC_E, CODE_128, CODE_39]],
  [DecodeHintType.TRY_HARDER, true],
])
const lines = new MultiFormatOneDReader(hints)

/** Bars finer than this are not read from a hand-held phone anyway. */
const LONGEST_SIDE = 1280

/** Reads a picture as it lies, and turned by a quarter. */
export const readBarcode: Reader = async (picture) => read(picture, false) ?? read(picture, true)

function read(picture: Seen, isTurned: boolean): string | null {
  const grey = greyOf(picture, isTurned)
  if (!grey) return null
  try {
    const source = new RGBLuminanceSource(grey.levels, grey.width, grey.height)
    return lines.decode(new BinaryBitmap(new HybridBinarizer(source)), hints).getText()
  } catch {
    // Its way to say that there is none.
    return null
  }
}

function greyOf(picture: Seen, isTurned: boolean) {
  const [wide, high] =
    picture instanceof HTMLVideoElement
      ? [picture.videoWidth, picture.videoHeight]
      : picture instanceof HTMLImageElement
        ? [picture.naturalWidth, picture.naturalHeight]
        : [picture.width, picture.height]
  if (!wide || !high) return null
  const scale = Math.min(1, LONGEST_SIDE / Math.max(wide, high))
  const [w, h] = [Math.round(wide * scale), Math.round(high * scale)]
  const [width, height] = isTurned ? [h, w] : [w, h]
  const pen = drawingSurface(width, height).getContext('2d', { willReadFrequently: true })!
  // Transparent parts are white, as paper is.
  pen.fillStyle = '#fff'
  pen.fillRect(0, 0, width, height)
  if (isTurned) pen.transform(0, 1, -1, 0, h, 0)
  pen.drawImage(picture, 0, 0, w, h)
  const { data } = pen.getImageData(0, 0, width, height)
  const levels = new Uint8ClampedArray(width * height)
  for (let i = 0; i < levels.length; i++)
    levels[i] = (data[4 * i]! + 2 * data[4 * i + 1]! + data[4 * i + 2]!) >> 2
  return { levels, width, height }
}
