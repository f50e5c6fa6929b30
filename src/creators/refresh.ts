import { html } from 'lit-html'
import { icon } from '../ui/icon'

/** What a small button shows that reads a list again. */
export const refreshSign = html`<span class="sr">↻</span>${icon('M19.5 12a7.5 7.5 0 1 1-2.2-5.3L19.5 9M19.5 4v5h-5')}`
