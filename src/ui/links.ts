import { html } from 'lit-html'
import { closeGaps, splitLinks } from '../lib/text'

/** A member's text with its web links made tappable. */
export const linkify = (text: string) =>
  splitLinks(closeGaps(text)).map((part) =>
    part.link
      ? html`<a href=${part.text} target="_blank" rel="noopener noreferrer">${part.text}</a>`
      : part.text,
  )
