/** Shapes that the scenes and portraits are put together from, as SVG text. The ground is at the bottom, y = 0 on top. */

type Point = [x: number, y: number]

/**
 * `d` and `more` go into the tag unescaped, here as in the other pieces, so they have to be valid
 * SVG already; `more` is for further attributes.
 */
export const shape = (fill: string, d: string, more = '') => `<path fill="${fill}" d="${d}" ${more}/>`
/**
 * `fill="none"` is needed, since a path is otherwise filled with black. With the round ends a dash
 * of length 0 becomes a dot, which the dotted patterns rely on.
 */
export const line = (stroke: string, width: number, d: string, more = '') =>
  `<path fill="none" stroke="${stroke}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round" d="${d}" ${more}/>`
/**
 * (x, y) is the upper left corner, unlike `disc`, which is placed by its centre.
 */
export const box = (fill: string, x: number, y: number, w: number, h: number, round = 0) =>
  `<rect fill="${fill}" x="${x}" y="${y}" width="${w}" height="${h}" rx="${round}"/>`
/**
 * Without `ry` it is a circle.
 */
export const disc = (fill: string, x: number, y: number, rx: number, ry = rx) =>
  `<ellipse fill="${fill}" cx="${x}" cy="${y}" rx="${rx}" ry="${ry}"/>`
/**
 * SVG applies these from right to left: the drawing is scaled and turned round its own (0, 0),
 * then moved to (x, y). Draw a piece round that point if it is to turn on the spot. Scaling makes
 * the lines thicker too.
 */
export const at = (x: number, y: number, drawing: string, scale = 1, turn = 0) =>
  `<g transform="translate(${x} ${y}) rotate(${turn}) scale(${scale})">${drawing}</g>`
/** One drawing for each number from 0. */
export const times = (count: number, draw: (i: number) => string) =>
  Array.from({ length: count }, (_, i) => draw(i)).join('')
/** The same "chance" at every run, so that a picture is drawn the same again. */
export const chance = (i: number) => {
  // Takes the digits after the point of a large number, from 0 up to but not including 1.
  // `Math.floor` keeps that true below zero: -0.3 gives 0.7. The same `i` gives the same result,
  // so callers shift it, as in `chance(i + 500)`, when they need a second value for one thing.
  const wave = Math.sin(i * 127.1 + 311.7) * 43_758.5453
  return wave - Math.floor(wave)
}
/**
 * Starts again at the end of the list: with three entries, 7 gives the one at index 1. The list
 * must not be empty and `i` must be a whole number from 0 up.
 */
export const pick = <T>(list: T[], i: number): T => list[i % list.length]!

/** A granite dome with the lines that rain has drawn on it. */
export function dome(left: number, right: number, top: number, ground: number, fill: string, mark: string) {
  // The line from the left foot over the top to the right foot. `inset` moves both feet inwards
  // and lowers the top by 0.7 of that, so inner lines follow the outer one without crossing it.
  const outline = (inset: number) => {
    const l = left + inset
    const r = right - inset
    const t = top + inset * 0.7
    const middle = (l + r) / 2
    return `M${l} ${ground}C${l + (middle - l) * 0.2} ${t + 30} ${l + (middle - l) * 0.5} ${t} ${middle} ${t}S${r - (r - middle) * 0.15} ${t + 40} ${r} ${ground}`
  }
  const width = right - left
  // The outline is closed and filled, the marks are left open. They lie 7, 17 and 27 hundredths of
  // the width further in: 28, 68 and 108 for a dome 400 wide.
  return shape(fill, `${outline(0)}Z`) + times(3, (i) => line(mark, 3, outline(width * (0.07 + i * 0.1))))
}

/**
 * A row of overlapping crowns, each as far from the next as its radius. From -10 to 820 with size
 * 34 that makes 26, the last at 840, so no gap shows at the edge. `ground` also feeds `chance`, so
 * rows at different heights look different. The crowns hang below `ground`, which is why scenes
 * paint the land after them.
 */
export const trees = (ground: number, fills: string[], size = 34, from = -10, to = 820) =>
  times(Math.ceil((to - from) / size) + 1, (i) =>
    disc(
      pick(fills, Math.floor(chance(i + ground) * 9)),
      from + i * size,
      ground + chance(i * 3 + ground) * 14,
      size,
      size * 0.85,
    ),
  )

/**
 * `x` is the left wall and `ground` the foot of the house; all other measures follow from `width`.
 * The roof sticks out by 12 on either side whatever the size.
 */
export function house(
  x: number,
  ground: number,
  width: number,
  wall: string,
  roof: string,
  window = '#2A3340',
) {
  const height = width * 0.48
  const top = ground - height
  // `dx` is a share of the width. Each pane starts at 0.3 of the height, so the middle one, 0.7
  // tall, reaches the ground and serves as the door.
  const pane = (dx: number, tall: number) =>
    box(window, x + width * dx, top + height * 0.3, width * 0.16, tall)
  return (
    box(wall, x, top, width, height) +
    shape(
      roof,
      `M${x - 12} ${top + 4}l${width * 0.3} ${-width * 0.26}h${width * 0.4 + 24}l${width * 0.3} ${width * 0.26}Z`,
    ) +
    pane(0.12, height * 0.36) +
    pane(0.42, height * 0.7) +
    pane(0.72, height * 0.36)
  )
}

/**
 * Seven copies of a leaf that points right, turned in steps of 36 degrees from -198 to 18; the
 * fourth, at -90, stands straight up. Trunk and leaves grow with `height`.
 */
export const palm = (x: number, ground: number, height: number, leaf = '#2F7A50') =>
  line('#6B4A2E', height * 0.05, `M${x} ${ground}q${height * 0.08} ${-height * 0.5} 0 ${-height}`) +
  times(7, (i) =>
    at(
      x,
      ground - height,
      shape(
        leaf,
        `M0 0q${height * 0.22} ${-height * 0.12} ${height * 0.42} ${height * 0.06}q${-height * 0.2} ${-height * 0.02} ${-height * 0.42} ${-height * 0.06}Z`,
      ),
      1,
      i * 36 - 198,
    ),
  )

/**
 * As many stripes as it takes to cover 800, ten with a width of 80. The lower edge of each hangs
 * about a quarter of the width below `depth`. Width must be positive, since the minus signs are
 * written into the path.
 */
export const awning = (y: number, colours: [string, string], width = 100, depth = 120) =>
  times(Math.ceil(800 / width), (i) =>
    shape(
      pick(colours, i),
      `M${i * width} ${y}h${width}v${depth}c0 ${width * 0.34}-${width} ${width * 0.34}-${width} 0Z`,
    ),
  )

/** A bowl of something round, heaped. */
export function heap(x: number, y: number, fill: string, shine: string, radius = 25) {
  // Fifteen fruits, from the bottom row up. Each row is centred on `x`: five with radius 24 lie at
  // -67.2, -33.6, 0, 33.6 and 67.2 from it, and each row is 27.6 higher. Upper rows cover lower
  // ones, and the basket comes last to hide the bottom of the heap.
  const rows = [5, 4, 3, 2, 1]
  const fruits = rows.flatMap((count, row) =>
    Array.from(
      { length: count },
      (_, i): Point => [x + (i - (count - 1) / 2) * radius * 1.4, y - row * radius * 1.15],
    ),
  )
  return (
    fruits
      .map(
        ([fx, fy]) =>
          disc(fill, fx, fy, radius) + disc(shine, fx - radius * 0.3, fy - radius * 0.3, radius * 0.24),
      )
      .join('') + basket(x, y + radius * 0.2, radius * 4.5)
  )
}

/**
 * `y` is the rim and `half` half its width; the bottom lies 0.85 of `half` deeper, 42.5 for 50.
 * `half` must be positive, because minus signs stand before it in the path, where they also
 * separate the numbers.
 */
export const basket = (x: number, y: number, half: number) =>
  shape(
    '#C98F4E',
    `M${x - half} ${y}h${half * 2}c-6 ${half * 0.6}-${half * 0.6} ${half * 0.85}-${half} ${half * 0.85}s-${half * 0.94}-${half * 0.25}-${half}-${half * 0.85}Z`,
  ) +
  line(
    '#8A5A2B',
    4,
    `M${x - half * 0.95} ${y + half * 0.22}h${half * 1.9}M${x - half * 0.8} ${y + half * 0.48}h${half * 1.6}M${x} ${y}v${half * 0.84}M${x - half * 0.5} ${y}l${half * 0.16} ${half * 0.78}M${x + half * 0.5} ${y}l${-half * 0.16} ${half * 0.78}`,
  )

/**
 * All of it may be left out. A field given as undefined also gets the default in `person`, which
 * lets scenes write a condition for just one figure in a row.
 */
interface Looks {
  skin?: string
  top?: string
  /** Trousers; without them a long dress or wrapper. */
  legs?: string
  /**
   * Each name has a drawing in `heads`; round and veil go behind the head.
   */
  hat?: 'wrap' | 'cap' | 'short' | 'round' | 'veil' | 'braids'
  hatColour?: string
  /** Where the hands are, seen from the shoulders, in hundredths of the height. */
  left?: Point
  right?: Point
}

/** Somebody standing with both feet at (x, ground). */
export function person(x: number, ground: number, height: number, looks: Looks = {}) {
  const { skin = '#5A3423', top = '#17573A', legs, hat = 'short', hatColour = '#1B1512' } = looks
  const { left = [-7, 32], right = [7, 32] } = looks
  // The shoulder is at 11 to the side and 73 above the ground, and the hand is (dx, dy) from
  // there, with y growing downwards. [7, 32] on the right puts the hand at (18, -41). The sleeve
  // covers three quarters of the way and skin begins at 0.8; a negative `dy` raises the arm.
  const arm = (side: number, [dx, dy]: Point) =>
    line(
      top,
      7.5,
      `M${side * 11} -73Q${side * 15 + dx * 0.4} ${-73 + dy * 0.5} ${side * 11 + dx * 0.75} ${-73 + dy * 0.75}`,
    ) + line(skin, 5.5, `M${side * 11 + dx * 0.8} ${-73 + dy * 0.8}L${side * 11 + dx} ${-73 + dy}`)
  // With trousers the top ends at the hip, 34 above the ground; without them it widens to a dress
  // that shows only the feet.
  const body = legs
    ? line(legs, 10, 'M-6 -40L-7 -5M6 -40L7 -5') +
      line(skin, 6, 'M-8 -2h-3M8 -2h3') +
      shape(top, 'M-14 -74Q0 -83 14 -74L13 -34H-13Z')
    : line(skin, 6, 'M-6 -10V-2M6 -10V-2') + shape(top, 'M-13 -74Q0 -83 13 -74L20 -9Q0 -4 -20 -9Z')
  const heads = {
    wrap: shape(hatColour, 'M-9 -92C-16 -104 -4 -112 5 -109C17 -108 15 -95 9 -91C4 -97 -4 -97 -9 -92Z'),
    cap: shape(hatColour, 'M-8.500 -94C-10 -108 10 -109 8.500 -94C4 -97 -4 -97 -8.500 -94Z'),
    short: shape(hatColour, 'M-8.500 -90C-10 -104 10 -104 8.500 -90C6 -97 -6 -97 -8.500 -90Z'),
    round: disc(hatColour, 0, -95, 12.5, 11),
    veil: shape(hatColour, 'M-12 -74C-14 -108 14 -108 12 -74Q0 -68 -12 -74Z'),
    braids: shape(hatColour, 'M-9 -91C-11 -105 11 -105 9 -91L11 -76H7L6 -95Q0 -99 -6 -95L-7 -76H-11Z'),
  }
  // These two are filled shapes larger than the head and would cover the face if they were painted
  // after it.
  const behind = hat === 'round' || hat === 'veil'
  const head = line(skin, 6, 'M0 -82V-76') + disc(skin, 0, -90, 7.5, 9.5)
  const figure =
    (behind ? heads[hat] : '') + arm(-1, left) + arm(1, right) + body + head + (behind ? '' : heads[hat])
  // The figure is drawn about 105 high with its feet at 0, then scaled. At a height of 300 a hand
  // at [14, 16] is 40 to the side of the shoulder and about 46 below it.
  return at(x, ground, figure, height / 105)
}

export const bunting = (y: number, colours: string[], sag = 40) =>
  line('#F3E6CC', 3, `M-10 ${y}Q400 ${y + sag * 2} 810 ${y}`) +
  times(16, (i) => {
    // Sixteen flags, 52 apart, from x = 4 to 784.
    const x = i * 52 + 4
    const t = x / 800
    // The same bend as the string, so that the flags hang from it: nearly 0 at the edges and all
    // of `sag` in the middle. With 40, the flag at x = 368 hangs 39.7 lower.
    const hang = y + 4 * sag * t * (1 - t)
    return shape(pick(colours, i), `M${x - 17} ${hang}h34l-17 36Z`)
  })

/** The town's dyed cloth: a square of lines and dots. */
export const cloth = (x: number, y: number, size: number, ground: string, mark: string, kind: number) =>
  box(ground, x, y, size, size) +
  at(
    x,
    y,
    [
      times(
        4,
        (i) =>
          `<circle cx="50" cy="50" r="${10 + i * 10}" fill="none" stroke="${mark}" stroke-width="${i % 2 ? 2 : 4}" stroke-dasharray="${i % 2 ? '1 6' : ''}" stroke-linecap="round"/>`,
      ),
      line(mark, 3, 'M50 8L92 50 50 92 8 50ZM50 24L76 50 50 76 24 50Z') + disc(mark, 50, 50, 8),
      line(
        mark,
        3,
        'M10 90C14 40 34 14 50 14S86 40 90 90M26 90C28 56 40 34 50 34S72 56 74 90M42 90Q50 50 58 90',
      ),
      times(4, (i) => line(mark, 3, `M8 ${20 + i * 20}q10.500-14 21 0t21 0 21 0 21 0`)),
      times(25, (i) => disc(mark, 10 + (i % 5) * 20, 10 + Math.floor(i / 5) * 20, i % 2 ? 3 : 6)),
    ][kind % 5]!,
    size / 100,
  )
