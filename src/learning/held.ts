import { renderPlace } from '../core/page/frame'
import { draw } from '../ui/draw'
import { showChosenTabs } from '../ui/tabs'

// Others may show a screen of Learn in an element of their own: `TavroStudy.render(element)`.

type Screen = () => unknown

/** Where each screen shows outside Learn. */
const held = new Map<Screen, HTMLElement>()

/** Shows a screen in the place of what stood in the element, until it is let go or the element leaves the page. */
export function holdIn(element: HTMLElement, screen: Screen): void {
  const box = document.createElement('div')
  box.className = 'stack'
  element.replaceChildren(box)
  held.set(screen, box)
  drawHeld()
}

export const letGo = (screen: Screen) => void held.delete(screen)

export function drawHeld(): void {
  for (const [screen, box] of held) {
    if (!box.isConnected) held.delete(screen)
    else {
      draw(box, screen())
      showChosenTabs(box)
    }
  }
}

/** Draws the place where the member is, and what others show. */
export function redraw(): void {
  renderPlace()
  drawHeld()
}

/** Whether a control belongs to Learn or to a screen that still follows it. */
export const isInUse = (control: HTMLElement) =>
  control.closest('#learnView') !== null || [...held.values()].some((box) => box.contains(control))
