/*
 * Draws the picture of a live session, what is written over it and the dock below. `stageArea`
 * asks `onStage` what to show, then renders either a group of camera tiles or one main video with
 * a corner. The visit's state and the session's status choose the overlay, with separate paths for
 * host and guest. Nothing is stored here: every draw reads `now.visit` again, and buttons carry
 * only an action name that the room's `taps` carries out.
 */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { isMine } from '../../core/people/people'
import { isInRoom, picture, trackOf, WEAK_LINE } from '../../ui/room/room'
import type { LiveSession } from '../rules'
import { isCameraBusy, isCameraStarting, STARTING_CAMERA } from './camera'
import { dock } from './dock'
import { isFullScreen } from './full'
import { hasPicture, onStage } from './rules'
import { isHost, isIn, isOn, now, own, people } from './visit'

/** The picture of a live session, with the controls under it. */
export function stageArea(session: LiveSession) {
  const everybody = people()
  const shows = onStage(everybody, session.hostId)
  const { main, corner, isScreen, cameras } = shows
  // Before the class there is nothing to see but what a host tries: camera and microphone, once they are open.
  const isEarly = session.status === 'scheduled' && !main && now.visit.state !== 'preview'
  // Comes from the same list as `cameras`, because the tiles below recognise the host by comparing
  // objects.
  const host = everybody.find(({ id }) => id === session.hostId)
  // Either `main` or `cameras` is filled, never both, so one list covers both layouts. A paused
  // corner doesn't count.
  const isPaused = [main, ...cameras.map((person) => trackOf(person, 'camera'))].some(
    (track) => track?.paused,
  )
  // With the host's microphone there and no picture, the empty stage is hidden and the dock
  // remains. It stays visible while the browser holds the sound back, because the button that
  // turns it on lies over the stage, and in full screen, because the way out does too.
  const isHeardOnly = isIn() && !hasPicture(shows) && trackOf(host, 'microphone') && !isSoundHeld()
  return html`<div id="lkSlot" class="lr-room on-sky" ?hidden=${isEarly} ?data-live-screen=${isFullScreen()}>
    <div class="lr-stage ${isScreen ? 'lr-screen' : now.isWhole ? 'lr-whole' : ''}" ?hidden=${isHeardOnly && !isFullScreen()}>
      ${
        cameras.length
          ? html`<div id="liveVideoPair" class="lr-cameras" role="group" aria-label="Live cameras">
              ${repeat(
                cameras,
                ({ id }) => id,
                (person) => tile(person, person === host),
              )}
            </div>`
          : html`<video class="lr-main" ${picture(main)}></video>
              <video class="lr-corner" ?hidden=${!corner} ${picture(corner)}></video>`
      }
      ${isHost(session) ? forHost(session) : forGuest(hasPicture(shows), isScreen, isPaused)}
      ${isFullScreen() ? wayOut : nothing}
    </div>
    ${dock(session)}
  </div>`
}

const wayOut = html`<button class="btn small lr-exit" type="button" data-action="lk-full">Exit full screen</button>`

/** The browser waits for a tap before it plays what the member wants to hear. */
const isSoundHeld = () => now.visit.room?.soundHeld && !now.isSilent

/**
 * The parameter `isHost` hides the imported function of that name: here it tells whether this tile
 * is the host's, not whether the member is the host.
 */
function tile(person: ReturnType<typeof people>[number], isHost: boolean) {
  const { id, name } = person
  const label = isMine(id) ? 'Your camera' : `${name || 'Member'} camera`
  return html`<figure>
    <video aria-label=${label} ${picture(trackOf(person, 'camera'))}></video>
    <figcaption>${isMine(id) ? 'You' : name || 'Member'} · ${isHost ? 'Host' : 'Member'}</figcaption>
  </figure>`
}

// ---- What is written over the picture

const over = (title: unknown, text: unknown = '', button: unknown = nothing) =>
  html`<div class="lr-over" role="status"><b>${title}</b><p>${text}</p>${button}</div>`

/**
 * The action has to be a key of `taps` in the room's feature, or the tap finds no handler there.
 */
const button = (action: string, label: string) =>
  html`<button class="btn primary" type="button" data-action=${action}>${label}</button>`

/**
 * A function, since the error is read at each draw; `reconnecting` has fixed words and can be
 * built once.
 */
const failed = (action: string) => over('Something went wrong', now.visit.error, button(action, 'Try again'))
const reconnecting = over('Reconnecting…', 'Your connection dropped. Hold on.')

/**
 * The visit's state goes before the session's status, so a host who is connecting to a live class
 * doesn't see the offer to reconnect. After an error, a live class is rejoined, while any other
 * goes back to the preview.
 */
function forHost({ status }: LiveSession) {
  const { state, isElsewhere } = now.visit
  if (state === 'loading') return over('Starting your camera…')
  if (state === 'connecting') return over('Going live…')
  if (state === 'reconnecting') return reconnecting
  if (state === 'error') return failed(status === 'live' ? 'lk-rejoin' : 'lk-preview')
  if (state === 'live') return nothing
  // Reached when the class is live but this page is in none of the states above, for instance
  // because the host is connected elsewhere.
  if (status === 'live') {
    const [title, text] = isElsewhere
      ? ['You are live on another page', 'Reconnect to carry on here instead.']
      : ["You're live, but your camera isn't connected", 'Members are waiting. Reconnect to carry on.']
    return over(title, text, button('lk-rejoin', 'Reconnect camera'))
  }
  return preview()
}

/** The host's camera is on before anybody else can see it. */
const preview = () => html`<div class="lr-preview">
  <span>Preview: only you can see this</span>
  ${own('camera') ? html`<button class="btn small" type="button" data-action="lk-flip">Flip camera</button>` : nothing}
  <button class="btn small ${isOn('microphone') ? 'pressed' : ''}" type="button" data-action="lk-mic">
    🎤 ${isOn('microphone') ? 'Microphone on · turn off' : 'Microphone off · turn on'}
  </button>
  <button class="btn small" type="button" data-action="lk-cam" ?disabled=${isCameraBusy()}>
    ${isCameraStarting() ? STARTING_CAMERA : isOn('camera') ? 'Camera off' : 'Camera on'}
  </button>
</div>`

/**
 * The order decides which one message shows. Any state not named before `watching` leads to the
 * invitation to join, and what follows is for somebody who is already watching.
 */
function forGuest(isSeen: boolean, isScreen: boolean, isPaused: boolean) {
  const { state } = now.visit
  if (state === 'error') return failed('lk-watch')
  if (state === 'connecting') return over('Connecting…')
  if (state === 'reconnecting') return reconnecting
  if (state === 'ended') return over('This class has ended', 'Thanks for watching.')
  if (state !== 'watching') {
    return over(
      html`<span class="lv-dot"></span> Live now`,
      isInRoom()
        ? 'You are in a call or show. Joining ends it.'
        : html`Tap to watch. Video uses mobile data; turn on <b>Save data</b> for a smaller picture.`,
      button('lk-watch', 'Watch live'),
    )
  }
  // Comes before the check for a picture: sound can be held back while no camera is on, and the
  // member still needs this button.
  if (isSoundHeld()) {
    return html`<div class="lr-over soft">
      <button class="btn primary" type="button" data-action="lk-audio">🔊 Turn sound on</button>
    </div>`
  }
  if (!isSeen) return over('Waiting for the host’s camera…', 'The class will appear here in a moment.')
  // A weak line takes the place of the screen share label, as only one pill is returned.
  if (isPaused) return html`<span class="lr-pill" role="status">${WEAK_LINE}</span>`
  return isScreen ? html`<span class="lr-pill">🖥 Screen share</span>` : nothing
}
