/** How a request is answered; the browser itself answers what is not the site's own, and what asks for the newest alone. */
export function routeOf(
  request: Pick<Request, 'method' | 'url' | 'cache'>,
  origin: string,
): 'store first' | 'network first' | 'network' {
  const { origin: from, pathname } = new URL(request.url)
  const isOurs = request.method === 'GET' && from === origin && !/\.(sql|md)$/.test(pathname)
  if (!isOurs || request.cache === 'no-store') return 'network'
  const neverChanges =
    pathname.startsWith('/assets/') || /\.(png|jpe?g|webp|gif|svg|ico|woff2)$/i.test(pathname)
  return neverChanges ? 'store first' : 'network first'
}

/** Without the query: codes and invitations in an address must not become keys of the store. */
export const storeKey = (url: string) => new URL(url).pathname

const nameOf = (path: string) => path.replace(/-[\w-]{8}(?=\.\w+$)/, '')

/** Of a new version's files those that take the place of one that the device holds; their names end with their content. */
export function heldStill(held: string[], files: string[]): string[] {
  const names = new Set(held.map(nameOf))
  return files.filter((path) => names.has(nameOf(path)))
}

/**
 * Safari, and with it every browser of an iPhone, takes the permission back after a few pushes that showed nothing, also
 * while the site is open.
 */
export const mustShowPushes = (browser: string) =>
  browser.includes('AppleWebKit') && !browser.includes('Chrome/')

interface Payload {
  title?: string
  body?: string
  /** Notices with one tag replace each other. */
  tag?: string
  url?: string
}

/** The notice for a pushed text: a JSON record, or plain words. */
export function noticeOf(data = '{}') {
  const { title, body = '', tag, url = '/' } = read(data)
  return {
    title: title || 'Tavro Arkelo',
    body,
    icon: '/icon-192.png',
    badge: '/favicon.png',
    tag: tag || 'tavro',
    renotify: Boolean(tag),
    data: { url },
  }
}

function read(data: string): Payload {
  try {
    const payload = JSON.parse(data)
    return typeof payload === 'object' && payload ? payload : { body: data }
  } catch {
    return { body: data }
  }
}

export const fallbackPage = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="theme-color" content="#0B2447">
<title>Tavro Arkelo · offline</title>
<style>
  body { display: grid; place-content: center; justify-items: center; min-height: 90vh; margin: 0; padding: 24px; background: #0B2447; color: #FFF; font: 17px/1.55 system-ui, sans-serif; text-align: center }
  a { padding: 12px 20px; border-radius: 12px; background: #F6B42C; color: #0B2447; font-weight: 600; text-decoration: none }
</style>
<img src="/icon-192.png" width="96" height="96" alt="">
<h1>You're offline</h1>
<p>Tavro Arkelo needs the internet to show posts and chat.<br>Check your connection and try again.</p>
<a href="/">Try again</a>
</html>`
