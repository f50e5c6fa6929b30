/*
 * Builds the greenery of the hills as raw geometry: crowns of flat leaf cards, a palm with ribbon
 * fronds, blades of grass and lumpy treetops. Leaves, fronds and grass are gathered corner by
 * corner in plain number arrays, which geometryOf turns into a single buffer geometry, so that a
 * whole crown costs one mesh. Light and shade are mixed into the vertex colours on the way.
 * Variation comes from the caller's draw, so adding, dropping or reordering a draw also changes
 * what is built afterwards from the same source.
 */
import * as THREE from 'three'
import type { Random } from '../../lib/random'
import { cover, shapesIn, type Triple, tint, uneven } from '../adventures/shapes'
import type { Materials } from './materials'

interface Growing {
  /**
   * Used as a number from 0 up to 1: the angles, the square roots and chances such as 0.025 rest
   * on that range.
   */
  draw: Random
  /**
   * Thins what is costly: 160 leaf cards instead of 280, 13 fronds instead of 19.
   */
  low: boolean
  materials: Materials
  /** The leaves' colour in this light. */
  leaves: THREE.Color
}

/** A cocoa tree: a short trunk with its pods, and a crown of broad leaves, the youngest of them red. */
export function cocoaTree(parent: THREE.Object3D, at: Triple, scale: number, growing: Growing) {
  const { draw, low, materials } = growing
  const tree = shapesIn(parent, { low }).group(at)
  tree.scale.setScalar(scale)
  const { pillar, ball, place } = shapesIn(tree, { low })
  pillar(0.1, 0.23, 3.7, materials.bark, [0, 1.8, 0], 10).rotation.z = 0.045
  // Steps of 2.4 radians, about 137.5 degrees, keep the six branches from standing above one
  // another: 0, 137.5, 275, then 52.5 and so on.
  for (let j = 0; j < 6; j++) {
    const angle = 2.4 * j
    const branch: Triple = [0.5 * Math.sin(angle), 2.8 + 0.6 * draw(), 0.5 * Math.cos(angle)]
    // Tips each branch outwards, the way it is set off from the trunk. At angle 0 it sits at z 0.5
    // and turns 0.75 about x, which leans its top towards +z.
    pillar(0.035, 0.085, 2, materials.bark, branch, 7).rotation.set(
      0.75 * Math.cos(angle),
      0,
      -0.75 * Math.sin(angle),
    )
  }
  const cards = Array.from({ length: low ? 160 : 280 }, () => {
    // The square root spreads the cards evenly over the disc; a plain draw would crowd them at the
    // trunk. Half of them lie further out than 1.13.
    const [angle, radius] = [2 * Math.PI * draw(), 1.6 * Math.sqrt(draw())]
    const turn: Triple = [(draw() - 0.5) * 1.5, 6.28 * draw(), 2 * draw()]
    // The sine favours the top of the crown: half the draws give more than 0.7 of the 1.2. The rim
    // hangs up to 0.4 lower, so card middles lie between 3.2 and 4.8.
    const up = 3.6 + 1.2 * Math.sin(Math.PI * draw()) - 0.25 * radius
    return { at: [radius * Math.cos(angle), up, radius * Math.sin(angle)] as Triple, turn }
  })
  // The cards already stand in the tree's own space, hence no offset here. The centre at 3.5 is
  // low in the crown, so most leaves are lit as its upper side.
  place(crown(cards, [0.75, 1.15], [0, 3.5, 0], growing), materials.leaf, [0, 0, 0])
  for (let j = 0; j < 3; j++) {
    // The pods wind up the trunk, 2 radians and 0.43 further each time, at heights 1.2, 1.63 and
    // 2.06.
    const pod: Triple = [0.19 * Math.sin(2 * j), 1.2 + 0.43 * j, 0.2 * Math.cos(2 * j)]
    ball(0.1, materials.gold, pod, [0.75, 1.7, 0.75])
  }
}

/** A low shrub of the same leaves. */
export function shrub(parent: THREE.Object3D, at: Triple, size: number, growing: Growing) {
  const { draw, materials } = growing
  const cards = Array.from({ length: 16 }, () => {
    const angle = 2 * Math.PI * draw()
    const out = 0.8 * Math.sqrt(draw())
    const turn: Triple = [(draw() - 0.5) * 1.4, 6.28 * draw(), (draw() - 0.5) * 1.6]
    // The room above 0.25 shrinks towards the rim, which rounds the shrub: up to 1.15 in the
    // middle, but only 0.55 at the furthest radius of 0.8.
    return {
      at: [out * Math.cos(angle), 0.25 + 0.75 * draw() * (1.2 - out), out * Math.sin(angle)] as Triple,
      turn,
    }
  })
  // A corner is at most 0.51 from its card's middle, and middles start at 0.25. So no corner falls
  // below the centre at -0.3, and the shrub gets no dark underside.
  const mesh = shapesIn(parent).place(crown(cards, [0.55, 0.85], [0, -0.3, 0], growing), materials.leaf, at)
  mesh.scale.setScalar(size)
}

/** Flat leaves that are lit as if they were one round crown, darker inside and below. */
function crown(
  cards: { at: Triple; turn: Triple }[],
  [width, height]: [number, number],
  centre: Triple,
  { draw, leaves }: Growing,
) {
  // Reused for every card; only their numbers are copied into the arrays.
  const [place, turn, middle] = [new THREE.Matrix4(), new THREE.Euler(), new THREE.Vector3(...centre)]
  const positions: number[] = []
  const normals: number[] = []
  const uvs: number[] = []
  const colours: number[] = []
  const index: number[] = []
  const corner = new THREE.Vector3()
  const colour = new THREE.Color()
  for (const card of cards) {
    // The rotation overwrites the whole matrix, so the position has to be set after it.
    place.makeRotationFromEuler(turn.set(...card.turn)).setPosition(...card.at)
    const first = positions.length / 3
    // One shade for the whole card, from 0.75 to 1.25. About one card in forty is young, so seven
    // of 280.
    const [shade, isYoung] = [0.75 + 0.5 * draw(), draw() < 0.025]
    for (const [right, up] of [
      [0, 0],
      [1, 0],
      [0, 1],
      [1, 1],
    ] as const) {
      corner.set((right - 0.5) * width, (up - 0.5) * height, 0).applyMatrix4(place)
      positions.push(corner.x, corner.y, corner.z)
      // From here on corner is the direction from the crown's centre, so its position must have
      // been stored before.
      corner.sub(middle)
      const inside = Math.min(1, corner.length() / 1.9)
      // At 1.9 or more from the centre the factor is 1.25 above it and about 0.72 below it; at the
      // centre itself it falls to 0.3.
      colour.copy(leaves).multiplyScalar(shade * (0.3 + 0.95 * inside * (0.72 + 0.28 * Math.sign(corner.y))))
      if (isYoung) colour.lerp(YOUNG, 0.45)
      colours.push(colour.r, colour.g, colour.b)
      // Lifts the normals towards the sky. It follows the colour, which needs the true sign of the
      // height.
      corner.y += 0.5
      corner.normalize()
      normals.push(corner.x, corner.y, corner.z)
      uvs.push(right, up)
    }
    // Two triangles share the diagonal between corners 1 and 2, and both run counterclockwise, so
    // they face the same way.
    index.push(first, first + 1, first + 2, first + 2, first + 1, first + 3)
  }
  return geometryOf(positions, normals, uvs, colours, index)
}

const YOUNG = new THREE.Color('#b5683a')

/** An oil palm: a slim trunk under a wheel of bowed fronds. */
export function oilPalm(parent: THREE.Object3D, at: Triple, height: number, growing: Growing) {
  const { draw, low, materials, leaves } = growing
  const tree = shapesIn(parent).group(at)
  const { pillar, place } = shapesIn(tree)
  pillar(0.16, 0.26, height, materials.bark, [0, height / 2, 0], 7).rotation.z = 0.05 * (draw() - 0.5)
  const positions: number[] = []
  const normals: number[] = []
  const uvs: number[] = []
  const colours: number[] = []
  const index: number[] = []
  const colour = new THREE.Color()
  const fronds = low ? 13 : 19
  for (let i = 0; i < fronds; i++) {
    const angle = i * 2.4
    // The first frond rises steeply with 1.15, the last of 19 starts downwards with -0.27, so one
    // formula gives both the upright heart and the hanging skirt.
    const rise = 1.15 - (1.5 * i) / fronds
    const [east, south] = [Math.cos(angle), Math.sin(angle)]
    const length = 2.7 + 0.6 * draw()
    const shade = 0.7 + 0.5 * draw()
    for (let j = 0; j <= 5; j++) {
      const share = j / 5
      const out = length * share * (1 - 0.18 * share)
      // A falling parabola bows the frond. With a rise of 1.15 it peaks a little past halfway and
      // ends 0.1 of its length above the trunk's top.
      const up = height + length * (rise * share - 1.05 * share * share)
      // Three corners across, the outer two 0.14 lower, fold the frond along its middle rib.
      for (const side of [-1, 0, 1]) {
        const wide = side * 0.5
        positions.push(out * east - wide * south, up - 0.28 * Math.abs(side), out * south + wide * east)
        normals.push(0.5 * east, 0.85, 0.5 * south)
        uvs.push((side + 1) / 2, share)
        colour.copy(leaves).multiplyScalar(shade * (0.55 + 0.6 * share))
        colours.push(colour.r, colour.g, colour.b)
      }
      // The sixth row is the tip and has no further row to be joined to.
      if (j === 5) continue
      // A frond owns 6 rows of 3 corners, so row 2 of frond 1 starts at corner 24. Other row
      // counts need this sum changed too.
      const first = (i * 6 + j) * 3
      for (const k of [first, first + 1]) index.push(k, k + 1, k + 3, k + 3, k + 1, k + 4)
    }
  }
  place(geometryOf(positions, normals, uvs, colours, index), materials.frond, [0, 0, 0])
}

/** Tufts of grass, their tips in the light. `where` gives each its foot. */
export function tufts(count: number, where: (i: number) => Triple, { draw }: Growing, colour: THREE.Color) {
  const positions: number[] = []
  const normals: number[] = []
  const colours: number[] = []
  for (let i = 0; i < count; i++) {
    const [x, y, z] = where(i)
    const [size, shade] = [0.5 + draw(), 0.8 + 0.5 * draw()]
    for (let blade = 0; blade < 5; blade++) {
      const angle = 6.28 * draw()
      const [east, south] = [Math.cos(angle), Math.sin(angle)]
      const [foot, lean, height] = [0.07, 0.17 * size, (0.2 + 0.2 * draw()) * size]
      // Two corners at the foot, then the tip, which leans outwards. The light values below follow
      // this same order.
      positions.push(
        x + foot * south + foot * east,
        y,
        z - foot * east + foot * south,
        x - 0.4 * foot * south + foot * east,
        y,
        z + 0.4 * foot * east + foot * south,
        x + (foot + lean) * east,
        y + height,
        z + (foot + lean) * south,
      )
      const tip = draw() < 0.05 ? BLOSSOM : colour
      for (const light of [0.5, 0.5, 1.35]) {
        // Only the tip has a light above 1, so a blossom colours the tip and leaves the foot as
        // grass.
        const { r, g, b } = light > 1 ? tip : colour
        normals.push(0.2 * east, 0.95, 0.25 + 0.2 * south)
        colours.push(r * light * shade, g * light * shade, b * light * shade)
      }
    }
  }
  // Grass has no picture to map, but geometryOf wants two uv numbers for each corner: 30 for a
  // tuft of 15 corners.
  return geometryOf(positions, normals, new Array((positions.length / 3) * 2).fill(0), colours)
}

const BLOSSOM = new THREE.Color('#ffd9a0')

/** Treetops of the valley, seen from above: round, light on top and dark between each other. */
export function treetop(
  parent: THREE.Object3D,
  at: Triple,
  size: Triple,
  { draw, materials, leaves }: Growing,
) {
  const shape = upperSide(new THREE.IcosahedronGeometry(1, 1))
  const [shade, seed] = [0.75 + 0.5 * draw(), 10 * draw()]
  const corners = shape.attributes.position!
  for (let i = 0; i < corners.count; i++) {
    const [x, y, z] = [corners.getX(i), corners.getY(i), corners.getZ(i)]
    // Neighbouring faces hold their own copies of a shared corner. The swell goes by place and
    // seed, since a fresh draw for each copy would tear the faces apart.
    const swell = 1 + 0.22 * uneven(3 * x + seed, 2 * y, 3 * z)
    corners.setXYZ(i, x * swell, y * swell, z * swell)
  }
  cover(shape, 1.9, new THREE.Vector3(seed, 0, 0), 0)
  tint(shape, (colour, { y }) => colour.copy(leaves).multiplyScalar(shade * (0.85 + 0.75 * y)))
  const mesh = shapesIn(parent).place(shape, materials.treetop, at)
  mesh.scale.set(...size)
  mesh.castShadow = false
  return mesh
}

/** Without the faces that nobody sees from above. */
function upperSide(shape: THREE.BufferGeometry) {
  const { position } = shape.attributes
  const seen: number[] = []
  // Three corners in a row make one face, because the icosahedron comes without an index.
  for (let i = 0; i < position!.count; i += 3) {
    const isLow = [i, i + 1, i + 2].every((corner) => position!.getY(corner) < 0.1)
    // A face stays if even one corner reaches 0.1, so the lower rim is jagged.
    if (!isLow) seen.push(i, i + 1, i + 2)
  }
  // The dropped corners remain in the attributes; the index merely passes over them.
  return shape.setIndex(seen)
}

/**
 * All arrays must describe the same corners in the same order, three numbers each and two for uvs.
 * Without an index, every three corners in turn form a triangle.
 */
function geometryOf(
  positions: number[],
  normals: number[],
  uvs: number[],
  colours: number[],
  index?: number[],
) {
  const geometry = new THREE.BufferGeometry()
  geometry.setAttribute('position', new THREE.Float32BufferAttribute(positions, 3))
  geometry.setAttribute('normal', new THREE.Float32BufferAttribute(normals, 3))
  geometry.setAttribute('uv', new THREE.Float32BufferAttribute(uvs, 2))
  geometry.setAttribute('color', new THREE.Float32BufferAttribute(colours, 3))
  if (index) geometry.setIndex(index)
  return geometry
}
