import { html } from 'lit-html'
import { MINUTE } from '../../lib/time'
import { byId, draw } from '../../ui/draw'

/** The device's own date and time under the header, with the town's time in its tooltip. */
export function startClock(): void {
  const clock = byId('siteClock')
  if (!clock) return
  let timer: ReturnType<typeof setTimeout> | undefined
  const tick = () => {
    drawClock(clock)
    clearTimeout(timer)
    timer = setTimeout(tick, MINUTE - (Date.now() % MINUTE) + 20)
  }
  tick()
  clock.hidden = false
  // A device that slept has missed minutes.
  document.addEventListener('visibilitychange', () => document.hidden || tick())
}

function drawClock(clock: HTMLElement): void {
  const now = new Date()
  const time = { hour: 'numeric', minute: '2-digit' } as const
  const here = Intl.DateTimeFormat().resolvedOptions().timeZone
  const home = now.toLocaleTimeString([], { ...time, timeZone: 'Africa/Lagos' })
  clock.title = `${now.toLocaleString([], { dateStyle: 'full', timeStyle: 'short' })} · ${here} · Nigeria: ${home}`
  draw(
    'siteTime',
    html`<time datetime=${now.toISOString()}
        >${now.toLocaleDateString('en-GB', { day: '2-digit', month: '2-digit', year: 'numeric' })}</time
      ><span aria-hidden="true">·</span><b>${now.toLocaleTimeString([], time)}</b>`,
  )
}

/** Styles place panels under the header by its height. */
export function publishHeaderHeight(): void {
  const bar = document.querySelector<HTMLElement>('.site-header .bar')
  if (!bar) return
  const measure = () =>
    document.documentElement.style.setProperty(
      '--tav-header-height',
      `${Math.ceil(bar.getBoundingClientRect().height)}px`,
    )
  new ResizeObserver(measure).observe(bar)
  addEventListener('resize', measure)
}
