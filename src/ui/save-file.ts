import { MINUTE } from '../lib/time'

/** Hands a file to the browser's downloads. */
export function saveFile(file: Blob, name: string): void {
  const url = URL.createObjectURL(file)
  Object.assign(document.createElement('a'), { href: url, download: name }).click()
  // Some browsers ask first where to put it.
  setTimeout(() => URL.revokeObjectURL(url), 2 * MINUTE)
}
