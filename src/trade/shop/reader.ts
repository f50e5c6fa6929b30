import { inTime } from '../../lib/in-time'
import { SECOND } from '../../lib/time'

/** A picture, or what the camera shows at this moment. */
export type Seen = HTMLVideoElement | ImageBitmap | HTMLImageElement
/** The barcode in it, if there is one. */
export type Reader = (picture: Seen) => Promise<string | null>

interface Detector {
  detect(picture: Seen): Promise<{ rawValue: string }[]>
}
interface DetectorClass {
  new (options: { formats: string[] }): Detector
  getSupportedFormats(): Promise<string[]>
}

const FORMATS = ['ean_13', 'ean_8', 'upc_a', 'upc_e', 'code_128', 'code_39']

let reader: Promise<Reader> | null = null

/** The browser's own reader, else a library that comes when it is first needed. Who failed to get it may try again. */
export function barcodeReader(): Promise<Reader> {
  reader ??= ownReader()
    .then((own) => own ?? fetched(import('./reader-library')).then(({ readBarcode }) => readBarcode))
    .catch((error) => {
      reader = null
      throw error
    })
  return reader
}

async function ownReader(): Promise<Reader | null> {
  const Detector = (globalThis as { BarcodeDetector?: DetectorClass }).BarcodeDetector
  const known = await Detector?.getSupportedFormats().catch((): string[] => [])
  // Some browsers have one that reads nothing.
  if (!Detector || !known?.includes('ean_13')) return null
  const detector = new Detector({ formats: FORMATS.filter((format) => known.includes(format)) })
  return async (picture) => (await detector.detect(picture))[0]?.rawValue ?? null
}

function fetched<Library>(loading: Promise<Library>): Promise<Library> {
  const lost = 'Could not load the scanner. Check your internet connection or type the barcode.'
  const late = 'Scanner loading timed out. Try again or type the barcode.'
  const answer = loading.catch(() => {
    throw new Error(lost)
  })
  return inTime(answer, 10 * SECOND, new Error(late))
}
