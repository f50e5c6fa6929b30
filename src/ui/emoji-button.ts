import { html } from 'lit-html'
import { icon } from './icon'

/** Opens the emoji picker for the text box with this id. */
export const emojiButton = (box: string, disabled = false) => html`
  <button class="icon-btn" type="button" data-emoji-for=${box} aria-label="Add an emoji" ?disabled=${disabled}>
    <span class="sr">😊</span>${icon('smile')}
  </button>`
