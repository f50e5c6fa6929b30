import { html } from 'lit-html'
import { SECOND } from '../lib/time'

const SEEN = 8 * SECOND

/** What happened last. It comes into sight wherever the member is, and then waits at the end of the booth or studio. */
export function statusLine(id: string, draw: () => void) {
  let line = ''
  let isNew = false
  let timer: ReturnType<typeof setTimeout> | undefined
  const rest = () => {
    isNew = false
    draw()
  }
  return {
    say(words: string): void {
      line = words
      isNew = true
      clearTimeout(timer)
      timer = setTimeout(rest, SEEN)
      draw()
    },
    get view() {
      return html`<p class="status sound-status ${isNew ? 'new' : ''}" id=${id} role="status">${line}</p>`
    },
  }
}
