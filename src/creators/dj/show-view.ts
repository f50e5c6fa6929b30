import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { stopwatch } from '../../lib/time'
import type { Desk } from './desk'
import { message } from './forms'
import { showNewest, type Visit } from './visit'

/** Over whatever the DJ looks at: until they tap, they play to nobody. */
export const tapWanted = html`
  <p>Your sound desk is paused. Tap Enable sound to resume broadcasting.</p>
  <button class="btn primary wide" type="button" data-dj="sound">🔊 Enable sound</button>
`

/** The show that the member is in, with the desk when it is their own. */
export function showScreen(own: Visit, sendMessage: (event: Event) => void) {
  const { show, desk, room, status, picture } = own
  const isHeld = room.state !== 'entering' && (desk?.isHeld || room.soundHeld)
  return html`<section class="stack" id="djPlayer">
    <div class="dj-head">
      <span class="tag stop">${desk ? 'DJ CONTROLS' : 'LIVE AUDIO'}</span>
      <h3>${show.title}</h3>
      <p class="soft" id="djNow">
        ${status ? `${status.host_name} · ${status.listeners} listening` : 'Connecting…'}
      </p>
    </div>
    ${status?.recording ? html`<p class="notice">● This show is being recorded by the DJ.</p>` : nothing}
    <div class="dj-picture" ?hidden=${Boolean(desk)}>${picture.canvas}</div>
    <div class="sound-buttons">
      <button class="btn ${isHeld ? 'primary' : ''}" type="button" data-dj="sound">🔊 Enable sound</button>
      <button class="btn" type="button" data-dj="minimise">Minimise</button>
      <button class="btn danger" type="button" data-dj="leave">${desk ? 'End show' : 'Leave show'}</button>
    </div>
    ${desk ? deskView(desk, own) : LISTENER_NOTE} ${chat(own, sendMessage)}
  </section>`
}

const LISTENER_NOTE = html`<p class="soft">
  For a Bluetooth speaker, connect it in your phone or computer sound settings. Sound quality also depends on the original
  music and connection.
</p>`

function chat({ chat }: Visit, send: (event: Event) => void) {
  return html`<details class="card" @toggle=${showNewest}>
    <summary>💬 Show chat</summary>
    <div id="djComments" role="log" aria-label="Show chat">
      ${repeat(
        chat,
        ({ id }) => id,
        ({ name, body }) => html`<p><b>${name}</b> ${body}</p>`,
      )}
    </div>
    <form id="djCommentForm" @input=${message.take} @submit=${send}>
      <input
        name="body"
        aria-label="Message the show"
        placeholder="Send the DJ a message…"
        maxlength="300"
        autocomplete="off"
        required
        .value=${live(message.values.body)}
      />
      <button class="btn primary" type="submit">Send</button>
    </form>
  </details>`
}

// ---- The desk

const numberOf = (event: Event) => Number((event.target as HTMLInputElement).value)

function deskView(desk: Desk, own: Visit) {
  const set = (change: (value: number) => void) => (event: Event) => {
    change(numberOf(event))
    desk.mix()
  }
  return html`<section class="stack" aria-label="Sound desk">
    <h3>TAVRO · DUAL DECK</h3>
    <p class="soft">
      Use headphones for a clean broadcast. Music is sent in stereo; microphone stays off until you turn it on.
    </p>
    <p class="soft">
      Choose a song below and tap Play, or turn on your microphone. Your own music is audible by default; use headphones to
      avoid feedback.
    </p>
    <div>
      <meter id="djSendMeter" min="0" max="1" aria-label="Broadcast audio level"></meter>
      <p id="djSignal">Waiting for music or microphone sound</p>
    </div>
    <div class="sound-buttons">
      <button class="btn" type="button" data-dj="test">Test broadcast sound</button>
      <button class="btn ${desk.isMicrophoneOn ? 'pressed' : ''}" type="button" data-dj="mic">
        Turn microphone ${desk.isMicrophoneOn ? 'off' : 'on'}
      </button>
      <button class="btn" type="button" data-dj="monitor" aria-pressed=${desk.hearsMusic}>
        Hear my music: ${desk.hearsMusic ? 'on' : 'off'}
      </button>
    </div>
    <label class="field">
      Microphone volume
      <input
        type="range"
        data-dj-level="mic"
        max="1.5"
        step="0.05"
        .value=${live(String(desk.microphoneLevel))}
        @input=${set((value) => {
          desk.microphoneLevel = value
        })}
      />
    </label>
    <div class="dj-decks">${deckView(desk, 0, set)} ${deckView(desk, 1, set)}</div>
    <label class="field dj-cross">
      <span>DECK 1 ← CROSSFADE → DECK 2</span>
      <input
        type="range"
        data-dj-crossfade
        max="1"
        step="0.01"
        .value=${live(String(desk.crossfade))}
        @input=${set((value) => {
          desk.crossfade = value
        })}
      />
    </label>
    <div class="stack">
      <button class="btn ${own.recording ? 'pressed' : ''}" type="button" data-dj="record">
        ${own.recording ? '■ Stop & save recording' : '◉ Record show'}
      </button>
      <small>
        Recordings have a Tavro watermark and are saved to your device. Each recording stops at 30 minutes or 150 MB; the live
        show continues.
      </small>
    </div>
  </section>`
}

const time = (seconds: number) => (Number.isFinite(seconds) ? stopwatch(seconds) : '0:00')

function deckView(desk: Desk, n: 0 | 1, set: (change: (value: number) => void) => (event: Event) => void) {
  const { audio, name, isReady, note, app } = desk.decks[n]
  const number = n + 1
  const plays = !audio.paused && !audio.ended
  const place = audio.duration > 0 ? (audio.currentTime / audio.duration) * 1000 : 0
  const pick = ({ target }: Event) => {
    const picker = target as HTMLInputElement
    const [file] = picker.files ?? []
    if (file) desk.choose(n, file)
    // So that the same song can be chosen again.
    picker.value = ''
  }
  const useLink = (event: Event) => {
    event.preventDefault()
    desk.useLink(n, String(new FormData(event.target as HTMLFormElement).get('link')))
  }
  return html`<section class="dj-deck" data-deck-panel=${n} aria-label="Deck ${number}">
    <div class="dj-disc ${plays ? 'turns' : ''}" aria-hidden="true"><span>TAVRO<br />DECK ${number}</span></div>
    <div class="dj-deck-head"><b>DECK ${number}</b><span data-deck-time>${time(audio.currentTime)} / ${time(audio.duration)}</span></div>
    <p class="dj-name" data-deck-name>${name}</p>
    <label class="btn">
      Deck ${number} · choose music
      <input class="sr" type="file" accept="audio/*,.mp3,.m4a,.aac,.wav,.ogg,.flac,.opus" data-dj-file=${n} @change=${pick} />
    </label>
    <details>
      <summary>＋ Online music</summary>
      <form class="stack" data-dj-source=${n} @submit=${useLink}>
        <label class="field">
          Paste a music link
          <input name="link" type="url" placeholder="https://…" maxlength="2000" required />
        </label>
        <button class="btn" type="submit">Use link</button>
        <small>
          Spotify, Audiomack and other music-app links open in that app. They cannot be mixed or broadcast here. A public MP3,
          WAV or other audio-file link can load into this deck if its host allows access.
        </small>
        <p class="status" role="status" data-dj-link-status>${note}</p>
        ${
          app
            ? html`<a class="btn" data-dj-source-link href=${app.url} target="_blank" rel="noopener noreferrer">Open ${app.name}</a>`
            : nothing
        }
      </form>
    </details>
    <div class="sound-buttons">
      <button class="btn primary" type="button" data-dj-play=${n} ?disabled=${live(!isReady)}>
        ${plays ? 'Ⅱ Pause' : '▶ Play'} deck ${number}
      </button>
      <button class="btn" type="button" data-dj-cue=${n} aria-label="Cue deck ${number}" ?disabled=${live(!isReady)}>↶ Cue</button>
    </div>
    <label class="field">
      Track position
      <input
        type="range"
        data-dj-seek=${n}
        max="1000"
        aria-label="Deck ${number} track position"
        ?disabled=${live(!isReady)}
        .value=${live(String(Math.round(place)))}
        @input=${(event: Event) => desk.seek(n, numberOf(event) / 1000)}
      />
    </label>
    <label class="field">
      Deck volume
      <input
        type="range"
        data-dj-deck-volume=${n}
        max="1.5"
        step="0.05"
        aria-label="Deck ${number} volume"
        .value=${live(String(desk.levels[n]))}
        @input=${set((value) => {
          desk.levels[n] = value
        })}
      />
    </label>
  </section>`
}
