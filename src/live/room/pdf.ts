import { getDocument, PDFWorker } from 'pdfjs-dist/legacy/build/pdf.mjs'
import worker from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url'
import jpeg2000 from 'pdfjs-dist/wasm/openjpeg_nowasm_fallback.js?url'
import { drawingSurface } from '../../ui/pictures'
import { scriptUrl } from '../../ui/trusted'
import { fitted } from './rules'
import type { Sheets } from './sheets'

// The renderer of 2025: later ones read scanned pages with WebAssembly, which the page's security policy rules out.

/** Sharper than the frame, for members who make the picture large. */
const SHARPNESS = 1.5

export async function openPdf(file: File): Promise<Sheets> {
  const data = await file.arrayBuffer()
  const port = new Worker(scriptUrl(worker), { type: 'module' })
  // A worker whose code did not come never answers. A module that did not come fails in the same way.
  const missing = new Promise<never>((_, fail) => {
    port.onerror = () => fail(new TypeError('The PDF reader did not load.'))
  })
  try {
    const opened = getDocument({
      data,
      worker: PDFWorker.create({ port }),
      isEvalSupported: false,
      useWasm: false,
      // It is asked for under a name of its own in this folder.
      wasmUrl: `${new URL(jpeg2000, location.href)}#/`,
    })
    const document = await Promise.race([opened.promise, missing])
    return {
      kind: 'file',
      pages: document.numPages,
      async page(number) {
        const page = await document.getPage(number)
        const whole = page.getViewport({ scale: 1 })
        const { width } = fitted(whole.width, whole.height)
        const viewport = page.getViewport({ scale: (SHARPNESS * width) / whole.width })
        const canvas = drawingSurface(Math.ceil(viewport.width), Math.ceil(viewport.height))
        await page.render({ canvas, viewport, background: '#fff' }).promise
        return canvas
      },
      close: () => port.terminate(),
    }
  } catch (error) {
    port.terminate()
    throw error
  }
}
