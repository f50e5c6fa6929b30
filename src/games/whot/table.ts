/*
 * Supplies the parts that both Whot tables are put together from, each a function from plain
 * values to a template. Where a part has buttons of its own, `control` decides whether they carry
 * the attributes of the game on the device or of the online one, never both. `drawSection` is the
 * one step that puts a finished template on the page, through a renderer kept between calls.
 */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { byId } from '../../ui/draw'
import { keyboardPlace } from '../shared/section'
import { cards, faceUp, handCard, shapeChooser, shapeName } from './card'
import { type Card, SHAPES, type Shape, type WaitingPick } from './rules'
import { soundBtn } from './sounds'

/** What the tables on the device and online have in common. */

export const section = () => byId('arkeloWhot')

export const heading = (kicker: string, line: string, badge: string, tools: unknown = nothing) => html`
  <header class="gh-title">
    <div>
      <p class="kicker">${kicker}</p>
      <h2>Arkelo <em class="wh-name">Whot.</em></h2>
      <p>${line}</p>
    </div>
    <div class="row-of">
      <span class="tag">${badge}</span>
      ${tools} ${soundBtn()}
    </div>
  </header>`

interface Piles {
  /** Whose control the market is: `wa` on the device, `wo` online. */
  control: 'wa' | 'wo'
  mark: unknown
  top: Card | null | undefined
  shape: Shape
  /**
   * Set whoever has to answer it; `piles` works out whether that is the member.
   */
  pending: WaitingPick | null
  stockCount: number
  myTurn: boolean
  /**
   * Not the same as `myTurn`: on the device the market also closes during the member's own turn,
   * while a Whot waits for its shape.
   */
  mayDraw: boolean
}

/** The market, the pile in play, and what the next card must match. */
export function piles({ control, mark, top, shape, pending, stockCount, myTurn, mayDraw }: Piles) {
  // The market asks for a pick only from the member whose turn it is. Others still see the waiting
  // pick beside the pile.
  const pick = myTurn ? pending : null
  const isOnline = control === 'wo'
  // With a pick of three waiting for the member, this reads "Pick 3 from market and end your
  // turn".
  const name = `${pick ? `Pick ${pick.total}` : 'Draw'} from market${myTurn || isOnline ? ' and end your turn' : ''}`
  // lit-html drops an attribute whose value is `nothing`, so the market button ends up with either
  // `data-wa` or `data-wo`.
  return html`
    <div class="wh-felt">
      <p class="wh-mark" aria-hidden="true">${mark}</p>
      <div class="wh-pile">
        <button
          type="button"
          class=${`wh-market ${pick ? 'urgent' : ''}`}
          data-wa=${control === 'wa' ? 'draw' : nothing}
          data-wo=${control === 'wo' ? 'draw' : nothing}
          aria-label=${name}
          ?disabled=${!mayDraw}
        >
          ${pick ? `PICK ${pick.total}` : 'MARKET'}
        </button>
        <small>MARKET · ${stockCount}</small>
      </div>
      <div class="wh-pile">
        ${top ? faceUp(top) : nothing}
        <small>IN PLAY</small>
      </div>
      <p class="wh-call">
        ${
          pending
            ? html`<small>PICK ${pending.total} WAITING</small><b>Defend with a ${pending.n}</b>`
            : html`<small>ACTIVE SHAPE</small><b>${isOnline ? shape : shapeName(shape)}</b>`
        }
      </p>
    </div>`
}

/**
 * The status role lets screen readers announce a new title or message, and the tabindex lets a
 * script put the focus here.
 */
export const status = (title: string, message: string, tools: unknown) => html`
  <div class="wh-status">
    <div role="status" tabindex="-1">
      <b>${title}</b>
      <p>${message}</p>
    </div>
    ${tools}
  </div>`

/** Which shape the Whot that was tapped shall call. */
export const whotShape = (question: string, control: 'wa' | 'wo') =>
  shapeChooser(
    question,
    SHAPES.map(
      (shape) => html`
        <button
          class="btn"
          type="button"
          data-wshape=${control === 'wa' ? shape : nothing}
          data-wnshape=${control === 'wo' ? shape : nothing}
        >
          ${shapeName(shape)}
        </button>`,
    ),
    html`
      <button
        class="btn plain"
        type="button"
        data-wa=${control === 'wa' ? 'cancel' : nothing}
        data-wo=${control === 'wo' ? 'cancel' : nothing}
      >
        Cancel
      </button>`,
  )

/**
 * Cards are keyed by id, so each keeps its own element when another leaves the hand. The index
 * passed on is the card's present place in `held`, which shifts after such a move.
 */
export const hand = (title: string, hint: string, held: Card[], isPlayable: (card: Card) => boolean) => html`
  <div class="wh-hand">
    <p>
      <b>${title} <span>${cards(held.length)}</span></b>
      <small>${hint}</small>
    </p>
    <div class="wh-cards">
      ${repeat(
        held,
        (card) => card.id,
        (card, index) => handCard(card, index, isPlayable(card)),
      )}
    </div>
  </div>`

/**
 * Where the focus may go after a draw. Buttons count only while enabled, as a disabled one cannot
 * take the focus; the status text can take it at any time.
 */
const NEXT =
  '.wh-banner, .wh-shapes button:enabled, .wh-cards :enabled, .wh-market:enabled, .wh-status [role="status"]'

let drawTable: ReturnType<typeof keyboardPlace> | undefined

/** Draws the section. A played card is gone and a waiting table has nothing to press, so the focus moves on. */
export function drawSection(place: HTMLElement, template: unknown) {
  // Made on the first call and tied to that `place` from then on, so later calls have to mean the
  // same element.
  drawTable ??= keyboardPlace(place, NEXT)
  drawTable(template)
}
