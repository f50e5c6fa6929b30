/*
 * Holds the rules of Ayò as a fixed, folding piece of the page, in words for the player. The
 * game's `rules` tool finds it by the id `ayoRules`, opens or closes it and scrolls it into view,
 * so the id has to stay the same in both places.
 */
import { html } from 'lit-html'

/**
 * The numbers are written out by hand and must follow the rules when those change: twelve pits of
 * four make 48 seeds, which is why more than 24 win and 24 each is a draw. The template has no
 * values to fill in and doesn't set `open`, so drawing the table again leaves the rules folded or
 * unfolded as the player had them.
 */
export const howToPlay = html`
  <details class="card gh-rules" id="ayoRules">
    <summary>Rules &amp; local variations</summary>
    <div class="stack">
      <p>
        Ayò is played a little differently from town to town. Choose the rules before you start; they stay for the whole
        game. Two players share twelve pits with four seeds in each. The numbers are exact; a crowded pit shows a simpler
        pile.
      </p>
      <h3>Four-seed relay</h3>
      <ol>
        <li>Lift all the seeds of a pit on your row and sow them one by one, anticlockwise, past the pit they came from.</li>
        <li>If the last seed falls beside others, lift them all and sow on. In an empty pit it ends your turn.</li>
        <li>
          A pit that reaches four is collected at once: by you if it was your last seed, otherwise by the owner of the
          pit. Your turn ends when your last seed makes four.
        </li>
        <li>When eight seeds or fewer are left after a collection, the same player takes those too.</li>
      </ol>
      <h3>Two-or-three capture (Abapa-style)</h3>
      <ol>
        <li>Sow one lap from a pit on your row, anticlockwise, past the pit they came from. There is no second lift.</li>
        <li>
          If your last seed makes two or three in a pit on the other row, you capture them, and so on backwards for every
          pit of two or three beside it.
        </li>
        <li>A capture that would leave the other row without a seed takes nothing.</li>
        <li>If the other row is empty, you must choose a pit that feeds it. If you have none, the game ends.</li>
      </ol>
      <h3>Tavro play settings</h3>
      <p>
        Player 1 starts, and more than 24 captured seeds win. When nobody can move, a position comes up for the third
        time, 80 turns pass without a capture or a relay never ends, each side collects the seeds on its own row. There is
        no clock, no fee, no prize and no leaderboard. You play on this device only, and your game is kept in this browser
        for your account.
      </p>
      <p class="row-of">
        <a href="https://en.wikipedia.org/wiki/Ayoayo" target="_blank" rel="noopener noreferrer">More on Ayò</a>
        <a href="https://en.wikipedia.org/wiki/Oware" target="_blank" rel="noopener noreferrer">More on Abapa rules</a>
      </p>
    </div>
  </details>`
