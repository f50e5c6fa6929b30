import { draw } from '../../ui/draw'
import { expose } from '../../ui/expose'
import {
  type Effects,
  extendStroke,
  FILTERS,
  type FilterKey,
  hasEffects,
  NO_EFFECTS,
  type Point,
  pointOnFrame,
  type Stroke,
  type Tool,
  withStroke,
} from './effects'
import { type EffectsAct, effectsView, flipButton, swatch } from './effects-view'
import { type Pen, paintEffects } from './paint'

let effects: Effects = { ...NO_EFFECTS }
let tool: Tool = 'view'
let locked = false
let editor: HTMLElement | undefined
let redrawFrame = () => {}

/** Filters, caption, sticker, drawing and mirror of the photo and video editor. */
export const TavroStoryEffects = {
  /** Builds the tools into the editor once; `change` runs whenever the frame must be painted anew. */
  mount(dialog: HTMLElement, change: () => void) {
    if (editor) return
    editor = dialog
    redrawFrame = change
    for (const canvas of previews()) listenTo(canvas)
    drawTools()
    for (const filter of Object.keys(FILTERS) as FilterKey[]) {
      swatch(dialog.querySelector<HTMLCanvasElement>(`[data-filter=${filter}] canvas`)!, filter)
    }
  },

  reset() {
    effects = { ...NO_EFFECTS }
    tool = 'view'
    drawTools()
  },

  apply(pen: Pen, width: number, height: number) {
    const brightness = editor?.querySelector<HTMLInputElement>('#pmeBrightness')
    paintEffects(pen, width, height, effects, Number(brightness?.value ?? 1))
  },

  locked(saving: boolean) {
    locked = saving
    drawTools()
  },

  get flipped() {
    return effects.flipped
  },

  changed: () => hasEffects(effects),
}

declare global {
  interface Window {
    TavroStoryEffects?: typeof TavroStoryEffects
  }
}
expose('TavroStoryEffects', TavroStoryEffects)

const act: EffectsAct = {
  set(change) {
    effects = { ...effects, ...change }
    changed()
  },
  choose(next) {
    tool = next
    drawTools()
  },
  undo: () => act.set({ strokes: effects.strokes.slice(0, -1) }),
  clear() {
    TavroStoryEffects.reset()
    changed()
  },
}

function changed() {
  drawTools()
  redrawFrame()
}

function drawTools() {
  if (!editor) return
  draw(editor.querySelector<HTMLElement>('#pmeEffects'), effectsView(effects, tool, locked, act))
  draw(editor.querySelector<HTMLElement>('#pmeFlipPlace'), flipButton(effects.flipped, locked, act))
  for (const canvas of previews()) {
    // With a tool in hand a finger on the preview must not scroll the page.
    canvas.style.touchAction = tool === 'view' ? '' : 'none'
    canvas.tabIndex = tool === 'text' || tool === 'sticker' ? 0 : -1
  }
}

const previews = () => editor!.querySelectorAll<HTMLCanvasElement>('#pmeCanvas, #pmeVideoCanvas')

const ARROWS: Record<string, [number, number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

function listenTo(canvas: HTMLCanvasElement) {
  let holding: number | undefined
  let stroke: Stroke | undefined
  const at = (event: PointerEvent) =>
    pointOnFrame({ x: event.clientX, y: event.clientY }, canvas.getBoundingClientRect(), canvas)

  canvas.addEventListener('pointerdown', (event) => {
    if (tool === 'view' || locked || holding !== undefined) return
    event.preventDefault()
    holding = event.pointerId
    canvas.setPointerCapture(holding)
    if (tool !== 'draw') return moveTo(at(event))
    act.set({ strokes: withStroke(effects.strokes, effects.colour, at(event)) })
    stroke = effects.strokes.at(-1)
  })
  canvas.addEventListener('pointermove', (event) => {
    if (event.pointerId !== holding || locked) return
    if (tool !== 'draw') return moveTo(at(event))
    if (!stroke) return
    extendStroke(stroke, at(event))
    redrawFrame()
  })
  for (const end of ['pointerup', 'pointercancel', 'lostpointercapture'] as const) {
    canvas.addEventListener(end, (event) => {
      if (event.pointerId === holding) holding = undefined
    })
  }

  canvas.addEventListener('keydown', (event) => {
    const arrow = ARROWS[event.key]
    if (!arrow || locked || tool === 'view' || tool === 'draw') return
    event.preventDefault()
    const from = tool === 'text' ? effects.captionAt : effects.stickerAt
    const moved = (place: number, step: number) => Math.min(1, Math.max(0, place + step * 0.02))
    moveTo({ x: moved(from.x, arrow[0]), y: moved(from.y, arrow[1]) })
  })
}

function moveTo(place: Point) {
  effects = { ...effects, ...(tool === 'text' ? { captionAt: place } : { stickerAt: place }) }
  redrawFrame()
}
