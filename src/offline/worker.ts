// The offline worker: keeps a copy of the site's own files, so that the page opens without a network, and shows
// the notices that the backend pushes. It runs beside the page; the build writes it to /sw.js with its list of files.

import { codeNamedIn, isWhatWasAsked } from '../lib/served'
import { fallbackPage, heldStill, mustShowPushes, noticeOf, routeOf, storeKey } from './rules'

declare const __VERSION__: string
declare const __FILES__: string[]
/** The other files of this version: they come when they are asked for, and stay. */
declare const __LATER__: string[]

const worker = self as unknown as ServiceWorkerGlobalScope
const CACHE = `tavro-${__VERSION__}`

worker.addEventListener('install', (event) => {
  const store = async () => {
    const held = await heldFiles()
    // All or nothing: a version whose files are not all here must not replace one that works.
    await Promise.all(__FILES__.map(take))
    // What the member has used before goes on working without a network.
    await Promise.allSettled(heldStill(held, __LATER__).map(take))
    await worker.skipWaiting()
  }
  event.waitUntil(store())
})

async function heldFiles(): Promise<string[]> {
  const requests = await Promise.all(
    (await caches.keys()).map(async (name) => (await caches.open(name)).keys()),
  )
  return requests.flat().map(({ url }) => new URL(url).pathname)
}

/** Puts a file into this version's store. One whose name holds its content is not fetched twice. */
async function take(path: string): Promise<void> {
  const holdsContent = path.startsWith('/assets/')
  const known = holdsContent && (await stored(path))
  const file = known || (await bring(new Request(path, holdsContent ? {} : { cache: 'no-cache' })))
  if (!file.ok) throw new Error(`${path} is not there.`)
  await (await caches.open(CACHE)).put(path, file)
}

/** The file, or 404 also from a host that answers with the page in its place. */
async function bring(request: Request): Promise<Response> {
  const isIt = (file: Response) => isWhatWasAsked(storeKey(request.url), file.headers.get('content-type'))
  const file = await fetch(request)
  if (file.ok && isIt(file)) return file
  // The browser may have kept that answer since the release was half on the server.
  const anew = await fetch(new Request(request, { cache: 'reload' }))
  return isIt(anew) ? anew : new Response(null, { status: 404 })
}

/** A page that stayed open asks for the files of its own version. */
async function stored(path: string): Promise<Response | undefined> {
  const isAnyones = path.startsWith('/assets/')
  const file = await (isAnyones ? caches : await caches.open(CACHE)).match(path)
  return file && isWhatWasAsked(path, file.headers.get('content-type')) ? file : undefined
}

// The page tells what it had fetched before this worker watched over it: the browser still holds it.
worker.addEventListener('message', (event) => {
  const fetched: string[] = event.data?.fetched ?? []
  event.waitUntil(Promise.allSettled(fetched.filter((path) => __LATER__.includes(path)).map(take)))
})

worker.addEventListener('activate', (event) => {
  const takeOver = async () => {
    const old = (await caches.keys()).filter((name) => name.startsWith('tavro-') && name !== CACHE)
    // Pages of the version before may still be open, and the host may have lost its files.
    await Promise.all(old.slice(0, -1).map((name) => caches.delete(name)))
    await worker.clients.claim()
  }
  event.waitUntil(takeOver())
})

worker.addEventListener('fetch', (event) => {
  const route = routeOf(event.request, worker.location.origin)
  if (route === 'network first') event.respondWith(networkFirst(event))
  if (route === 'store first') event.respondWith(storeFirst(event))
})

async function keep(request: Request, response: Response): Promise<void> {
  // A piece of a video (206) is not the file.
  if (response.status !== 200) return
  if (!isWhatWasAsked(storeKey(request.url), response.headers.get('content-type'))) return
  const store = await caches.open(CACHE)
  // A full device only means that this file is fetched again.
  await store.put(storeKey(request.url), response).catch(() => {})
}

/** How long a line that seems alive may take, where a copy is here. */
const PATIENCE = 1000
/** When the line last brought nothing in that time: the settings of a page do not wait for it once more. */
let silentAt = 0

/** A file of this version is no longer on the host: its stored page is of little use, and the newest worth a wait. */
let isOver = false

/** Pages and settings: the newest there is, and the stored copy without a network, or with one that brings nothing. */
async function networkFirst(event: FetchEvent): Promise<Response> {
  const { request } = event
  const isPage = request.mode === 'navigate'
  const answer = isPage ? fetch(request).then(whole) : fetch(request)
  // Pages come with the version that holds their code: a newer one alone would find nothing to run.
  const kept = answer.then((response) => (isPage ? undefined : keep(request, response.clone())))
  event.waitUntil(kept.catch(() => {}))
  try {
    if (isPage && isOver) return await answer
    const patience = Date.now() - silentAt < 5 * PATIENCE ? 0 : PATIENCE
    const inTime = await Promise.race([answer, new Promise<undefined>((done) => setTimeout(done, patience))])
    if (!inTime && patience) silentAt = Date.now()
    return inTime ?? (await stored(storeKey(request.url))) ?? (await answer)
  } catch {
    const copy = await stored(storeKey(request.url))
    if (copy) return copy
    if (!isPage) return Response.error()
    return (
      (await stored('/')) ??
      new Response(fallbackPage, { headers: { 'content-type': 'text/html; charset=utf-8' } })
    )
  }
}

/** The page once its code is here; fails while a release is only half on the host. */
async function whole(page: Response): Promise<Response> {
  if (page.status >= 500) throw new Error('The host has no answer.')
  const code = page.ok ? codeNamedIn(await page.clone().text()) : []
  await Promise.all(code.map(fetchAhead))
  return page
}

/** On a full device the browser's own store has to do. */
async function fetchAhead(path: string): Promise<void> {
  if (await stored(path)) return
  const request = new Request(path)
  const file = await bring(request)
  if (!file.ok) throw new Error(`${path} is not there.`)
  await keep(request, file)
}

/** Files whose name changes with their content, and pictures: the stored copy, which costs nothing. */
async function storeFirst(event: FetchEvent): Promise<Response> {
  const { request } = event
  const path = storeKey(request.url)
  const copy = await stored(path)
  if (copy) return copy
  const response = await bring(request)
  if (response.status === 404) isOver ||= [...__FILES__, ...__LATER__].includes(path)
  event.waitUntil(keep(request, response.clone()))
  return response
}

// ---- Notices

/** The site's windows, also those that an older worker still serves. */
const tavroWindows = async () =>
  (await worker.clients.matchAll({ type: 'window', includeUncontrolled: true })).filter(
    (client) => URL.canParse?.(client.url) !== false && new URL(client.url).origin === worker.location.origin,
  )

worker.addEventListener('push', (event) => {
  const show = async () => {
    // A page in front of the member shows its own notices.
    const page = (await tavroWindows()).find((one) => one.focused && one.visibilityState === 'visible')
    if (page && !mustShowPushes(navigator.userAgent)) return
    const { title, ...options } = noticeOf(event.data?.text())
    await worker.registration.showNotification(title, {
      ...options,
      silent: Boolean(page),
    } as NotificationOptions)
    page?.postMessage({ type: 'tavro-pushed', tag: options.tag })
  }
  event.waitUntil(show())
})

worker.addEventListener('notificationclick', (event) => {
  event.notification.close()
  const address = new URL(event.notification.data?.url ?? '/', worker.location.origin)
  const open = async () => {
    if (address.origin !== worker.location.origin) return
    const windows = await tavroWindows()
    const client = windows.find((one) => one.focused) ?? windows[0]
    if (!client) return void (await worker.clients.openWindow(address.href))
    await client.focus().catch(() => {})
    client.postMessage({ type: 'tavro-open', hash: address.hash })
  }
  event.waitUntil(open())
})

worker.addEventListener('pushsubscriptionchange', (event) => {
  const { oldSubscription } = event as unknown as { oldSubscription?: PushSubscription }
  const key = oldSubscription?.options.applicationServerKey
  if (!key) return
  const renewed = worker.registration.pushManager.subscribe({
    userVisibleOnly: true,
    applicationServerKey: key,
  })
  ;(event as ExtendableEvent).waitUntil(renewed.catch(() => {}))
})
