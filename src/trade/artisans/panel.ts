import { html, nothing } from 'lit-html'
import { renderPlace } from '../../core/page/frame'
import { byId } from '../../ui/draw'
import { prefersStill } from '../../ui/motion'
import { change, directory, explain } from './record'

/** The one panel over the search: it asks, or holds the member's own listing. */
interface Panel {
  title: string
  body: () => unknown
  /** The member does not want it any more. Whoever only taps elsewhere finds what they typed again. */
  onCancel?: () => void
}
let panel: Panel | null = null
let status = ''

export function openPanel(next: Panel): void {
  closePanel()
  panel = next
  renderPlace()
  const area = byId('artisanPanel')
  area?.scrollIntoView({ block: 'start', behavior: prefersStill() ? 'auto' : 'smooth' })
  area?.querySelector<HTMLElement>('input, select, textarea, button')?.focus({ preventScroll: true })
}

export function closePanel(): boolean {
  if (!panel) return false
  panel = null
  status = ''
  renderPlace()
  return true
}

export function cancelPanel(): void {
  panel?.onCancel?.()
  closePanel()
}

export const isPanelOpen = () => panel !== null

/** Says something in the panel, or beside the list while none is open. */
export function say(sentence: string): void {
  if (!panel) {
    change({ status: sentence })
    if (!sentence) return
    // The buttons that lead here stand a screen above it.
    byId('artisanStatus')?.scrollIntoView({ block: 'center', behavior: prefersStill() ? 'auto' : 'smooth' })
    return
  }
  status = sentence
  renderPlace()
}

export const panelArea = () => html`<section
  id="artisanPanel"
  class="panel"
  aria-live="polite"
  aria-label=${panel?.title ?? nothing}
  ?hidden=${!panel}
>
  ${panel ? html`<h2>${panel.title}</h2>${panel.body()}` : nothing}
</section>`

export const panelStatus = () => html`<p class="status" role="status">${status}</p>`

/** Runs one action; while it does, no other button answers. */
export async function run(work: () => Promise<unknown>): Promise<void> {
  if (directory.busy) return
  change({ busy: true })
  try {
    await work()
  } catch (error) {
    say(explain(error))
  } finally {
    change({ busy: false })
  }
}
