/*
 * Turns SVG drawings into pictures: `svg` wraps the pieces in a complete document, and `picture`
 * lets the browser paint that on a canvas of the wanted size and returns the WebP bytes.
 */
import type { Page } from '@playwright/test'

/**
 * `shown` is the part of the drawing that is visible, all of it unless told otherwise. The
 * namespace is needed because the text is loaded as an image of its own, not as part of a page.
 */
export const svg = (drawing: string, width: number, height: number, shown = `0 0 ${width} ${height}`) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${shown}" width="${width}" height="${height}">${drawing}</svg>`

/** A drawing as a WebP picture of this size. */
export async function picture(
  page: Page,
  source: string,
  width: number,
  height: number,
  quality = 0.82,
): Promise<Buffer> {
  // Runs in the page, so the values go in as arguments and the picture comes back as text.
  const text = await page.evaluate(
    async ([source, width, height, quality]) => {
      const image = new Image(width, height)
      image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(source)}`
      // Waits until the drawing can be painted; before that `drawImage` would leave the canvas
      // empty.
      await image.decode()
      const canvas = Object.assign(document.createElement('canvas'), { width, height })
      // Stretches the drawing to fill the canvas, so width and height should have its proportions.
      canvas.getContext('2d')!.drawImage(image, 0, 0, width, height)
      return canvas.toDataURL('image/webp', quality)
    },
    [source, width, height, quality] as const,
  )
  // What follows the comma of the data address is the picture itself.
  return Buffer.from(text.slice(text.indexOf(',') + 1), 'base64')
}
