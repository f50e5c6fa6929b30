import { html } from 'lit-html'
import { COLOURS, type Effects, FILTERS, type FilterKey, SIZES, STICKERS, TOOLS, type Tool } from './effects'
import { choice, typed } from './fields'
import { paintFilter } from './paint'

export interface EffectsAct {
  set(change: Partial<Effects>): void
  choose(tool: Tool): void
  undo(): void
  clear(): void
}

export const effectsView = (effects: Effects, tool: Tool, locked: boolean, act: EffectsAct) => html`
  <fieldset class="stack" ?disabled=${locked}>
    <h3>Make it yours</h3>
    <div class="pme-filters" role="group" aria-label="Photo and video filters">
      ${Object.entries(FILTERS).map(
        ([key, { name }]) => html`
          <button class="btn small" type="button" data-filter=${key} aria-pressed=${effects.filter === key}
            @click=${() => act.set({ filter: key as FilterKey })}>
            <canvas class="pme-swatch" width="56" height="56" aria-hidden="true"></canvas>${name}
          </button>`,
      )}
    </div>
    <details class="pme-tools">
      <summary>Text, stickers &amp; drawing</summary>
      <div class="stack">
        <div class="field">
          <label for="pmeCaption">Caption</label>
          <input id="pmeCaption" maxlength="140" placeholder="Add a few words…" autocomplete="off"
            .value=${effects.caption} @input=${(e: Event) => act.set({ caption: typed(e) })}>
        </div>
        <div class="pme-pair">
          ${choice('pmeSticker', 'Emoji sticker', STICKER_CHOICES, effects.sticker, (sticker) => act.set({ sticker }))}
          ${choice('pmeColour', 'Colour', COLOURS, effects.colour, (colour) => act.set({ colour }))}
          ${choice('pmeEffectSize', 'Text / sticker size', SIZES, effects.size, (size) => act.set({ size: Number(size) }))}
          ${choice('pmeTouchTool', 'Touch tool', TOOLS, tool, (chosen) => act.choose(chosen as Tool))}
        </div>
        <small>Choose Move caption, Move sticker or Draw, then touch the preview. Filters and decorations will appear in the saved file.</small>
        <div class="row-of">
          <button id="pmeUndoDrawing" class="btn small" type="button" @click=${act.undo}>Undo drawing</button>
          <button id="pmeResetEffects" class="btn small" type="button" @click=${act.clear}>Clear effects</button>
        </div>
      </div>
    </details>
  </fieldset>`

export const flipButton = (flipped: boolean, locked: boolean, act: EffectsAct) => html`
  <button id="pmeFlip" class="btn small" type="button" aria-pressed=${flipped} ?disabled=${locked}
    @click=${() => act.set({ flipped: !flipped })}>Flip horizontally</button>`

const STICKER_CHOICES = [
  { name: 'None', value: '' },
  ...STICKERS.map((emoji) => ({ name: emoji, value: emoji })),
]

/** A small evening over the hills, as the filter shows it. */
export function swatch(canvas: HTMLCanvasElement, filter: FilterKey) {
  const pen = canvas.getContext('2d')
  if (!pen) return
  const side = canvas.width
  const tokens = getComputedStyle(canvas)
  const ellipse = (token: string, x: number, y: number, wide: number, high: number) => {
    pen.fillStyle = tokens.getPropertyValue(token)
    pen.beginPath()
    pen.ellipse(x * side, y * side, wide * side, high * side, 0, 0, Math.PI * 2)
    pen.fill()
  }
  ellipse('--on-sky-soft', 0.5, 0.5, 1, 1)
  ellipse('--pod', 0.7, 0.32, 0.15, 0.15)
  ellipse('--link', 0.2, 1.05, 0.6, 0.5)
  ellipse('--leaf', 0.85, 1.1, 0.6, 0.45)
  paintFilter(pen, side, side, filter)
}
