/*
 * Turns a trail's list of platforms into scenery: first the valley and the hills, then a rock or a
 * ledge for every platform. Geometry is bent corner by corner, coloured per corner and then placed
 * under the parent. Noise is mostly read at trail positions, by adding the middle of a piece, so
 * that pieces of equal size do not look alike. The builders take their chance numbers from one
 * shared draw, so the order of the calls decides which numbers a builder gets.
 */
import * as THREE from 'three'
import type { Random } from '../../lib/random'
import { cover, reshape, shapesIn, type Triple, tint, uneven } from '../adventures/shapes'
import type { Platform, Trail } from './levels'
import type { Materials } from './materials'
import type { Air } from './palette'
import { cocoaTree, oilPalm, shrub, treetop, tufts } from './plants'

export interface Site {
  trail: Trail
  air: Air
  /**
   * Saves work for the graphics: 125 tufts on a rock instead of 325, 40 on a ledge instead of 90,
   * and domes with fewer corners.
   */
  low: boolean
  draw: Random
  materials: Materials
  leaves: THREE.Color
}

/**
 * Height of the valley floor, where the trail starts at 0. Rocks are 5 high, so their undersides
 * stay hidden below it while their tops are under 1.2.
 */
const VALLEY = -3.8

/** The granite that the trail leads over, its valley, and the hills behind. Gives the river, where there is one. */
export function buildLand(parent: THREE.Object3D, site: Site) {
  const { trail, draw } = site
  const river = buildValley(parent, site)
  buildHills(parent, site)
  for (const platform of trail.platforms) {
    if (platform.ground) buildRock(parent, platform, site)
    else buildLedge(parent, platform, site)
    // Trees, shrubs and stones are for the ground only; a ledge is done here.
    if (!platform.ground) continue
    const { a, b, y } = platform
    cocoaTree(parent, [a + 2, y, -3.3], 0.85 + 0.25 * draw(), site)
    // Only a wide rock has room for a second tree: the first trail's rock from -8 to 18 gets one,
    // the rock from 21 to 38, exactly 17 wide, does not.
    if (b - a > 17) cocoaTree(parent, [b - 3, y, -4.2], 1.1, site)
    for (let x = a + 0.8; x < b - 0.4; x += 1.7 + 1.6 * draw()) {
      shrub(parent, [x, y - 0.1, -4 - 0.4 * draw()], 0.6 + 0.6 * draw(), site)
    }
    for (let i = 0; i < 8; i++) buildStone(parent, platform, site)
  }
  return river
}

// ---- The rock underfoot

const smooth = (share: number) => {
  // Shares outside 0 to 1 are cut off first, so callers may pass raw noise. The curve starts and
  // ends level: 0.25 gives 0.16, 0.5 stays 0.5.
  const s = Math.min(1, Math.max(0, share))
  return s * s * (3 - 2 * s)
}

/** Granite is round at its shoulders: how far the top has sunk at a distance from the path. */
const shoulder = (z: number, depth: number) => -0.75 * smooth((Math.abs(z) - depth / 2 + 1.9) / 1.9) ** 1.5

/** A block of granite, 9 deep, whose faces bulge. */
function buildRock(parent: THREE.Object3D, { a, b, y: top }: Platform, site: Site) {
  const { materials, air, draw } = site
  const [width, high, depth] = [b - a, 5, 9]
  const middle = new THREE.Vector3((a + b) / 2, top - high / 2, 0)
  const { place } = shapesIn(parent)

  const block = new THREE.BoxGeometry(width, high, depth, Math.max(4, Math.round(width / 0.9)), 6, 10)
  reshape(block, (corner) => {
    // Here below is the depth under the top, 0 to 5, and edge goes from 0 in the middle to 1 at
    // the front and back faces.
    const [x, below, z] = [corner.x + middle.x, high / 2 - corner.y, corner.z]
    const edge = Math.abs(z) / (depth / 2)
    // Corners of the top only sink, and not at all within 2.6 of the middle, so the rock underfoot
    // stays level and reaches from a to b.
    if (below < 0.01) corner.y += shoulder(z, depth)
    else {
      const swell = 0.32 * below ** 0.5 * uneven(0.42 * x, 0.3 * below) + 0.12 * uneven(1.5 * x, 1.1 * below)
      corner.z += Math.sign(z) * edge * (0.1 + 0.16 * below + swell)
      // Only the two end faces are drawn in, more the deeper they go. Dividing by the width keeps
      // the shift the same on every rock: 20 wide, 5 down and with noise 0, 10 becomes 10 * (1 -
      // 0.5 / 20) = 9.75.
      if (Math.abs(Math.abs(corner.x) - width / 2) < 0.1)
        corner.x *= 1 - (0.1 * below * (1 + uneven(z, x))) / width
      // The rows beneath follow the sunken shoulder, less and less towards the bottom. Otherwise
      // the top edge, down by 0.75, would nearly touch the next row, which lies 0.83 below the
      // top.
      corner.y += edge * shoulder(z, depth) * (1 - below / high) * 0.8
    }
  })
  const rock = new THREE.Color(air.rock)
  tint(block, (colour, { x, y, z }, normal) => {
    const below = high / 2 - y
    // Rain washes dark streaks down the rock, and lichen grows where it stays damp.
    const streak = smooth(2.2 * uneven(0.9 * (x + middle.x), 0.05 * y, 0.5 * z) - 0.5)
    colour.copy(rock).multiplyScalar(1.12 - 0.1 * below + 0.12 * normal.y)
    colour.lerp(DAMP, 0.42 * streak)
    colour.lerp(LICHEN, 0.25 * smooth(uneven(0.5 * x, 0.8 * y, 0.7 * z)))
  })
  place(cover(block, 5, middle), materials.rock, middle.toArray())

  // Grass lies on the rock like a blanket with holes: where it dips, bare granite shows.
  const blanket = new THREE.PlaneGeometry(width + 0.06, depth - 0.3, Math.round(width / 0.55), 18)
  // A plane is made upright. It has to lie flat before its corners get their heights in y.
  blanket.rotateX(-Math.PI / 2)
  const holes = (x: number, z: number) => uneven(0.33 * x, 0.21 * z, 0.9 * z) + 0.5 * uneven(1.3 * x, 0.9 * z)
  reshape(blanket, (corner) => {
    const hole = smooth(1.7 * holes(corner.x + middle.x, corner.z) - 0.35)
    // Grass floats 0.05 above the rock, and a full hole takes 0.2 away, which puts it at -0.15,
    // under the granite. Both noise terms are 0 near the middle, so the ground beside the path
    // stays even.
    corner.y =
      0.05 +
      0.07 * uneven(1.9 * corner.x, corner.z) * smooth(Math.abs(corner.z) - 0.9) -
      0.2 * hole * smooth(Math.abs(corner.z) - 0.7) +
      shoulder(corner.z, depth) * 0.97
  })
  const grass = new THREE.Color(air.grass)
  tint(blanket, (colour, { x, z }) => {
    const dry = smooth(0.6 + 1.2 * uneven(0.5 * (x + middle.x), 0.35 * z))
    colour.copy(grass).multiplyScalar(0.78 + 0.25 * uneven(1.1 * x, 0.8 * z))
    colour.lerp(DRY, 0.3 * dry)
    colour.multiplyScalar(1 - 0.35 * smooth((Math.abs(z) - 3.4) / 1.2))
  })
  place(cover(blanket, 3.2, middle), materials.grass, [middle.x, top, 0]).castShadow = false

  buildPath(parent, a, b, top, 1.8, site)
  const meadow = tufts(
    (site.low ? 25 : 65) * 5,
    (i) => {
      // Tufts take turns between the two sides and keep at least 1.05 from the middle, which
      // leaves the path free. Their x counts from the left end, because the meadow is placed at a.
      const z = (i % 2 ? 1 : -1) * (1.05 + 2.9 * draw())
      return [0.1 + (width - 0.2) * draw(), 0.02 + shoulder(z, depth), z]
    },
    site,
    grass,
  )
  place(meadow, materials.blade, [a, top, 0]).castShadow = false
}

/**
 * These colours are shared by all rocks and only read, as targets of lerp or sources of copy.
 * Changing one in place would recolour whatever is built later.
 */
const DAMP = new THREE.Color('#3f3d3b')
const LICHEN = new THREE.Color('#8f9a6b')
const DRY = new THREE.Color('#c9b264')
const EARTH = new THREE.Color('#c59a67')

/** The trodden earth in the middle; grass grows in from both sides. */
function buildPath(
  parent: THREE.Object3D,
  a: number,
  b: number,
  top: number,
  width: number,
  { materials }: Site,
) {
  const middle = new THREE.Vector3((a + b) / 2, top, 0)
  const strip = new THREE.PlaneGeometry(b - a, width * 1.25, Math.round((b - a) / 0.5), 6)
  strip.rotateX(-Math.PI / 2)
  reshape(strip, (corner) => {
    const side = Math.abs(corner.z) / (width * 0.62)
    // The strip is highest in the middle and dives at its sides. With noise 0 it passes under the
    // grass, which lies at 0.05, where side is about 0.6, some 0.67 from the middle. The sign of z
    // gives the two borders different noise, so they do not mirror each other.
    corner.y =
      0.075 - 0.1 * side ** 3 * (1.15 + 0.9 * uneven(0.9 * (corner.x + middle.x), 2 * Math.sign(corner.z)))
  })
  tint(strip, (colour, { x, z }) => {
    colour
      .copy(EARTH)
      .multiplyScalar(0.98 + 0.14 * uneven(0.8 * (x + middle.x), z) - 0.22 * Math.abs(z / width))
  })
  shapesIn(parent).place(cover(strip, 2.6, middle), materials.soil, [middle.x, top, 0]).castShadow = false
}

/** A slab that juts out: flat on top, rough below. */
function buildLedge(parent: THREE.Object3D, { a, b, y: top }: Platform, site: Site) {
  const { materials, air, draw } = site
  // The height of 0.45 is also what level() takes off to get a ledge's bottom, so the two have to
  // change together.
  const [width, high, depth] = [b - a, 0.45, 3.6]
  const middle = new THREE.Vector3((a + b) / 2, top - high / 2, 0)
  const slab = new THREE.BoxGeometry(width, high, depth, Math.max(4, Math.round(width / 0.5)), 2, 6)
  reshape(slab, (corner) => {
    const below = high / 2 - corner.y
    const x = corner.x + middle.x
    // The top row is left alone, which keeps the surface flat at the platform's y. Lower corners
    // may hang further down but are never pushed up into it.
    if (below > 0.05) {
      corner.z += Math.sign(corner.z) * 0.15 * uneven(x, below) - 0.14 * below * corner.z
      corner.y -= 0.12 * Math.max(0, uneven(2 * x, corner.z))
    }
  })
  const rock = new THREE.Color(air.rock)
  // Three rows of corners make up the slab's height, and only the top one has y above 0, so the
  // light colour fades out on the way down.
  tint(slab, (colour, { y }) => colour.copy(rock).multiplyScalar(y > 0 ? 1.1 : 0.75))
  const { place } = shapesIn(parent)
  place(cover(slab, 4, middle), materials.rock, middle.toArray())
  buildPath(parent, a + 0.05, b - 0.05, top - 0.02, 1.8, site)
  const grass = new THREE.Color(air.grass)
  const edge = tufts(
    site.low ? 40 : 90,
    (i) => {
      const z = (i % 2 ? 1 : -1) * (1.05 + 0.55 * draw())
      return [0.1 + (width - 0.2) * draw(), 0, z]
    },
    site,
    grass,
  )
  place(edge, materials.blade, [a, top, 0]).castShadow = false
}

function buildStone(parent: THREE.Object3D, { a, b, y }: Platform, { draw, materials, air }: Site) {
  const stone = new THREE.IcosahedronGeometry(0.22 + 0.3 * draw(), 1)
  // Stones keep half a unit from both ends and lie at z 1.6 to 3.8, beside the path and across
  // from the trees.
  const [x, z] = [a + 0.5 + (b - a - 1) * draw(), 1.6 + 2.2 * draw()]
  const rock = new THREE.Color(air.rock)
  tint(stone, (colour, corner) => colour.copy(rock).multiplyScalar(0.85 + 0.9 * corner.y))
  cover(stone, 3, new THREE.Vector3(x, y, z))
  // The 9 is the depth of the block in buildRock. With another value the stones would float or
  // sink where the shoulder falls away.
  const mesh = shapesIn(parent).place(stone, materials.rock, [x, y + 0.05 + shoulder(z, 9), z])
  mesh.scale.set(1.5, 0.65, 1)
  mesh.rotation.set(draw(), draw(), draw())
}

// ---- The valley and what rises out of it

function buildValley(parent: THREE.Object3D, site: Site) {
  const { trail, air, materials, draw } = site
  const isRiver = trail.theme === 'river'
  const floor = new THREE.PlaneGeometry(trail.end + 160, 150, 1, 1).rotateX(-Math.PI / 2)
  const middle = new THREE.Vector3(trail.end / 2, VALLEY, -35)
  // This tint shows in the forest valleys only: the water material does not use the colours of the
  // corners.
  const under = new THREE.Color(air.water).lerp(site.leaves, 0.5).multiplyScalar(0.5)
  tint(floor, (colour) => colour.copy(under))
  const ground = isRiver ? materials.water(air.water) : materials.treetop
  shapesIn(parent).place(cover(floor, isRiver ? 12 : 4, middle), ground, middle.toArray()).castShadow = false

  // The forest, denser and smaller with every row further away.
  const rows = isRiver ? [-25, -31, -39, -50, -64] : [7, -9.5, -13, -18, -24, -31, -39, -50, -64]
  for (const z of rows) {
    // Crowns grow with the distance, and the steps between them grow too: size is 2.35 in the row
    // at 7 and 4.34 in the row at -64, so the far rows need fewer trees.
    const size = 2.1 + 0.035 * Math.abs(z)
    const beyond = 34 + 0.3 * Math.abs(z)
    for (let x = -beyond; x < trail.end + beyond; x += size * (1.15 + 0.5 * draw())) {
      const wide = size * (0.8 + 0.5 * draw())
      // The one row in front of the trail sits 1.4 deeper, which keeps its crowns low before the
      // rocks.
      const sunk = z > 0 ? 1.4 : 0
      const at: Triple = [x, VALLEY - sunk + 0.3 * size * draw(), z - 3 * draw()]
      treetop(parent, at, [wide, wide * (0.75 + 0.35 * draw()), wide], site)
    }
  }
  // A river valley ends here with its water material, which buildLand hands on. Other valleys
  // return nothing.
  if (isRiver) return ground
  // Whoever jumps looks down on trees.
  for (const [i, { a }] of trail.platforms.slice(1, trail.groundCount).entries()) {
    // Since slice starts at 1 while i counts from 0, platforms[i] is the rock to the left. Its b
    // and the next rock's a enclose the gap: 18 and 21 put the trees around 19.5. This needs the
    // ground first in the list, ordered from left to right.
    const { b } = trail.platforms[i]!
    for (const z of [-5, -1.5, 2]) {
      const at: Triple = [(a + b) / 2 + draw() - 0.5, VALLEY - 0.7 + 0.6 * draw(), z]
      treetop(parent, at, [1.9, 1.3 + 0.4 * draw(), 2], site)
    }
  }
  for (let x = -12; x < trail.end + 20; x += 9 + 7 * draw()) {
    oilPalm(parent, [x, VALLEY, -7.5 - 4 * draw()], 7 + 2.5 * draw(), site)
  }
}

/** Two rows of low hills, and behind them the great domes that the town is known for. */
function buildHills(parent: THREE.Object3D, site: Site) {
  const { trail, draw, low } = site
  const fine = low ? 1 : 1.5
  for (const layer of [0, 1]) {
    // An end of 92 gives 6 + 3 = 9 hills in a row, at x from -23 to 105, so they reach past both
    // ends of the trail. The second row is shifted by 7 to fill the gaps of the first.
    for (let i = 0; i < Math.ceil(trail.end / 16) + 3; i++) {
      const x = 16 * i - 23 + 7 * layer
      const high = 3 + 4 * draw()
      const z = -32 - 22 * layer - 5 * draw()
      const wide = 5 + 5 * draw()
      buildDome(parent, [x, VALLEY, z], [wide, high, 5 + 5 * draw()], [20 * fine, 9 * fine], site)
    }
  }
  for (let x = -60 + 20 * draw(); x < trail.end + 80; x += 24 + 22 * draw()) {
    const high = 13 + 15 * draw()
    const at: Triple = [x, VALLEY - 1, -76 - 22 * draw()]
    buildDome(parent, at, [high * (0.75 + 0.5 * draw()), high, 14], [36 * fine, 16 * fine], site)
  }
  // Home lies at the foot of a hill: beyond it the eye would find the end of the forest.
  for (const [x, z, high] of [
    [34, -20, 13],
    [54, -4, 17],
  ] as const)
    buildDome(parent, [trail.end + x, VALLEY - 1, z], [high * 1.2, high, 15], [36 * fine, 16 * fine], site)
}

/** A dome of bare granite: steep, streaked by the rain, with trees on its foot. */
function buildDome(
  parent: THREE.Object3D,
  at: Triple,
  size: Triple,
  [around, up]: [number, number],
  site: Site,
) {
  const { draw, air, materials, leaves } = site
  // Shifts the waves below, so that domes of the same size differ in shape and streaks.
  const seed = 20 * draw()
  const dome = new THREE.SphereGeometry(1, Math.round(around), Math.round(up), 0, 2 * Math.PI, 0, Math.PI / 2)
  reshape(dome, (corner) => {
    const { x, z } = corner
    // Fuller than a ball: flat on top, and the sides stand almost upright.
    const out = Math.min(1, Math.hypot(x, z))
    // Halfway out the dome is still 0.93 high, where a ball would be 0.87. The limit of 1 on out
    // matters: rounding slightly above it would put a negative number under a broken power and
    // give NaN.
    const up = (1 - out ** 2.7) ** (1 / 2.2)
    const swell = 1 + 0.07 * Math.sin(5 * x + 4 * z + seed) + 0.04 * Math.cos(5 * z + 7 * up + seed)
    corner.set(x * swell, up * (1 + 0.05 * Math.sin(4 * x + seed)), z * swell)
  })
  const rock = new THREE.Color(air.rock)
  tint(dome, (colour, { x, y, z }) => {
    const angle = Math.atan2(z, x)
    // Depends on the angle alone, so the streaks run straight down. Whole factors 9 and 23 make
    // them meet where the angle jumps from π to -π.
    const streak = smooth(1.6 * Math.sin(9 * angle + seed) * Math.sin(23 * angle + 2 * seed) + 0.2)
    colour.copy(rock).multiplyScalar(0.82 + 0.3 * y)
    colour.lerp(DAMP, 0.5 * streak * (1 - 0.6 * y))
    const foot = 0.2 + 0.12 * uneven(3 * x + seed, 0, 3 * z)
    // Below foot the dome has the colour of leaves, and within the next 0.1 of its height it turns
    // to rock.
    colour.lerp(DARK_LEAVES.copy(leaves).multiplyScalar(0.6), 1 - smooth((y - foot) / 0.1))
  })
  const { uv } = dome.attributes
  // The picture goes round a whole number of times, so it closes at the seam: a dome with size 10
  // across repeats it 5 times.
  for (let i = 0; i < uv!.count; i++)
    uv!.setXY(i, uv!.getX(i) * Math.round(size[0] * 0.5), uv!.getY(i) * size[1] * 0.2)
  const mesh = shapesIn(parent).place(dome, materials.dome, at)
  mesh.scale.set(...size)
  mesh.castShadow = mesh.receiveShadow = false
}

/**
 * A scratch colour, overwritten for every corner of a dome, which spares making a new one each
 * time. Its value means nothing between uses.
 */
const DARK_LEAVES = new THREE.Color()
