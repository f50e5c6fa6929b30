/*
 * Packs JSON answers with Brotli or gzip after the handlers behind it have run, and leaves other
 * answers as they are.
 */
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'
import type { MiddlewareHandler } from 'hono'

const quick = { params: { [constants.BROTLI_PARAM_QUALITY]: 4 } }
const packers = {
  br: (bytes: ArrayBuffer) => promisify(brotliCompress)(bytes, quick),
  gzip: (bytes: ArrayBuffer) => promisify(gzip)(bytes),
}

/** Records and lists travel packed, as from the hosted service: what is measured here is what a member pays. */
export const compressed: MiddlewareHandler = async (c, next) => {
  await next()
  const { body, headers, status } = c.res
  const isJson = /^application\/([\w.]+\+)?json/.test(headers.get('content-type') ?? '')
  const accepted = c.req.header('accept-encoding') ?? ''
  const encoding = (['br', 'gzip'] as const).find((name) => new RegExp(`\\b${name}\\b`).test(accepted))
  // A content-range in bytes counts positions in the unpacked body, so such a part is not packed.
  if (!body || !isJson || !encoding || headers.get('content-range')?.startsWith('bytes')) return

  // Reading uses the body up, so even one under 50 bytes needs a new Response.
  const bytes = await c.res.arrayBuffer()
  const isSmall = bytes.byteLength < 50
  c.res = new Response(isSmall ? bytes : await packers[encoding](bytes), { status, headers })
  if (isSmall) return
  c.header('content-encoding', encoding)
  c.header('vary', 'accept-encoding', { append: true })
  // It would give the length before packing.
  c.res.headers.delete('content-length')
}
