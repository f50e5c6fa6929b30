import { html } from 'lit-html'
import { icon } from '../../ui/icon'
import { choice } from './fields'
import { SHAPES, UNCUT } from './frame'

export interface Editor {
  kind: 'photo' | 'video'
  name: string
  status: string
  /** The status says what went wrong. */
  fault: boolean
  ready: boolean
  saving: boolean
  shape: number
  /** Seconds played and the clip's length. */
  time: number
  duration: number
  player: HTMLVideoElement | null
}

export interface EditorAct {
  close(): void
  save(): void
  redraw(): void
  turn(): void
  shape(value: string): void
  play(): void
  pause(): void
}

export const editorView = (editor: Editor, act: EditorAct) => {
  const video = editor.kind === 'video'
  return html`
    <header class="dialog-head">
      <div class="pme-title">
        <h2 id="pmeTitle">${video ? 'Edit video' : 'Edit photo'}</h2>
        <p id="pmeName" class="soft">${editor.name}</p>
      </div>
      <button class="icon-btn" type="button" aria-label="Close editor" @click=${act.close}>
        <span class="sr">×</span>${icon('close')}
      </button>
    </header>

    <div id="pmeVisualStage" class="pme-stage">
      ${editor.player}
      <canvas id="pmeCanvas" role="img" aria-label="Edited photo preview" ?hidden=${video}></canvas>
      <canvas id="pmeVideoCanvas" role="img" aria-label="Edited video preview" ?hidden=${!video}></canvas>
    </div>

    <div class="pme-controls">
      <fieldset id="pmeVideoTools" class="stack" ?hidden=${!video} ?disabled=${editor.saving}>
        <p id="pmeVideoProgress" class="soft">${editor.time.toFixed(1)} / ${editor.duration.toFixed(1)} seconds</p>
        <div class="row-of">
          <button class="btn small" type="button" @click=${act.play}>Play selection</button>
          <button class="btn small" type="button" @click=${act.pause}>Pause preview</button>
        </div>
        <details class="pme-tools">
          <summary>Trim &amp; sound</summary>
          <div class="stack">
            <div class="pme-pair">
              ${seconds('pmeStart', 'Start (seconds)', 0)} ${seconds('pmeEnd', 'End (seconds)', 0.1)}
            </div>
            <label class="tick"><input id="pmeMute" type="checkbox">Remove sound</label>
            <small>Saving a trimmed video takes about as long as the selected clip. Keep this screen open. Video quality may be reduced to make uploading easier.</small>
          </div>
        </details>
      </fieldset>

      <fieldset ?disabled=${editor.saving}>
        <details id="pmeTransforms" class="pme-tools">
          <summary>Crop &amp; rotate</summary>
          <div class="stack">
            ${choice('pmeRatio', 'Shape', SHAPES, editor.shape, act.shape)}
            <div>
              <button id="pmeRotate" class="btn small" type="button" @click=${act.turn}>Rotate photo</button>
            </div>
            <div class="pme-pair">
              ${slider('pmeZoom', 'Zoom', 1, 3, 0.05, UNCUT.zoom, act)}
              ${slider('pmeX', 'Move left / right', 0, 1, 0.01, UNCUT.x, act)}
              ${slider('pmeY', 'Move up / down', 0, 1, 0.01, UNCUT.y, act)}
              ${slider('pmeBrightness', 'Brightness', 0.5, 1.5, 0.05, 1, act)}
            </div>
            <div id="pmeFlipPlace"></div>
          </div>
        </details>
      </fieldset>

      <section id="pmeEffects" aria-label="Creative editing tools"></section>
    </div>

    <footer class="pme-foot">
      <p id="pmeStatus" class=${editor.fault ? 'err-line' : 'status'} role="status"
        aria-live=${editor.saving ? 'off' : 'polite'}>${editor.status}</p>
      <div class="actions">
        <button id="pmeCancel" class="btn" type="button" @click=${act.close}>${editor.saving ? 'Cancel saving' : 'Keep original'}</button>
        <button id="pmeSave" class="btn primary" type="button" ?disabled=${!editor.ready || editor.saving}
          @click=${act.save}>Use edited file</button>
      </div>
    </footer>`
}

// What these fields start with stands in the markup, so the next file finds them there again.
const slider = (
  id: string,
  label: string,
  min: number,
  max: number,
  step: number,
  start: number,
  act: EditorAct,
) => html`
  <div class="field">
    <label for=${id}>${label}</label>
    <input id=${id} type="range" min=${min} max=${max} step=${step} value=${start} @input=${act.redraw}>
  </div>`

const seconds = (id: string, label: string, min: number) => html`
  <div class="field">
    <label for=${id}>${label}</label>
    <input id=${id} type="number" inputmode="decimal" min=${min} step="0.1">
  </div>`
