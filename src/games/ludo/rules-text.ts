/*
 * Holds the fixed help text on Ludo's rules and online play, folded away under a heading that
 * view.ts shows below both the setup and the table.
 */
import { html } from 'lit-html'

/**
 * Built once when the module loads and free of bound values, so redrawing the screen leaves an
 * opened panel open. The text repeats what the rules enforce and must change along with them: the
 * third throw with a six in a row passes the turn, a token on 53 needs exactly 3 to reach home at
 * 56, and sending a token back adds no throw, since only a six sets bonus.
 */
export const rules = html`
  <details class="card gh-rules">
    <summary>Ludo rules &amp; online play</summary>
    <ol>
      <li>
        Two to four players share a board. Each takes a free house (Kuve, Soriba, Ferun or Meleku) and a free colour;
        the host starts the game.
      </li>
      <li>
        Throw both dice, choose a die, then a token. Each die is used once, on the same token or on two. A six brings a
        token out of the yard. Tokens travel clockwise and need the exact count to reach home.
      </li>
      <li>
        Online, the server throws the dice. They tumble in the centre, the die buttons show what is left, the house
        panels count the tokens at home, and nobody can move out of turn.
      </li>
      <li>
        A throw with a six earns another throw once its dice are used. The third such throw in a row is not played and
        the turn passes. Dice that fit no token are dropped; without any move the turn passes. Sending somebody back
        earns no extra throw.
      </li>
      <li>
        Landing on other houses sends their tokens back to the yard, except on the eight star squares. Tokens may share
        a square and never block it. Nobody can follow you into your home lane.
      </li>
      <li>The first house with all four tokens home wins. There are no bets, cash prizes or leaderboard points.</li>
      <li>
        Give the 12-character room code only to members you invite: by e-mail from here, or from your own mail program.
        Never share a sign-in code.
      </li>
      <li>
        A room closes after 24 hours. If you lose it, join again with the same code and the same account. A player who
        does nothing for two minutes can be skipped; leaving a started game forfeits your place.
      </li>
      <li>Practice is a game of its own on this device: no room, no invitations.</li>
    </ol>
  </details>`
