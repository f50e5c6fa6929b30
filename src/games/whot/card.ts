import { html, nothing, svg } from 'lit-html'
import type { Card, Shape } from './rules'

/** Each shape has its sign in texts, its drawing, and the name of a place that stands on all its cards. */
const FACES = {
  Circle: { sign: '●', place: 'Gembo', drawing: svg`<circle cx="50" cy="50" r="40" />` },
  Triangle: { sign: '▲', place: 'Tasilu', drawing: svg`<path d="M50 9 93 88H7Z" />` },
  Cross: { sign: '✚', place: 'Pelusa', drawing: svg`<path d="M37 6h26v31h31v26H63v31H37V63H6V37h31Z" />` },
  Square: { sign: '■', place: 'Brenti', drawing: svg`<path d="M11 11h78v78H11Z" />` },
  Star: {
    sign: '★',
    place: 'Senka',
    drawing: svg`<path d="M50 5 62.6 34.6 94.6 37.4 70.3 58.4 77.6 89.7 50 73.3 22.4 89.7 29.7 58.4 5.4 37.4 37.4 34.6Z" />`,
  },
  Whot: { sign: 'W', place: 'Tumi', drawing: null },
}

/** "● Circle" */
export const shapeName = (shape: Shape) => `${FACES[shape].sign} ${shape}`

const cardName = (card: Card) => `${FACES[card.shape].place} · ${card.shape} ${card.n}`

/** A card that only lies there. */
export const faceUp = (card: Card, name = `Top card: ${cardName(card)}`) =>
  html`<span class="wh-card" role="img" aria-label=${name}>${print(card)}</span>`

/** A card of the member's own hand; what can be played stands out and can be pressed. */
export const handCard = (card: Card, index: number, playable: boolean) => html`
  <button
    type="button"
    class="wh-card"
    data-wcard=${index}
    aria-label=${`Play ${cardName(card)}${playable ? ' · playable' : ''}`}
    ?disabled=${!playable}
  >
    ${print(card)}
  </button>`

function print({ shape, n }: Card) {
  const { sign, place, drawing } = FACES[shape]
  const picture = drawing && html`<svg viewBox="0 0 100 100" aria-hidden="true">${drawing}</svg>`
  const corner = html`<span class="wh-corner" aria-hidden="true">${n}${picture ?? html`<small>${sign}</small>`}</span>`
  return html`
    ${corner}
    <span class="wh-middle" aria-hidden="true">${picture ?? 'WHOT'}</span>
    <span class="wh-place" aria-hidden="true">${place}</span>
    ${corner}`
}

export const faceDown = (count: number) =>
  Array.from({ length: count }, () => html`<span class="wh-back"></span>`)

export const cards = (count: number) => `${count} ${count === 1 ? 'card' : 'cards'}`

/** Five buttons that call a shape; `marker` says whose table they belong to. */
export const shapeChooser = (question: string, shapes: unknown, cancel: unknown) => html`
  <div class="wh-shapes" role="group" aria-label=${question}>
    <p>${question}</p>
    <div class="row-of">${shapes}${cancel ?? nothing}</div>
  </div>`
