// The offline worker: keeps a copy of the site's own files, so that the page opens without a network, and shows
// the notices that the backend pushes. It runs beside the page; the build writes it to /sw.js with its list of files.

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
  const store = await caches.open(CACHE)
  const known = path.startsWith('/assets/') && (await caches.match(path))
  if (known) await store.put(path, known)
  else await store.add(new Request(path, path.startsWith('/assets/') ? {} : { cache: 'no-cache' }))
}

// The page tells what it had fetched before this worker watched over it: the browser still holds it.
worker.addEventListener('message', (event) => {
  const fetched: string[] = event.data?.fetched ?? []
  event.waitUntil(Promise.allSettled(fetched.filter((path) => __LATER__.includes(path)).map(take)))
})

worker.addEventListener('activate', (event) => {
  const takeOver = async () => {
    const old = (await caches.keys()).filter((name) => name.startsWith('tavro-') && name !== CACHE)
    await Promise.all(old.map((name) => caches.delete(name)))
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
  const store = await caches.open(CACHE)
  // A full device only means that this file is fetched again.
  await store.put(storeKey(request.url), response).catch(() => {})
}

const stored = async (request: Request) => (await caches.open(CACHE)).match(storeKey(request.url))

/** How long a line that seems alive may take, where a copy is here. */
const PATIENCE = 1000
/** When the line last brought nothing in that time: the settings of a page do not wait for it once more. */
let silentAt = 0

/** Pages and settings: the newest there is, and the stored copy without a network, or with one that brings nothing. */
async function networkFirst(event: FetchEvent): Promise<Response> {
  const { request } = event
  const answer = fetch(request)
  // Pages come with the version that holds their code: a newer one alone would find nothing to run.
  if (request.mode !== 'navigate') {
    event.waitUntil(answer.then((response) => keep(request, response.clone())).catch(() => {}))
  }
  try {
    const patience = Date.now() - silentAt < 5 * PATIENCE ? 0 : PATIENCE
    const inTime = await Promise.race([answer, new Promise<undefined>((done) => setTimeout(done, patience))])
    if (!inTime && patience) silentAt = Date.now()
    return inTime ?? (await stored(request)) ?? (await answer)
  } catch {
    const copy = await stored(request)
    if (copy) return copy
    if (request.mode !== 'navigate') return Response.error()
    const page = await (await caches.open(CACHE)).match('/')
    return page ?? new Response(fallbackPage, { headers: { 'content-type': 'text/html; charset=utf-8' } })
  }
}

/** Files whose name changes with their content, and pictures: the stored copy, which costs nothing. */
async function storeFirst(event: FetchEvent): Promise<Response> {
  const { request } = event
  const copy = await stored(request)
  if (copy) return copy
  const response = await fetch(request)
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
