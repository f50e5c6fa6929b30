/** What a member adds to a photo or clip. Positions and sizes are shares of the frame, so they fit every size of it. */
export interface Effects {
  filter: FilterKey
  caption: string
  sticker: string
  colour: string
  /** Height of the letters, as a share of the frame's shorter side. */
  size: number
  flipped: boolean
  strokes: Stroke[]
  captionAt: Point
  stickerAt: Point
}

export interface Point {
  x: number
  y: number
}

export interface Stroke {
  colour: string
  points: Point[]
}

export type Tool = 'view' | 'text' | 'sticker' | 'draw'

/** A colour laid over the whole frame. */
export interface Wash {
  blend: GlobalCompositeOperation
  colour: string
  opacity: number
}

export const FILTERS = {
  original: { name: 'Original', washes: [] },
  warm: { name: 'Warm', washes: [{ blend: 'soft-light', colour: '#ef8c39', opacity: 0.38 }] },
  cool: { name: 'Cool', washes: [{ blend: 'soft-light', colour: '#3984df', opacity: 0.36 }] },
  golden: {
    name: 'Golden',
    washes: [
      { blend: 'soft-light', colour: '#efbb42', opacity: 0.5 },
      { blend: 'screen', colour: '#a36a18', opacity: 0.08 },
    ],
  },
  mono: { name: 'B&W', washes: [{ blend: 'saturation', colour: '#000', opacity: 1 }] },
  vivid: { name: 'Vivid', washes: [], overItself: 0.28 },
  vintage: {
    name: 'Vintage',
    washes: [
      { blend: 'soft-light', colour: '#bd925c', opacity: 0.55 },
      { blend: 'screen', colour: '#45434e', opacity: 0.2 },
    ],
  },
} satisfies Record<string, { name: string; washes: Wash[]; overItself?: number }>

export type FilterKey = keyof typeof FILTERS

export const STICKERS = ['❤️', '😂', '🔥', '⭐', '🌴', '🍫', '📍', '🎵', '🎉', '🇳🇬']

export const COLOURS = [
  { name: 'White', value: '#ffffff' },
  { name: 'Gold', value: '#f3cc75' },
  { name: 'Red', value: '#f04444' },
  { name: 'Green', value: '#42d887' },
  { name: 'Blue', value: '#54b6ff' },
  { name: 'Black', value: '#161b26' },
]

export const SIZES = [
  { name: 'Small', value: 0.045 },
  { name: 'Medium', value: 0.065 },
  { name: 'Large', value: 0.095 },
  { name: 'Extra large', value: 0.13 },
]

export const TOOLS: { name: string; value: Tool }[] = [
  { name: 'Scroll / view', value: 'view' },
  { name: 'Move caption', value: 'text' },
  { name: 'Move sticker', value: 'sticker' },
  { name: 'Draw', value: 'draw' },
]

export const NO_EFFECTS: Effects = {
  filter: 'original',
  caption: '',
  sticker: '',
  colour: '#ffffff',
  size: 0.065,
  flipped: false,
  strokes: [],
  captionAt: { x: 0.5, y: 0.3 },
  stickerAt: { x: 0.8, y: 0.22 },
}

export const hasEffects = (effects: Effects) =>
  effects.filter !== 'original' ||
  effects.caption.trim() !== '' ||
  effects.sticker !== '' ||
  effects.strokes.length > 0 ||
  effects.flipped

// Bounds that keep every redraw light.
const MOST_STROKES = 40
const MOST_POINTS = 1000
const LEAST_STEP = 0.002

export const withStroke = (strokes: Stroke[], colour: string, at: Point): Stroke[] => [
  ...strokes.slice(1 - MOST_STROKES),
  { colour, points: [at] },
]

export function extendStroke({ points }: Stroke, to: Point) {
  const last = points.at(-1)!
  if (points.length < MOST_POINTS && Math.hypot(to.x - last.x, to.y - last.y) > LEAST_STEP) points.push(to)
}

/** Where a finger lies on the frame, which is shown whole and centred in its box. */
export function pointOnFrame(
  pointer: Point,
  box: { left: number; top: number; width: number; height: number },
  frame: { width: number; height: number },
): Point {
  const scale = Math.min(box.width / frame.width, box.height / frame.height)
  const width = frame.width * scale
  const height = frame.height * scale
  const share = (distance: number, whole: number) => Math.min(1, Math.max(0, distance / whole))
  return {
    x: share(pointer.x - box.left - (box.width - width) / 2, width),
    y: share(pointer.y - box.top - (box.height - height) / 2, height),
  }
}

/** The caption's lines: as many words on each as there is room for; a longer word stands alone. */
export function linesOf(caption: string, room: number, widthOf: (line: string) => number): string[] {
  const lines: string[] = []
  for (const word of caption.trim().split(/\s+/)) {
    const longer = lines.length ? `${lines.at(-1)} ${word}` : word
    if (lines.length && widthOf(longer) <= room) lines[lines.length - 1] = longer
    else lines.push(word)
  }
  return lines
}
