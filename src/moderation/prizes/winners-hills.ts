import { html, svg } from 'lit-html'

const GROUND = 200
/** The lines of the town's cloth, from the outermost to the innermost. */
const LINES = [
  [1, 'none'],
  [0.88, '0.1 7'],
  [0.76, 'none'],
  [0.64, '9 6'],
  [0.52, '0.1 7'],
  [0.4, 'none'],
  [0.28, '0.1 7'],
  [0.16, 'none'],
] as const

/** A hill of the town, as wide and high as said, with a winner's place on its top. */
const hill = (place: number, x: number, half: number, height: number) => svg`<g class="pz-hill-${place}">
  ${LINES.map(
    ([size, dashes]) => svg`<path stroke-dasharray=${dashes}
      d="M${x - half * size} ${GROUND}a${half * size} ${height * size} 0 0 1 ${2 * half * size} 0" />`,
  )}
  <circle cx=${x} cy=${GROUND - height} r="20" />
  <text x=${x} y=${GROUND - height + 8}>${place}</text>
</g>`

/** The three who win stand on the town's hills. */
export const winnersHills = html`<svg class="pz-hills" viewBox="-2 6 404 194" aria-hidden="true">
  ${hill(3, 312, 88, 92)}${hill(2, 88, 88, 122)}${hill(1, 200, 104, 166)}
</svg>`
