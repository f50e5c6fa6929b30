import { type Folders, read } from './files.ts'
import type { StoredObject } from './objects.ts'

/** A file as a browser wants it: whole, in part so that videos seek, or not at all when it has it already. */
export function fileAnswer(
  folders: Folders,
  object: StoredObject,
  request: Request,
  expires?: Date,
): Response {
  const { size, mimetype = 'application/octet-stream', cacheControl, eTag } = object.metadata
  const download = new URL(request.url).searchParams.get('download')
  const headers = new Headers({
    // A page served from here would act in the name of the backend's address.
    'content-type': mimetype.startsWith('text/html') ? 'text/plain' : mimetype,
    'x-content-type-options': 'nosniff',
    'accept-ranges': 'bytes',
    etag: eTag,
    'last-modified': object.created_at.toUTCString(),
    ...(expires ? { expires: expires.toUTCString() } : { 'cache-control': cacheControl }),
    ...(download !== null && { 'content-disposition': attachment(download) }),
  })

  const held = request.headers.get('if-none-match')?.split(/\s*,\s*/) ?? []
  if (held.some((tag) => tag === '*' || tag.replace(/^W\//, '') === eTag)) {
    return new Response(null, { status: 304, headers })
  }

  const sameFile = [null, eTag].includes(request.headers.get('if-range'))
  const range = sameFile ? rangeOf(request.headers.get('range') ?? '', size) : undefined
  if (range && range.first > range.last) {
    headers.set('content-range', `bytes */${size}`)
    return new Response(null, { status: 416, headers })
  }
  const { first, last } = range ?? { first: 0, last: size - 1 }
  if (range) headers.set('content-range', `bytes ${first}-${last}/${size}`)
  headers.set('content-length', String(last + 1 - first))
  const empty = request.method === 'HEAD' || size === 0
  return new Response(empty ? null : read(folders, object.version, first, last), {
    status: range ? 206 : 200,
    headers,
  })
}

/** The part that is asked for; one that lies outside the file ends before it begins. */
function rangeOf(header: string, size: number): { first: number; last: number } | undefined {
  const [, from = '', to = ''] = header.match(/^bytes=(\d*)-(\d*)$/) ?? []
  if (from) return { first: Number(from), last: to ? Math.min(Number(to), size - 1) : size - 1 }
  if (to) return { first: Number(to) ? Math.max(0, size - Number(to)) : size, last: size - 1 }
  return undefined
}

const attachment = (name: string) =>
  name ? `attachment; filename*=UTF-8''${encodeURIComponent(name).replace(/['()*]/g, escape)}` : 'attachment'
