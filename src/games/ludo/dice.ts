import { html } from 'lit-html'
import type { Faces, LudoGame } from './rules'

/** A throw on its way. The game shows as it was before until the dice lie still. */
export interface Tumble {
  before: LudoGame
  faces: Faces
}

export interface DieButton {
  index: number
  value: number | undefined
  used: boolean
  available: boolean
  pressed: boolean
}

/** The two dice in the middle of the board: drawn cubes, over which the 3D dice lie where the browser can show them. */
export const centreDice = (dice: DieButton[], tumble: Tumble | null) => html`
  <div id="ludoDice" class="tl-dice" ?data-rolling=${tumble !== null} role="group" aria-label="Two dice in the middle of the board">
    ${dice.map(
      ({ index, value, used, available, pressed }) => html`
        <button
          class="tl-die ${used ? 'tl-used' : ''}" type="button" data-la="die" data-die=${index}
          aria-label="Centre die ${index + 1}: ${value ?? 'ready to roll'}"
          aria-pressed=${String(pressed)} ?disabled=${!available}
        >
          <span class="tl-cube">
            ${[tumble?.faces[index] ?? value ?? REST[index]!, 2, 3, 4, 5, 6].map((face, side) => html`<span class="tl-face tl-side${side}">${pips(face)}</span>`)}
          </span>
        </button>`,
    )}
    <span class="tl-dice-name" aria-hidden="true">${tumble ? 'ROLLING' : 'TAVRO'}</span>
  </div>`

/** What lies there before the first throw. */
const REST: Faces = [1, 6]

/** Cells of a 3 by 3 grid, counted from the top left. */
const PIPS = [[], [4], [0, 8], [0, 4, 8], [0, 2, 6, 8], [0, 2, 4, 6, 8], [0, 2, 3, 5, 6, 8]]
const pips = (face: number) => PIPS[face]!.map((cell) => html`<i class="tl-pip${cell}"></i>`)

/**
 * Fetches the 3D dice and builds them while the page has nothing to do: where the processor draws, the first board would
 * stand still for a second or two. Until then the drawn ones lie there.
 */
export function prepareDice() {
  window.__tavDice3d ??= import('./dice-3d')
    .then(async ({ TavroLudoDice3D }) => {
      await new Promise<void>((idle) => whenIdle(() => idle()))
      TavroLudoDice3D.mount(document.createElement('div'))
    })
    .catch(() => undefined)
}

const whenIdle = window.requestIdleCallback ?? ((work: () => void) => setTimeout(work, 200))

let shown = ''

/** Brings the 3D dice to the box, once for each throw and each new box: a redraw must not start a tumble again. */
export async function showDice(box: HTMLElement | null, faces: Faces, rolling: boolean) {
  if (!box) return
  prepareDice()
  await window.__tavDice3d
  const dice = window.TavroLudoDice3D
  if (!dice || !box.isConnected) return
  const options = { faces: faces.length ? faces : REST, rolling }
  const wanted = JSON.stringify(options)
  if (box.querySelector('canvas') && wanted === shown) return
  const goesOnTumbling = rolling && box.querySelector('canvas') && JSON.parse(shown).rolling
  shown = wanted
  if (goesOnTumbling) dice.turnUp(options.faces)
  else dice.mount(box, options)
}

declare global {
  interface Window {
    __tavDice3d?: Promise<unknown>
  }
}
