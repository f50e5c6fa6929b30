import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { stopwatch } from '../../lib/time'
import { byId } from '../../ui/draw'
import { choice } from '../../ui/field'
import { now, type Settings } from './now'
import { patternOf, presets, ROWS, tempoOf } from './rules'
import type { Recording } from './take'

export const backButton = html`<button class="btn plain back" type="button" data-studio="close">← Back</button>`

type Change = (more: Partial<Settings>) => void

export function studioView(change: Change, status: unknown) {
  const { settings, song } = now
  return html`
    <div class="studio-head">
      <p>Make a beat. Add your voice. Save your song.</p>
      <div><button class="btn" type="button" data-studio="sound">🔊 Test sound</button></div>
      <small>
        Use your media volume. If Bluetooth is connected, sound plays there. Tap Test sound after returning from a phone call.
      </small>
      <small>Your recordings and drafts stay on this device. Nothing is published automatically.</small>
    </div>
    <div class="field">
      <label for="studioName">Song name</label>
      <input
        id="studioName"
        maxlength="80"
        autocomplete="off"
        .value=${live(settings.title)}
        @input=${({ target }: Event) => change({ title: typedIn(target) })}
      />
    </div>
    ${beatSection(settings, change)} ${voiceSection(settings, change)}
    <section class="card stack">
      <h3>3 · Save your work</h3>
      <small>
        Save a draft to return on this browser, or download your mixed song as a WAV audio file. Download before clearing
        browser data.
      </small>
      <div class="sound-buttons">
        <button class="btn" type="button" data-studio="draft">▣ Save draft</button>
        <button class="btn" type="button" data-studio="restore">↻ Open saved draft</button>
        <button class="btn ${song ? '' : 'primary'}" type="button" data-studio="export">↓ Download song</button>
      </div>
      <div id="studioDownload">
        ${
          song
            ? html`<a class="btn primary wide" href=${song.url} download=${song.name}>↓ Save your mixed song</a>`
            : nothing
        }
      </div>
    </section>
    ${status}
  `
}

const typedIn = (target: EventTarget | null) => (target as HTMLInputElement).value

const LENGTHS = ['4', '8', '16', '32'].map((bars) => [bars, `${bars} bars`] as const)

const beatSection = ({ preset, pattern, tempo, bars, bass }: Settings, change: Change) => html`
  <section class="card stack">
    <h3>1 · Make your beat</h3>
    <div class="studio-fields">
      ${choice({
        name: 'studioPreset',
        label: 'Starting rhythm',
        value: preset,
        options: presets,
        chosen: (preset) => change({ preset, pattern: patternOf(preset) }),
      })}
      <div class="field">
        <label for="studioTempo">Speed (BPM)</label>
        <input
          id="studioTempo"
          type="number"
          min="60"
          max="160"
          .value=${live(tempo)}
          @input=${({ target }: Event) => change({ tempo: typedIn(target) })}
          @change=${({ target }: Event) => change({ tempo: String(tempoOf(typedIn(target))) })}
        />
      </div>
      ${choice({
        name: 'studioBars',
        label: 'Song length',
        value: bars,
        options: LENGTHS,
        chosen: (bars) => change({ bars }),
      })}
    </div>
    <small>
      Tap the numbered pads to switch sounds on or off. Gold pads play. Rhythms are original starting patterns.
    </small>
    <div class="studio-grid" id="studioGrid">
      ${ROWS.map(
        (name, row) => html`<div role="group" aria-label=${name}>
          <b>${name}</b>
          ${pattern[row]!.map(
            (isOn, step) => html`<button
              class="${step % 4 ? '' : 'beat'} ${step === now.step ? 'sounds' : ''}"
              type="button"
              data-step=${step}
              data-track=${row}
              aria-label="${name} step ${step + 1}"
              aria-pressed=${isOn}
            >
              ${step + 1}
            </button>`,
          )}
        </div>`,
      )}
    </div>
    <label class="tick">
      <input
        id="studioBass"
        type="checkbox"
        .checked=${live(bass)}
        @change=${({ target }: Event) => change({ bass: (target as HTMLInputElement).checked })}
      /><span>Add bass melody</span>
    </label>
    <div class="sound-buttons">
      <button class="btn" type="button" data-studio="stop">■ Stop</button>
      <button class="btn primary" type="button" data-studio="play">▶ Play beat</button>
    </div>
  </section>
`

const volume = (
  id: string,
  label: string,
  most: number,
  value: number,
  take: (value: number) => void,
) => html`
  <div class="field">
    <label for=${id}>${label}</label>
    <input
      id=${id}
      type="range"
      max=${most}
      step="0.05"
      .value=${live(String(value))}
      @input=${({ target }: Event) => take(Number(typedIn(target)))}
    />
  </div>
`

const voiceSection = ({ beat, voice }: Settings, change: Change) => html`
  <section class="card stack">
    <h3>2 · Record your voice</h3>
    <small>
      Wear headphones so the beat does not enter your microphone. Recording starts the beat from the beginning. Maximum 3
      minutes per take.
    </small>
    <div ?hidden=${!now.recording}>
      <meter id="studioMeter" min="0" max="1" aria-label="Microphone level"></meter>
      <p class="studio-time" id="studioRecordTime"></p>
    </div>
    <div class="sound-buttons">
      <button class="btn ${now.take ? '' : 'primary'}" type="button" data-studio="record" ?disabled=${live(Boolean(now.recording))}>
        ● Record vocals
      </button>
      <button class="btn ${now.recording ? 'primary' : ''}" type="button" data-studio="finish" ?disabled=${live(!now.recording)}>■ Finish take</button>
      <button class="btn" type="button" data-studio="preview" ?disabled=${live(!now.take)}>▶ Hear my song</button>
      <button class="btn" type="button" data-studio="clear" ?disabled=${live(!now.take)}>Clear take</button>
    </div>
    <audio
      id="studioVocal"
      controls
      aria-label="Your vocal recording"
      ?hidden=${!now.takeUrl}
      src=${now.takeUrl || nothing}
    ></audio>
    ${volume('studioBeatVolume', 'Beat volume', 1, beat, (beat) => change({ beat }))}
    ${volume('studioVoiceVolume', 'Voice volume', 2, voice, (voice) => change({ voice }))}
  </section>
`

/** Too often for the studio to be drawn anew each time. */
export function showLevel({ begun, level }: Recording): void {
  const meter = byId<HTMLMeterElement>('studioMeter')
  if (!meter) return
  meter.value = level()
  byId('studioRecordTime')!.textContent = `● Recording ${stopwatch((Date.now() - begun) / 1000)}`
}
