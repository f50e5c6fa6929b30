import { type Effects, FILTERS, type FilterKey, linesOf, type Wash } from './effects'

export type Pen = CanvasRenderingContext2D

const STROKE_WIDTH = 0.008
const MOST_LINES = 6

/** Paints everything the member added onto a finished frame. Decorations come last, so no filter tints them. */
export function paintEffects(pen: Pen, width: number, height: number, effects: Effects, brightness: number) {
  pen.save()
  paintBrightness(pen, width, height, brightness)
  paintFilter(pen, width, height, effects.filter)
  paintStrokes(pen, width, height, effects)
  paintText(pen, width, height, effects)
  pen.restore()
}

export function paintFilter(pen: Pen, width: number, height: number, filter: FilterKey) {
  if (filter === 'mono' && !knowsBlend(pen, 'saturation')) return greyEachPixel(pen, width, height)

  const { washes, ...more } = FILTERS[filter]
  for (const wash of washes) paintWash(pen, width, height, wash)
  if ('overItself' in more) {
    pen.save()
    pen.globalCompositeOperation = 'overlay'
    pen.globalAlpha = more.overItself
    pen.drawImage(pen.canvas, 0, 0, width, height)
    pen.restore()
  }
}

/** 1 leaves the frame as it is, 0.5 halves its light, 1.5 lays a veil of white over it. */
export function brightnessWash(brightness: number): Wash | null {
  if (brightness < 1) {
    const grey = Math.round(255 * brightness)
    return { blend: 'multiply', colour: `rgb(${grey}, ${grey}, ${grey})`, opacity: 1 }
  }
  return brightness > 1 ? { blend: 'screen', colour: '#fff', opacity: (brightness - 1) * 0.65 } : null
}

function paintBrightness(pen: Pen, width: number, height: number, brightness: number) {
  const wash = brightnessWash(brightness)
  if (wash) paintWash(pen, width, height, wash)
}

function paintWash(pen: Pen, width: number, height: number, wash: Wash) {
  pen.save()
  pen.globalCompositeOperation = wash.blend
  pen.globalAlpha = wash.opacity
  pen.fillStyle = wash.colour
  pen.fillRect(0, 0, width, height)
  pen.restore()
}

function paintStrokes(pen: Pen, width: number, height: number, { strokes }: Effects) {
  pen.lineJoin = 'round'
  pen.lineCap = 'round'
  pen.lineWidth = Math.max(2, Math.min(width, height) * STROKE_WIDTH)
  for (const { colour, points } of strokes) {
    const [first, ...others] = points
    pen.beginPath()
    if (others.length) {
      pen.strokeStyle = colour
      pen.moveTo(first!.x * width, first!.y * height)
      for (const point of others) pen.lineTo(point.x * width, point.y * height)
      pen.stroke()
    } else {
      pen.fillStyle = colour
      pen.arc(first!.x * width, first!.y * height, pen.lineWidth / 2, 0, Math.PI * 2)
      pen.fill()
    }
  }
}

function paintText(pen: Pen, width: number, height: number, effects: Effects) {
  const letter = Math.max(12, Math.min(width, height) * effects.size)
  pen.font = `750 ${letter}px system-ui, sans-serif`
  pen.textAlign = 'center'
  pen.textBaseline = 'middle'
  pen.fillStyle = effects.colour
  pen.strokeStyle = '#000000bb'
  pen.lineWidth = Math.max(2, letter * 0.09)

  if (effects.caption.trim()) {
    const lines = linesOf(effects.caption, width * 0.85, (line) => pen.measureText(line).width)
    for (const [i, line] of lines.slice(0, MOST_LINES).entries()) {
      const x = effects.captionAt.x * width
      const y = effects.captionAt.y * height + (i - (lines.length - 1) / 2) * letter * 1.25
      pen.strokeText(line, x, y, width * 0.92)
      pen.fillText(line, x, y, width * 0.92)
    }
  }

  if (effects.sticker) {
    pen.font = `${letter * 1.8}px "Apple Color Emoji", "Segoe UI Emoji", sans-serif`
    pen.fillText(effects.sticker, effects.stickerAt.x * width, effects.stickerAt.y * height)
  }
}

function knowsBlend(pen: Pen, blend: GlobalCompositeOperation) {
  const before = pen.globalCompositeOperation
  pen.globalCompositeOperation = blend
  const known = pen.globalCompositeOperation === blend
  pen.globalCompositeOperation = before
  return known
}

function greyEachPixel(pen: Pen, width: number, height: number) {
  const frame = pen.getImageData(0, 0, width, height)
  const { data } = frame
  for (let i = 0; i < data.length; i += 4) {
    const grey = 0.2126 * data[i]! + 0.7152 * data[i + 1]! + 0.0722 * data[i + 2]!
    data[i] = data[i + 1] = data[i + 2] = grey
  }
  pen.putImageData(frame, 0, 0)
}
