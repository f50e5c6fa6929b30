import { html, nothing, svg } from 'lit-html'
import type { Sweet } from './sweets'

/** Every sweet has a shape of its own, so that nobody needs the colours to tell them apart. */
const SHAPES = [
  svg`<path d="M20 3c6 8 12 13 12 20a12 12 0 0 1-24 0C8 16 14 11 20 3Z"></path><path class="arsm-shine" d="M14 22a6 6 0 0 0 5 7"></path>`,
  svg`<path d="M10 12 2 7v26l8-5M30 12l8-5v26l-8-5"></path><rect x="8" y="8" width="24" height="24" rx="6"></rect><path class="arsm-shine" d="M14 14h9"></path>`,
  svg`<path d="M20 2 37 20 20 38 3 20Z"></path><path class="arsm-shine" d="m12 19 8-8"></path>`,
  svg`<circle cx="20" cy="20" r="16.5"></circle><circle class="arsm-shine" cx="20" cy="20" r="7"></circle>`,
  svg`<path d="M11 4h18l9 13-18 20L2 17Z"></path><path class="arsm-shine" d="M10 17h20L20 30Z"></path>`,
  svg`<path d="M20 36C8 27 3 21 3 14a8.6 8.6 0 0 1 17-3 8.6 8.6 0 0 1 17 3c0 7-5 13-17 22Z"></path><path class="arsm-shine" d="M10 14a3.5 3.5 0 0 1 3-3.500"></path>`,
]

const GLOBE = svg`
  <circle cx="20" cy="20" r="17"></circle>
  ${[0, 1, 2, 3, 4, 5].map((colour) => {
    const angle = (colour * Math.PI) / 3
    const [x, y] = [20 + 10 * Math.cos(angle), 20 + 10 * Math.sin(angle)].map((at) => at.toFixed(1))
    return svg`<circle class="arsm-c${colour} arsm-dot" cx=${x} cy=${y} r="3.6"></circle>`
  })}
  <circle class="arsm-dot" cx="20" cy="20" r="3"></circle>`

const MARKS = {
  '': nothing,
  orb: nothing,
  row: svg`<path class="arsm-band" d="M6 14h28M6 20h28M6 26h28"></path>`,
  col: svg`<path class="arsm-band" d="M14 6v28M20 6v28M26 6v28"></path>`,
  wrap: svg`<path class="arsm-band" d="M8 8l24 24M32 8 8 32"></path><circle class="arsm-knot" cx="20" cy="20" r="5"></circle>`,
}

/** The sheet that the 64 cells draw from. */
export const sheet = html`
  <svg width="0" height="0" class="arsm-sheet" aria-hidden="true">
    ${SHAPES.map((shape, c) => svg`<symbol id="arsm-sweet${c}" viewBox="0 0 40 40">${shape}</symbol>`)}
    <symbol id="arsm-globe" viewBox="0 0 40 40">${GLOBE}</symbol>
    ${(['row', 'col', 'wrap'] as const).map(
      (kind) => svg`<symbol id="arsm-${kind}" viewBox="0 0 40 40">${MARKS[kind]}</symbol>`,
    )}
  </svg>`

const piece = (id: string) => svg`<use href="#arsm-${id}" x="4" y="4" width="40" height="40"></use>`

/** A sweet that has come from elsewhere on the board moves in from there. */
export const picture = ({ c, s }: Sweet, travel = 0) => {
  const [x, y] = travel % 8 ? [travel, 0] : [0, travel / 8]
  return html`
    <svg
      class="arsm-sweet arsm-c${c} ${travel ? 'arsm-comes' : ''}" viewBox="0 0 48 48" aria-hidden="true"
      .style=${travel ? `--x: ${x}; --y: ${y}` : ''}
    >${piece(s === 'orb' ? 'globe' : `sweet${c}`)}${s && s !== 'orb' ? piece(s) : nothing}</svg>`
}
