import { html, nothing } from 'lit-html'
import { nameOf } from '../../core/people/people'
import { fmtHere } from '../../lib/time'
import { hostPanel, isReady } from '../invitation'
import type { LiveSession } from '../rules'
import { handsPanel, manageSpeakers, myHand } from './hands'
import { markPage } from './marks'
import { givesWord, rights } from './microphone'
import { microphonePanel } from './microphone-panel'
import { microphoneTest } from './microphone-test'
import { panels } from './panels'
import { isRecording } from './recording/recording'
import { stateLine } from './state-line'
import { isHost, isIn, isOn, now, people, redraw } from './visit'

// Under the picture: whose class it is and who speaks, the way in, and for the host all that comes before the class.

export function hallArea(session: LiveSession) {
  const isLive = session.status === 'live'
  const connected = isLive && isIn()
  // Members come in without a tap, and need no way in meanwhile.
  const isOut = isLive && !connected && now.visit.state !== 'connecting'
  markPage(session)
  return html`
    <section id="liveHall" class="card stack" aria-label="Community hall controls">
      ${heading(session)}
      ${
        isHost(session)
          ? html`<details ?open=${!isLive} data-hall-invitation>
              <summary>Meeting invitation</summary>
              ${hostPanel(session.id)}
            </details>`
          : nothing
      }
      <div class="stack" data-hall-body>
        ${isLive ? nothing : preparation(session)} ${isOut ? wayIn() : nothing}
        ${connected ? nothing : html`<p class="err-line" role="alert">${now.visit.problem || (isLive ? '' : now.visit.error)}</p>`}
        ${isLive ? nothing : microphoneTest()}
      </div>
    </section>
    ${isLive ? speaking(session, connected) : nothing}
  `
}

/** Sound and raised hands: each opens from the controls. */
function speaking(session: LiveSession, connected: boolean) {
  const showsSound = panels.more || (connected && rights.invited)
  const showsHands = givesWord() ? panels.speakers : connected && (panels.more || myHand() !== undefined)
  return html`
    <section id="liveAudioControls" class="card stack" aria-label="Live sound and microphone controls" ?hidden=${!showsSound}>
      ${showsSound ? microphonePanel(session) : nothing}
    </section>
    <section
      id="liveHands"
      class="card stack ${givesWord() ? 'lr-leads' : ''}"
      aria-label="Raise your hand to ask a question"
      ?hidden=${!showsHands}
    >
      ${handsPanel()}
    </section>
  `
}

function heading({ status, title, hostId, recording, startsAt }: LiveSession) {
  const others = people().filter(({ id }) => id !== hostId)
  const speakers = people()
    .filter(({ speaking }) => speaking)
    .map(({ id }) => nameOf(id))
  return html`<div class="lr-heading" data-hall-heading>
    <p class="kicker">${status === 'live' ? '● LIVE COMMUNITY HALL' : 'READY TO GO LIVE'}</p>
    <h2>${title}</h2>
    ${status === 'scheduled' ? html`<p>Starts ${fmtHere(startsAt)}</p>` : nothing}
    <p>Host: <b>${nameOf(hostId)}</b>${isIn() ? ` · ${others.length} listening` : nothing}</p>
    <p class="soft">
      ${
        status === 'scheduled'
          ? 'Your camera and microphone stay off until you tap Go live.'
          : speakers.length
            ? `Speaking: ${speakers.join(', ')}`
            : isIn()
              ? 'No one is speaking right now'
              : 'Your microphone never turns on just by joining.'
      }
    </p>
    ${recording || isRecording() ? html`<p class="lr-recording">● Recording in progress</p>` : nothing}
  </div>`
}

/** The host's last steps before the class. */
function preparation({ id }: LiveSession) {
  const { visit, withCamera } = now
  const label = withCamera ? 'Go live · Camera & mic' : 'Go live · Microphone'
  return html`
    <p role="status">${stateLine()}</p>
    <p>Set your meeting invitation, then tap Go live and allow camera and microphone access.</p>
    <label class="tick">
      <input
        id="hallCamera"
        type="checkbox"
        .checked=${withCamera}
        ?disabled=${visit.starting}
        @change=${(event: Event) => {
          now.withCamera = (event.target as HTMLInputElement).checked
          redraw()
        }}
      />
      Camera on when I go live
    </label>
    <div class="actions">
      <button
        class="btn primary"
        type="button"
        data-action="live-go"
        data-id=${id}
        ?disabled=${visit.starting || !isReady(id)}
      >
        ${visit.starting ? 'Starting…' : label}
      </button>
    </div>
  `
}

/** Who is not connected sees what there will be, and the way in. Whoever gives the word goes on doing so. */
function wayIn() {
  const ends = isHost() || rights.canModerate
  return html`
    <p role="status">${stateLine()}</p>
    <div class="row-of" role="group" aria-label="Live controls">
      ${isHost() ? nothing : html`<button class="btn primary" type="button" data-hall="join">Join and listen</button>`}
      <button class="btn" type="button" disabled>${isOn('microphone') ? 'Mic on' : 'Mic off'}</button>
      ${isHost() ? nothing : html`<button class="btn" type="button" disabled>Raise hand</button>`}
      <button class="btn" type="button" data-hall="comments" aria-expanded=${panels.comments}>Comments</button>
      ${givesWord() ? html`${manageSpeakers()}<button class="btn" type="button" data-hall="more" aria-expanded=${panels.more}>More</button>` : nothing}
      ${
        ends
          ? html`<button class="btn danger" type="button" data-hall="end">End session</button>`
          : html`<button class="btn" type="button" data-hall="leave">Leave</button>`
      }
    </div>
  `
}
