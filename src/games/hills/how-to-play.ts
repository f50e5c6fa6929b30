/*
 * One fixed lit-html template holds the instructions, which the rules action in hills.ts puts into
 * its dialog above the Back button.
 */
import { html } from 'lit-html'

/**
 * It has no bindings, so numbers in the text do not follow the code and must be changed by hand
 * along with it. The ten stages are COUNT in levels.ts, and the checkpoint halfway is, on the
 * first trail, 47 of 92. Thorn barriers come from the hazards in laidOut, which begin with the
 * sixth trail.
 */
export const howToPlay = html`
  <h3>Your Arkelo adventure</h3>
  <ol class="gh-list">
    <li>
      Run with the arrows on the screen, the arrow keys, or A and D. Jump with the Jump button, Space, W or ↑. Hold it to
      jump higher.
    </li>
    <li>The rock platforms are solid, from below and from the side too. A fall into the valley costs a heart.</li>
    <li>
      A coin brings 5 points, a cocoa pod 10. A mushroom makes you big, and being big takes one hit for you. Red-and-black
      sprites patrol the trail: jump on one for 25 points. Touched from the side, it costs a heart.
    </li>
    <li>
      You have three hearts, and one red heart on each trail gives one back. A gold ring protects you for a moment after a
      hit. Trying again is free.
    </li>
    <li>
      The gold banner halfway is your checkpoint. Hearts, points and what you took are kept on this device, and continuing
      brings you back to the safe point.
    </li>
    <li>
      Walk into the welcome house to finish a trail and open the next. There is no timer, and you need not collect anything.
      Ten stages open one after the other; later ones are harder and guarded by thorn barriers.
    </li>
    <li>
      Pause with the button, P or Escape; the game also pauses when you look elsewhere. Exit saves and returns to the games.
      Music starts after a tap and can be switched off. While paused you can change between two camera views.
    </li>
  </ol>
  <p>
    Phones show the game sideways. Auto or Balanced graphics use fewer effects on small phones. If your device asks for
    reduced motion, drifting effects rest and the camera never shakes. The game needs a browser with WebGL 2.
  </p>`
