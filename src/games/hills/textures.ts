/*
 * Paints the pictures that the shapes of the hills wear, with plain 2D canvas calls. A painter
 * gets a pen and works in fixed pixels, so the canvas must fit it: 256 by 256 for the repeating
 * grounds, cloth, foliage and water, 128 by 128 for the leaf and the mist, 64 by 256 for the frond
 * and 512 by 160 for the sign. Some painters take their settings first and hand back the function
 * that paints. Where soft patches, tufts or ripples are scattered, one helper repeats them across
 * the edges, so that the tile can be laid side by side.
 */
import type { Random } from '../../lib/random'

type Pen = CanvasRenderingContext2D

/**
 * The base is a whole CSS colour, but light and dark are bare "r,g,b" lists, because the painter
 * puts them inside rgba() with an opacity of its own.
 */
interface Ground {
  base: string
  light: string
  dark: string
  /** How strongly a speck shows at most. */
  most: number
  /** A speck's size: its share of chance is added. */
  wide: [number, number]
  high: [number, number]
}

/** Speckled surfaces that join at their edges. They are light, for the shapes bring their colour with them. */
export const ROCK: Ground = {
  base: '#cdcac2',
  light: '255,251,240',
  dark: '44,42,42',
  most: 0.24,
  wide: [1, 2],
  high: [1, 2],
}
export const GRASS: Ground = {
  base: '#c3c8b2',
  light: '246,255,190',
  dark: '38,66,22',
  most: 0.3,
  wide: [2, 0],
  high: [2, 9],
}
export const SOIL: Ground = {
  base: '#cbbfae',
  light: '255,236,200',
  dark: '84,60,36',
  most: 0.2,
  wide: [2, 2],
  high: [1, 4],
}

/**
 * Nothing is drawn from chance until the returned painter runs, so with a seeded source the order
 * in which textures are painted decides how they look.
 */
export function surface(ground: Ground, random: Random) {
  return (pen: Pen) => {
    pen.fillStyle = ground.base
    pen.fillRect(0, 0, 256, 256)
    // Large soft patches first, so that the eye finds no pattern.
    for (let i = 0; i < 26; i++) {
      const [x, y, radius] = [random() * 256, random() * 256, 20 + random() * 46]
      around(x, y, radius, (at, down) => {
        const blot = pen.createRadialGradient(at, down, 0, at, down, radius)
        // Odd rounds are light and even ones dark, so the 26 patches are split evenly and the
        // ground keeps its middle tone.
        const tone = i % 2 ? ground.light : ground.dark
        blot.addColorStop(0, `rgba(${tone},.11)`)
        blot.addColorStop(1, `rgba(${tone},0)`)
        pen.fillStyle = blot
        // The square reaches past the circle at its corners, but there the gradient goes on with
        // its last stop, which is fully transparent.
        pen.fillRect(at - radius, down - radius, 2 * radius, 2 * radius)
      })
    }
    for (let i = 0; i < 6500; i++) {
      const tone = random() > 0.5 ? ground.light : ground.dark
      pen.fillStyle = `rgba(${tone},${(random() * ground.most).toFixed(3)})`
      const [x, y] = [random() * 256, random() * 256]
      // The first number is the least size and the second is what chance may add. For GRASS this
      // gives specks 2 wide and from 2 up to 11 high, which look like blades.
      const wide = ground.wide[0] + random() * ground.wide[1]
      pen.fillRect(x, y, wide, ground.high[0] + random() * ground.high[1])
    }
  }
}

/** Paints what crosses an edge at the other edge too. */
function around(x: number, y: number, radius: number, paint: (x: number, y: number) => void) {
  // Of nine shifted copies it paints those that touch the tile. With x = 250, y = 128 and radius
  // 20, the copy at 250 shows, and so does the one at -6, since 134 < 148; the one at 506 does
  // not. The callback may therefore run more than once for one spot.
  for (const right of [-256, 0, 256]) {
    for (const down of [-256, 0, 256]) {
      const isSeen = Math.abs(x + right - 128) < 128 + radius && Math.abs(y + down - 128) < 128 + radius
      if (isSeen) paint(x + right, y + down)
    }
  }
}

/** Fine cracks along which granite peels. */
export function cracks(pen: Pen, random: Random) {
  pen.strokeStyle = 'rgba(52,50,46,.34)'
  for (let i = 0; i < 5; i++) {
    pen.lineWidth = 0.6 + random()
    const [x, bow] = [random() * 256, 30 * (random() - 0.5)]
    // Copies to the left and right are enough here: a crack starts and ends at the same x, so top
    // and bottom already meet.
    for (const shift of [-256, 0, 256]) {
      pen.beginPath()
      pen.moveTo(x + shift, 0)
      pen.bezierCurveTo(x + shift + 18 + bow, 70, x + shift - 22 + bow, 180, x + shift, 256)
      pen.stroke()
    }
  }
}

/** The town's cloth: diamonds and seeds on indigo. */
export function cloth(pen: Pen) {
  pen.fillStyle = '#243e4a'
  pen.fillRect(0, 0, 256, 256)
  pen.strokeStyle = '#b5c9bb'
  pen.lineWidth = 2
  pen.fillStyle = '#e1bd64'
  // Eight by eight cells of 32 fill the tile exactly, and the diamonds stay 4 pixels inside their
  // cells, so none is cut at an edge.
  for (let x = 0; x < 256; x += 32) {
    for (let y = 0; y < 256; y += 32) {
      pen.beginPath()
      pen.moveTo(x + 16, y + 4)
      for (const [right, down] of [
        [28, 16],
        [16, 28],
        [4, 16],
      ] as const)
        pen.lineTo(x + right, y + down)
      pen.closePath()
      pen.stroke()
      pen.fillRect(x + 14, y + 14, 4, 4)
    }
  }
}

/** A cocoa leaf with its veins. */
export function leaf(pen: Pen) {
  pen.fillStyle = '#dfe5c4'
  pen.beginPath()
  pen.moveTo(64, 4)
  pen.bezierCurveTo(120, 38, 115, 100, 64, 126)
  pen.bezierCurveTo(14, 100, 8, 38, 64, 4)
  pen.fill()
  pen.strokeStyle = '#98a573'
  pen.lineWidth = 3
  pen.beginPath()
  pen.moveTo(64, 10)
  pen.lineTo(64, 123)
  // The side veins join the path of the midrib, and one stroke after the loop draws them together.
  for (const y of [30, 48, 66, 84, 102]) {
    pen.moveTo(30, y - 17)
    pen.lineTo(64, y)
    pen.lineTo(99, y - 17)
  }
  pen.stroke()
}

/** Treetops from afar: leaves in tufts, each with light on its upper side. */
export function foliage(pen: Pen, random: Random) {
  pen.fillStyle = '#6f7a66'
  pen.fillRect(0, 0, 256, 256)
  for (let i = 0; i < 900; i++) {
    const [x, y, radius] = [random() * 256, random() * 256, 4 + random() * 7]
    // Later tufts lie on top and are lighter. Halfway, at i = 450 with a chance of 0.5, the tone
    // is 110 + 145 * 0.5 * 0.8 = 168.
    const tone = Math.round(110 + 145 * (i / 900) * (0.6 + 0.4 * random()))
    around(x, y, radius, (at, down) => {
      pen.fillStyle = 'rgba(24,34,20,.3)'
      pen.beginPath()
      // The shadow lies 2.5 lower and must come before the tuft that covers most of it. An end
      // angle of 7 is more than a full turn, so the ellipse closes.
      pen.ellipse(at, down + 2.5, radius, radius * 0.85, 0, 0, 7)
      pen.fill()
      pen.fillStyle = `rgb(${tone},${tone + 8},${tone - 22})`
      pen.beginPath()
      pen.ellipse(at, down, radius, radius * 0.8, random() - 0.5, 0, 7)
      pen.fill()
    })
  }
}

/** Light on moving water. */
export function ripples(pen: Pen, random: Random) {
  pen.fillStyle = '#b9c4c6'
  pen.fillRect(0, 0, 256, 256)
  pen.lineWidth = 2
  for (let i = 0; i < 190; i++) {
    const [x, y, length] = [random() * 256, random() * 256, 14 + random() * 40]
    pen.strokeStyle = random() > 0.45 ? 'rgba(255,255,255,.22)' : 'rgba(30,70,90,.16)'
    around(x, y, length, (at, down) => {
      pen.beginPath()
      pen.moveTo(at - length / 2, down)
      pen.quadraticCurveTo(at, down - 5, at + length / 2, down)
      pen.stroke()
    })
  }
}

/** A palm's frond, its rib along the middle. */
export function frond(pen: Pen) {
  pen.strokeStyle = '#d5dfb0'
  for (let y = 2; y < 236; y += 9) {
    // The blades are longest near the middle: about 19 at y = 2, the full 31 near y = 110 and
    // about 17 at the last step, y = 227. The cap at 1 keeps the sine from going below zero, whose
    // root would be NaN.
    const wide = 31 * Math.sin(Math.PI * Math.min(1, (y + 34) / 290)) ** 0.5
    pen.lineWidth = 5
    pen.beginPath()
    pen.moveTo(32 - wide, y + 20)
    pen.lineTo(32, y)
    pen.lineTo(32 + wide, y + 20)
    pen.stroke()
  }
  pen.strokeStyle = '#f1eec9'
  pen.lineWidth = 4
  pen.beginPath()
  pen.moveTo(32, 0)
  pen.lineTo(32, 256)
  pen.stroke()
}

/**
 * It fades to nothing exactly at the sides of the canvas, so a sprite that wears it shows no
 * square outline.
 */
export function mistPuff(pen: Pen) {
  const puff = pen.createRadialGradient(64, 64, 0, 64, 64, 64)
  for (const [at, opacity] of [
    [0, 0.7],
    [0.45, 0.25],
    [1, 0],
  ] as const)
    puff.addColorStop(at, `rgba(225,231,217,${opacity})`)
  pen.fillStyle = puff
  pen.fillRect(0, 0, 128, 128)
}

/**
 * The frame is 12 thick and its line runs 6 inside the canvas, so its outer side falls right on
 * the edge. A text wider than 460 is squeezed to fit instead of running over the frame.
 */
export const signBoard = (text: string) => (pen: Pen) => {
  pen.fillStyle = '#183f37'
  pen.fillRect(0, 0, 512, 160)
  pen.strokeStyle = '#e7cf8c'
  pen.lineWidth = 12
  pen.strokeRect(6, 6, 500, 148)
  pen.fillStyle = '#fff1c6'
  pen.textAlign = 'center'
  pen.font = 'bold 40px Georgia, serif'
  pen.fillText(text, 256, 72, 460)
  pen.font = '25px sans-serif'
  pen.fillText('TAVRO · ARKELO  →', 256, 124)
}
