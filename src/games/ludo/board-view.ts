/*
 * Draws the whole Ludo board as one SVG from the state of the game. The parts are painted in
 * order, and later ones cover earlier ones: yards, track, lanes, stars, centre and last the
 * tokens. Cells come as row and column and are turned into pixels here. Tokens that may be moved
 * carry their number in data-ludo-token; no clicks are handled here.
 */
import { html, nothing, svg } from 'lit-html'
import hills from '../pictures/hills-behind.webp'
import { type Cell, COLOURS, HOME, HOUSES, LANES, position, ROUTE, SAFE } from './board'
import type { LudoGame } from './rules'

/**
 * Fifteen cells of 40 make the 600 of the viewBox. The yards, the centre and the insets of squares
 * and tokens are written in pixels for this size and must change with it.
 */
const CELL = 40
/**
 * In order of colour, clockwise from the top left; 360 is where the tenth column or row begins.
 */
const YARDS = [
  [0, 0],
  [360, 0],
  [360, 360],
  [0, 360],
] as const
/** What each house sees in the one picture of the hills: the palm, the great rock, the sun, the roofs. */
const SIGHTS: Record<string, string> = {
  Kuve: '0 420',
  Soriba: '410 150',
  Ferun: '830 100',
  Meleku: '450 547',
}

export const board = (game: LudoGame, movable: number[], dice: unknown) => html`
  <div class="tl-board" ?data-in-play=${game.phase !== 'waiting'}>
    <svg viewBox="0 0 600 600" role="group" aria-label="Ludo board. Use the numbered token buttons below to move.">
      <rect class="tl-ground" width="600" height="600" rx="14"></rect>
      ${YARDS.map((corner, colour) => yard(game, colour, corner))}
      ${ROUTE.map((cell, i) => square(cell, i % 13 ? '' : `tl-c${i / 13}`))}
      ${LANES.map((lane, colour) => lane.map((cell) => square(cell, `tl-c${colour}`)))}
      ${SAFE.map((i) => star(ROUTE[i]!))} ${centre} ${tokens(game, movable)}
    </svg>
    ${dice}
    <p class="tl-signed" aria-hidden="true"><b>TAVRO LUDO</b> <span>FOUR HOUSES · ONE HOME</span></p>
  </div>`

function yard(game: LudoGame, colour: number, [x, y]: readonly [number, number]) {
  // A colour that nobody plays has no house here: its yard then shows the name of the colour and
  // the sight of the house that belongs to it by position.
  const house = game.players.find((player) => player.colour === colour)?.house
  return svg`<g transform="translate(${x} ${y})">
    <rect class="tl-fill tl-c${colour}" x="3" y="3" width="234" height="234" rx="16"></rect>
    <svg x="16" y="16" width="208" height="194" viewBox="${SIGHTS[house ?? HOUSES[colour]!]} 512 477" preserveAspectRatio="none">
      <image href=${hills} width="1536" height="1024"></image>
    </svg>
    <rect class="tl-band" x="16" y="210" width="208" height="27"></rect>
    <text class="tl-owner" x="120" y="229">${house ?? COLOURS[colour]}</text>
  </g>`
}

/**
 * The column gives x and the row y: cell [6, 1] starts at 41, 241. One pixel is left free on each
 * side, which makes the gaps between squares.
 */
const square = ([row, column]: Cell, colour: string) => svg`
  <rect class="tl-square ${colour && `tl-fill ${colour}`}" x=${column * CELL + 1} y=${row * CELL + 1} width="38" height="38" rx="6"></rect>`

const star = ([row, column]: Cell) => svg`
  <text class="tl-star" x=${column * CELL + 20} y=${row * CELL + 29}>☆</text>`

/**
 * Four triangles meet at 300, 300, each on the side from which its colour's lane comes in.
 */
const centre = svg`
  <path class="tl-fill tl-c0" d="M240 240L300 300L240 360Z"></path>
  <path class="tl-fill tl-c1" d="M240 240L300 300L360 240Z"></path>
  <path class="tl-fill tl-c2" d="M360 240L300 300L360 360Z"></path>
  <path class="tl-fill tl-c3" d="M240 360L300 300L360 360Z"></path>`

/** Tokens that share a cell stand a little beside each other. */
function tokens(game: LudoGame, movable: number[]) {
  // Counts the tokens already placed on each cell, and starts empty at each drawing.
  const standing = new Map<string, number>()
  return game.players.flatMap((player, seat) =>
    player.tokens.map((progress, token) => {
      // Leaves out the drawing but not the index, so the remaining tokens keep their numbers.
      if (!player.active || progress === HOME) return nothing
      const [row, column] = position(player.colour, progress, token)
      const before = standing.get(`${row} ${column}`) ?? 0
      standing.set(`${row} ${column}`, before + 1)
      // Tokens on one cell are shifted by -3, 2, 7 and 12; a fifth would lie on the first again.
      const aside = (before % 4) * 5 - 3
      // `movable` holds bare token numbers, so the seat must be checked too, or the same numbers
      // of other players would light up.
      const mayMove = game.phase === 'playing' && seat === game.turn && movable.includes(token)
      const radius = progress < 0 ? 24 : mayMove ? 19 : 17
      const place = `translate(${column * CELL + 20 + aside} ${row * CELL + 20 + aside})`
      const drawing = svg`<circle r=${radius}></circle><text y="6">${token + 1}</text>`
      return mayMove
        ? svg`<g class="tl-token tl-movable tl-c${player.colour}" transform=${place} data-ludo-token=${token}
            role="button" tabindex="0" aria-label="Move ${player.house} token ${token + 1}">${drawing}</g>`
        : svg`<g class="tl-token tl-c${player.colour}" transform=${place} aria-hidden="true">${drawing}</g>`
    }),
  )
}
