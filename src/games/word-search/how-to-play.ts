/*
 * Builds the folding rules panel of the word search as a lit-html template, with the side of the
 * grid as the one value filled in and the rest fixed text.
 */
import { html } from 'lit-html'

/**
 * Eight words and three hints are written out here, so a change of `COUNT` or `HINTS` in the
 * puzzle needs the same change by hand. The size follows the grid on screen.
 */
export const howToPlay = (size: number) => html`
  <details class="card gh-rules">
    <summary>How to play &amp; rules</summary>
    <ol>
      <li>
        Find all eight words in the ${size} by ${size} grid. Every word comes from the community’s own collection; longer
        names appear in desktop rounds.
      </li>
      <li>Words run straight: across, down or diagonally, forwards or backwards. They never turn or skip a letter.</li>
      <li>On a phone, tap the first letter and then the last, or drag across the word. “Clear selection” cancels.</li>
      <li>
        With a keyboard, move with the arrow keys, choose the first and last letter with Enter or Space, and clear with
        Escape.
      </li>
      <li>
        Three hints a puzzle each light up the first letter of a missing word for a moment. A wrong guess costs nothing.
      </li>
      <li>
        The clock counts only while you can see the game. There is no time limit, no cash prize and no leaderboard.
      </li>
      <li>
        Your round is kept in this browser where it allows that. “New puzzle” replaces it. Repeated names appear once.
      </li>
    </ol>
  </details>`
