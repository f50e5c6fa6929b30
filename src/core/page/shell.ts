import { html, nothing } from 'lit-html'
import { HOUR } from '../../lib/time'
import { byId, draw, show } from '../../ui/draw'
import { toast } from '../../ui/toast'
import { scriptUrl } from '../../ui/trusted'
import { config, publicUrl } from '../backend/config'
import { records } from '../features/features'
import { placeNow } from '../features/places'
import { isHearing } from '../news/told'
import { wake } from '../news/wake'
import { loadMe } from '../people/me'
import { loadAll } from '../posts/forum'
import { follow } from '../start'
import { state } from '../state'
import { backToList, placeBehind } from './actions'
import { isHome, watchBack } from './back'
import { findFocus, isFree } from './focus'
import { closePanels, go, render } from './frame'
import { menuIsOpen, openMenu } from './menu'
import { renewWhenIdle } from './not-loaded'

// The page as an app: its offline worker, the ways to install it, and what the Android wrapper asks of it.

// ---- The offline worker

async function startWorker(): Promise<void> {
  const isSafe =
    location.protocol === 'https:' || /^(localhost|127\.0\.0\.1|\[::1\])$/.test(location.hostname)
  if (window.TAVRO_NATIVE || !isSafe) return
  const worker = navigator.serviceWorker.register(scriptUrl('/sw.js'))
  // The browser itself looks for a newer release only when a page is opened.
  setInterval(() => worker.then((known) => known.update()).catch(() => {}), HOUR)
  await worker.catch(() => {})
}

/** Code that came before the worker watched over the page: what it belongs to shall open without a network too. */
function tellFetched(): void {
  const fetched = performance.getEntriesByType('resource').map(({ name }) => new URL(name).pathname)
  navigator.serviceWorker.controller?.postMessage({ fetched })
}

/** Some browsers make the worker show every push. What this page hears and tells by itself is not said twice. */
async function putAway(tag: string): Promise<void> {
  const worker = await navigator.serviceWorker.ready
  for (const notice of await worker.getNotifications({ tag })) notice.close()
}

if ('serviceWorker' in navigator) {
  const { controller } = navigator.serviceWorker
  navigator.serviceWorker.addEventListener('controllerchange', () => {
    tellFetched()
    if (controller) renewWhenIdle()
  })
  // Only the built page has a worker.
  if (import.meta.env.PROD) void startWorker()
  navigator.serviceWorker.addEventListener('message', ({ data }) => {
    if (data?.type === 'tavro-pushed' && isHearing()) void putAway(data.tag)
    // A tapped notice leads to what it tells of, in the window that is there.
    if (data?.type !== 'tavro-open') return
    uncover()
    follow(String(data.hash ?? ''))
  })
}

// ---- The connection

const tellOffline = () => toast("You're offline. Posts and chat will come back when you reconnect.")
addEventListener('offline', tellOffline)
// The line may have gone while this code was still on its way.
if (!navigator.onLine) tellOffline()
addEventListener('online', () => {
  toast('Back online')
  if (state.sb) void Promise.all([loadMe().then(wake), loadAll()]).then(render)
})

// ---- Installing

interface InstallOffer extends Event {
  prompt(): Promise<void>
  userChoice: Promise<{ outcome: 'accepted' | 'dismissed' }>
}

let offer: InstallOffer | null = null

const isStandalone = () =>
  Boolean(window.TAVRO_NATIVE) ||
  matchMedia('(display-mode: standalone)').matches ||
  (navigator as { standalone?: boolean }).standalone === true

addEventListener('beforeinstallprompt', (event) => {
  event.preventDefault()
  offer = event as InstallOffer
})
addEventListener('appinstalled', () => {
  offer = null
  renderInstall()
  toast('Tavro Arkelo is installed. Find it on your home screen.')
})

export const installButton = () =>
  isStandalone()
    ? nothing
    : html`<button class="btn small" type="button" data-install data-action="install">📲 Install the app</button>`

/** The install controls of the frame; the registration panel draws its own. */
export function renderInstall(): void {
  for (const control of document.querySelectorAll<HTMLElement>('[data-install]'))
    control.hidden = isStandalone()
}

export function closeInstallHelp(): boolean {
  const wasOpen = byId('installHelp')?.hidden === false
  show('installHelp', false)
  if (wasOpen) setTimeout(findFocus)
  return wasOpen
}

export async function install(): Promise<void> {
  if (!offer) return showHelp()
  const used = offer
  offer = null
  const choice = await used
    .prompt()
    .then(() => used.userChoice)
    .catch(() => null)
  renderInstall()
  if (choice?.outcome === 'accepted') toast('Installing…')
}

function showHelp(): void {
  const { url, version = '', size = '' } = config().androidApp ?? {}
  draw(
    'installHelp',
    html`<h2>Install the Tavro Arkelo app</h2>
      <p>It's free, and it opens like an app from your home screen.</p>
      <ol class="steps">
        <li>On iPhone or iPad, open ${publicUrl()} in Safari.</li>
        <li>Tap the Share button (the square with an arrow pointing up).</li>
        <li>Scroll down and tap Add to Home Screen, then Add.</li>
      </ol>
      ${
        url
          ? html`<div>
              <a class="btn" href=${url} download>Download Android APK${version ? ` · ${version}` : ''}</a>
              <p class="soft">${size ? `About ${size}. ` : ''}Install over your current Tavro app to update it.</p>
            </div>`
          : nothing
      }
      <p>
        On Android, open the site in Chrome and tap Install app (or the ⋮ menu → Install app / Add to Home screen). When
        you first open the app, sign in with the code from your email.
      </p>
      <div class="actions"><button class="btn" type="button" data-action="install-close">Close</button></div>`,
  )
  // The registration panel, where the button stands, shows alone while it is open.
  closePanels()
  show('installHelp', true)
  // It has no place on the page before the registration panel's watcher has seen that panel close.
  setTimeout(() => byId('installHelp')?.scrollIntoView({ behavior: 'smooth', block: 'center' }))
}

// ---- The Android wrapper

declare global {
  interface Window {
    /** Called for the device's Back button; false lets it leave the app. Features may wrap it. */
    tavroBack(): boolean
    /** Whether the page is idle enough to be replaced by a newer one. */
    tavroCanApplyAndroidUpdate(): boolean
  }
}

const openDialogs = () => [...document.querySelectorAll<HTMLDialogElement>('dialog[open]')].reverse()

/** As Escape does: a dialog that holds something begun may stay, and ask. */
function leave(dialog: HTMLDialogElement): void {
  if (dialog.dispatchEvent(new Event('cancel', { cancelable: true }))) dialog.close()
}

/** Takes away what lies over the page, so that what comes next is seen. */
function uncover(): void {
  openDialogs().forEach(leave)
  window.TavroSearch?.close()
  if (menuIsOpen()) openMenu(false)
}

window.tavroBack = () => {
  // What lies over the page goes first.
  const [dialog] = openDialogs()
  if (dialog) {
    leave(dialog)
    return true
  }
  if (document.body.classList.contains('ss-open')) {
    window.TavroSearch?.close()
    return true
  }
  if (menuIsOpen()) {
    openMenu(false)
    return true
  }
  if (records().some(({ close }) => close?.(true))) return true
  if (placeNow().feature.records.some(({ back }) => back?.())) return true
  if (isHome()) return false
  // A post that was opened at home leads back to where the reading stopped, and so does one from a place that shows posts.
  if (placeBehind() || (state.view === 'thread' && state.cat === 'home')) backToList()
  else go('home')
  return true
}
watchBack(() => window.tavroBack())

window.tavroCanApplyAndroidUpdate = () => !document.hidden && isHome() && isFree()
