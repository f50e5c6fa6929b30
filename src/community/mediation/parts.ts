import { html } from 'lit-html'
import { ground } from './record'

/** A step of the room. */
export const button = (action: string, label: unknown, kind = '', isOff = false) =>
  html`<button class="btn ${kind}" type="button" data-ground=${action} ?disabled=${ground.busy || isOff}>${label}</button>`

/** Must be ticked, and stays so when a refusal is told. */
export const consent = (words: unknown) =>
  html`<label class="tick"><input type="checkbox" required /><span>${words}</span></label>`
