import { html, render } from 'lit-html'
import { holdBelow } from '../../ui/held-below'
import { icon } from '../../ui/icon'
import type { Visit } from './visit'

let dock: HTMLElement | undefined

/** While the booth is closed, a button at the foot of the page leads back to the show that goes on. */
export function drawDock(visit: Visit | null): void {
  if (!visit) {
    dock?.remove()
    dock = undefined
    return holdBelow()
  }
  if (!dock) {
    dock = document.createElement('div')
    dock.className = 'dj-dock held-bar on-sky'
    document.body.append(dock)
  }
  render(
    html`<button class="btn primary" type="button" data-action="dj">
      ${icon('dj')}<span>DJ Booth · ${visit.show.title} · Open</span>
    </button>`,
    dock,
  )
  holdBelow(dock)
}
