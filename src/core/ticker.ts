import { SECOND } from '../lib/time'
import { draw } from '../ui/draw'
import { render } from './frame'
import { parts } from './parts'

/**
 * Keeps every countdown on the page running: an element with `data-until`, drawn by this ticker alone,
 * so that a form being typed into beside it is never touched.
 */
export function startCountdowns(): void {
  setInterval(() => {
    for (const element of document.querySelectorAll<HTMLElement>('[data-until]')) {
      if (Number(element.dataset.until) > Date.now()) {
        delete element.dataset.done
        draw(element, parts.countdown?.(Number(element.dataset.until)))
      } else if (!element.dataset.done) close(element)
    }
  }, SECOND)
}

function close(element: HTMLElement): void {
  element.dataset.done = '1'
  draw(element, 'Closed')
  setTimeout(() => void parts.loadChallenges?.().then(render), 1500)
}
