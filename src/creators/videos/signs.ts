import { html } from 'lit-html'
import { icon } from '../../ui/icon'

export const CHART = 'M5 19.5V12M12 19.5v-15M19 19.5V8.5'
export const PLAY = 'M8.5 5.5v13l10-6.5z'
export const FLAG = 'M6 21V4h11.5L15 8l2.5 4H6'

const UPLOAD = 'M12 15.5V4M7.5 8.5 12 4l4.5 4.5M4.5 14.5V20h15v-5.5'
export const uploadSign = icon(UPLOAD)
/** The site's badge behind a name, with the sign that stands for it in copies of the text. */
export const verified = html` <span class="verified"><span class="sr">✓</span>${icon('verified')}</span>`

/** With the sign that stands for it in copies of the text. */
export const plusUpload = html`<span class="sr">＋</span>${uploadSign}`
