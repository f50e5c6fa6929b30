/** How the member wants the picture cut and turned. Positions run from 0 (left, top) to 1. */
export interface Cut {
  /** Clockwise, in degrees. */
  turn: 0 | 90 | 180 | 270
  /** Width divided by height; 0 keeps the picture's own. */
  shape: number
  zoom: number
  x: number
  y: number
}

export const UNCUT: Cut = { turn: 0, shape: 0, zoom: 1, x: 0.5, y: 0.5 }

export const SHAPES = [
  { name: 'Original', value: 0 },
  { name: 'Square', value: 1 },
  { name: 'Portrait', value: 0.8 },
  { name: 'Story (9:16)', value: 0.5625 },
  { name: 'Landscape', value: 1.77777778 },
]

interface Size {
  width: number
  height: number
}

export interface Frame {
  /** The source as it is drawn first, small enough for a phone to work with. */
  reduced: Size
  /** The same after turning. */
  turned: Size
  /** The part of the turned picture that stays. */
  crop: Size & { left: number; top: number }
  output: Size
}

const LONGEST_SOURCE = { photo: 2000, video: 1280 }

export function frameOf(source: Size, cut: Cut, kind: 'photo' | 'video', longestSide: number): Frame {
  const reduction = Math.min(1, LONGEST_SOURCE[kind] / Math.max(source.width, source.height))
  const reduced = {
    width: Math.round(source.width * reduction),
    height: Math.round(source.height * reduction),
  }
  const turned = cut.turn % 180 ? { width: reduced.height, height: reduced.width } : reduced

  const shape = cut.shape || turned.width / turned.height
  const fullWidth = Math.min(turned.width, turned.height * shape)
  const crop = { width: fullWidth / cut.zoom, height: fullWidth / shape / cut.zoom }
  const left = (turned.width - crop.width) * cut.x
  const top = (turned.height - crop.height) * cut.y

  const scale = Math.min(1, longestSide / Math.max(crop.width, crop.height))
  // Video is written in blocks, so its sides must be even.
  const whole = (side: number) =>
    kind === 'video' ? Math.max(2, Math.round((side * scale) / 2) * 2) : Math.max(1, Math.round(side * scale))

  return {
    reduced,
    turned,
    crop: { ...crop, left, top },
    output: { width: whole(crop.width), height: whole(crop.height) },
  }
}

export const isCut = (cut: Cut) => cut.turn !== 0 || cut.shape !== 0 || cut.zoom !== 1

/** The part of a clip that stays, in seconds. */
export interface Selection {
  start: number
  end: number
}

export const canSelect = ({ start, end }: Selection, duration: number) =>
  Number.isFinite(start) && Number.isFinite(end) && start >= 0 && end > start && end <= duration + 0.05

/** The end is shown with one decimal, so it may fall just short of the clip's own. */
export const isWholeClip = ({ start, end }: Selection, duration: number) =>
  start === 0 && Math.abs(duration - end) <= 0.11
