import { html } from 'lit-html'

export const howToPlay = html`
  <ol class="gh-list">
    <li>
      Swap two neighbouring sweets to bring three or more of a colour into a line. A swap that makes no match is taken
      back and costs no move.
    </li>
    <li>
      Sweets fall into the gaps and may match again. Each sweet brings 60 points, times the number of the cascade, up to
      ×5.
    </li>
    <li>Four in a row make a sweet with a row stripe, four in a column one with a column stripe. It clears its line.</li>
    <li>Five in a line make a colour globe. Swap it with any sweet to clear that colour.</li>
    <li>A T or an L makes a burst sweet, which clears the squares around it. A line of five counts for more.</li>
    <li>
      Swap two special sweets with each other: two stripes clear both their lines, a stripe and a burst three rows and
      three columns at each, two bursts a large square around each.
    </li>
    <li>
      A globe and a stripe turn a whole colour into stripes, a globe and a burst clear around every sweet of its colour,
      and two globes clear the board. Special sweets that are hit go off too.
    </li>
    <li>
      Reach the score goal and clear all sugar glass before your moves run out; a winning last move counts. Each clear
      takes one layer, later levels have two, and the square where a special sweet appears keeps its glass.
    </li>
    <li>
      Hints are free. When no move is left, the board is mixed for nothing and keeps your score, glass and moves; very
      rarely that replaces special sweets. There is nothing to buy and there are no boosters.
    </li>
    <li>
      Twelve stops open one after the other, without a timer, lives, fees or rewards. You play alone on this device, and
      your progress is kept in this browser for your account. A level fills the screen; Exit or Escape keeps your last
      finished move. Music starts after your first tap, the Sound button turns it off, and it rests when you leave the
      game or the tab.
    </li>
  </ol>`
