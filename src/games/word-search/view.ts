/*
 * Draws the whole word search from one `WordScreen` value and keeps no state of its own. `screen`
 * hands that value to the tools, the grid and the word list, and the side of the grid is worked
 * out from the round. No handlers are attached here: buttons carry `data-arw` and letters
 * `data-cell`, which tell what was pressed.
 */
import { html, nothing, svg } from 'lit-html'
import { stopwatch } from '../../lib/time'
import { question } from '../shared/question'
import { howToPlay } from './how-to-play'
import { COUNT, isSolved, sizeOf, type WordRound } from './puzzle'

/**
 * `anchor`, `line`, `hinted` and `cursor` hold cell numbers, counted row by row as in the round.
 * `cursor` must lie inside the grid, or no letter could be reached with the Tab key.
 */
export interface WordScreen {
  round: WordRound
  /** The first letter of the word being chosen. */
  anchor: number | null
  /** The line shown as chosen. */
  line: number[]
  /** The letter that a hint lights up. */
  hinted: number | null
  /** The letter that the keyboard stands on. */
  cursor: number
  /**
   * Shows the question that comes before a round is replaced.
   */
  asking: boolean
  message: string
}

export const screen = (now: WordScreen) => html`
  <div class="stack arw">
    <header class="gh-title">
      <div>
        <p class="kicker">TAVRO PLAY · WORD SEARCH</p>
        <h2>Words from home</h2>
        <p>Find eight names and words from the Arkelo collection.</p>
      </div>
      <p class="arw-count"><b>${now.round.found.length} / ${COUNT} found</b><span>Time ${stopwatch(now.round.elapsed)}</span></p>
    </header>
    ${tools(now)} ${now.asking ? replace : nothing}
    <div class="arw-table">${grid(now)} ${words(now)}</div>
    ${howToPlay(sizeOf(now.round))}
  </div>`

/**
 * The hint button is off in the same two cases in which `hint` would return null: no hints left,
 * or no word missing.
 */
const tools = ({ round }: WordScreen) => html`
  <div class="gh-tools">
    <button class="btn ${isSolved(round) ? 'primary' : ''}" type="button" data-arw="new">New puzzle</button>
    <button class="btn" type="button" data-arw="hint" ?disabled=${!round.hints || isSolved(round)}>
      Hint (${round.hints})
    </button>
    <button class="btn" type="button" data-arw="clear">Clear selection</button>
  </div>`

/**
 * Built once as a constant, because nothing in it depends on the round.
 */
const replace = html`
  <div data-arw="confirm">
    ${question(
      'Start a new puzzle? Your current round will be replaced.',
      html`<button class="btn" type="button" data-arw="no">Keep playing</button>`,
      html`<button class="btn danger primary" type="button" data-arw="yes">Start new puzzle</button>`,
    )}
  </div>`

function grid({ round, anchor, line, hinted, cursor }: WordScreen) {
  const size = sizeOf(round)
  // Read from the placements at each draw, since `judge` moves a placement when the member finds
  // the word at another spot in the grid.
  const found = round.found.map((word) => round.placements[word]!)
  const inFound = new Set(found.flat())
  const chosen = new Set(line)
  // One cell can carry several marks at once, such as a found letter that is also part of the new
  // line. Marks that don't apply are false and fall out before joining.
  const marks = (cell: number) =>
    [
      inFound.has(cell) && 'arw-found',
      chosen.has(cell) && 'arw-chosen',
      cell === hinted && 'arw-hinted',
      cell === anchor && 'arw-anchor',
    ]
      .filter(Boolean)
      .join(' ')
  // The drawing has one unit per cell, so bands are placed in cell coordinates. All edges come
  // before all fills, so that where words cross no edge cuts through a fill. Only the cursor's
  // letter has tabindex 0; the arrow keys have to move it, or the other letters stay out of
  // keyboard reach.
  return html`
    <div
      class="arw-grid arw-by${size} on-sky" role="group" aria-label="${size} by ${size} Arkelo word-search puzzle"
    >
      <svg class="arw-lines" viewBox="0 0 ${size} ${size}" aria-hidden="true">
        ${found.map((cells) => band(cells, size, 'arw-edge'))} ${found.map((cells) => band(cells, size, 'arw-fill'))}
        ${line.length ? band(line, size, 'arw-line') : nothing}
      </svg>
      ${round.grid.map(
        (letter, cell) => html`
          <button
            type="button" class=${marks(cell)} data-cell=${cell} tabindex=${cell === cursor ? 0 : -1}
            aria-pressed=${String(chosen.has(cell))}
            aria-label="Row ${Math.floor(cell / size) + 1}, column ${(cell % size) + 1}, ${letter}"
          >${letter}</button>`,
      )}
    </div>`
}

/** A band under the letters from the first cell to the last. */
const band = (cells: number[], size: number, kind: string) => {
  // Needs at least one cell, which is why the caller tests `line.length` first. A single cell
  // gives a line of no length.
  const [from, to] = [cells[0]!, cells.at(-1)!]
  // Moves a coordinate to the centre of its cell: cell 23 in a grid of ten lies at x 3.5, y 2.5.
  const middle = (n: number) => n + 0.5
  return svg`<line class=${kind}
    x1=${middle(from % size)} y1=${middle(Math.floor(from / size))}
    x2=${middle(to % size)} y2=${middle(Math.floor(to / size))}></line>`
}

/**
 * The list keeps the order of the round, so a found word is struck out in place. The tick has its
 * own label because the strike alone may not be read aloud.
 */
const words = ({ round, message }: WordScreen) => html`
  <div class="stack">
    <p class="arw-status" role="status">${message}</p>
    ${isSolved(round) ? won : nothing}
    <section class="card arw-words" aria-label="Your eight words">
      <h3>Your eight words</h3>
      <ul>
        ${round.words.map((word) =>
          round.found.includes(word)
            ? html`<li><s>${word}</s> <span role="img" aria-label="found">✓</span></li>`
            : html`<li>${word}</li>`,
        )}
      </ul>
      <p class="soft">Across, down or diagonal.<br />Words can also run backwards.</p>
    </section>
  </div>`

const won = html`
  <div class="cloth arw-won">
    <div class="plate stack">
      <h3>All eight. One Arkelo. 🎉</h3>
      <p>Beautifully done! Start a new puzzle to discover more words from home.</p>
    </div>
  </div>`
