/*
 * Puts up the buildings, signs and scenery beside a trail that runs along x, with y as height and
 * most things set back at negative z. `buildCamps` furnishes the ground platforms and returns the
 * banner, the flags and the places for smoke, which its caller has to bring to life.
 * `buildThemeProps` adds what suits the trail's theme and returns nothing. Both hang their shapes
 * on the given parent and take materials and measures from the same `Site`.
 */
import * as THREE from 'three'
import { painted } from '../adventures/painted'
import { cover, reshape, shapesIn, type Triple, tint, uneven } from '../adventures/shapes'
import type { Site } from './land'
import { cocoaTree } from './plants'
import { signBoard } from './textures'

/** What people have put up along the trail. Gives what moves in the wind. */
export function buildCamps(parent: THREE.Object3D, site: Site) {
  const { trail, materials } = site
  const { checkpoint, checkpointSpawn, end } = trail
  hut(parent, [6, 0, -6], site)
  hut(parent, [checkpoint + 6, checkpointSpawn.y, -6.5], site)
  sign(parent, trail.name, [1, 0, -2.4], site)
  sign(parent, 'CHECKPOINT', [checkpoint, checkpointSpawn.y, -2.4], site)
  const banner = checkpointBanner(parent, site)
  for (const { x, y } of trail.hazards) thorns(parent, [x, y, 0], site)
  // The first `groundCount` platforms are the ground, so this is the last piece of it. There must
  // be at least one.
  const last = trail.platforms[trail.groundCount - 1]!
  welcomeHouse(parent, [end, last.y, 0], site)
  // Over the roof, which would hide the words.
  sign(parent, 'WELCOME HOME', [end, last.y + 3.5, -2], site)

  const smoke: Triple[] = []
  const flags: THREE.Mesh[] = []
  const { box, pillar, place } = shapesIn(parent)
  for (const { id, a, b, y } of trail.platforms.slice(0, trail.groundCount)) {
    const x = (a + b) / 2
    // Boxes are placed by their middle: 0.65 high at y + 0.33, the crate stands just on the
    // ground.
    box([0.85, 0.65, 0.65], materials.crate, [x, y + 0.33, -2.5])
    for (const side of [-0.3, 0.3]) box([0.07, 0.68, 0.69], materials.wood, [x + side, y + 0.33, -2.5])
    if (id % 2 === 0) ruin(parent, [b - 2, y, -3.5], site)
    // Only two platforms get a tent, smoke and a flag: with a `groundCount` of 7, those with id 0
    // and 3.
    if (id !== 0 && id !== Math.floor(trail.groundCount / 2)) continue

    // A cone with four sides is a pyramid. Its corners lie on the axes, so an eighth of a turn
    // brings a flat side to the front. At the foot that side is 2.2 · cos 45° ≈ 1.56 from the
    // middle, which is why the black opening sits at 1.54.
    const tent = pillar(0, 2.2, 2.8, materials.matt('#696d55'), [x + 2, y + 1.4, -5.3], 4)
    tent.rotation.y = Math.PI / 4
    box([0.65, 1.3, 0.04], materials.black, [x + 2, y + 0.65, -5.3 + 1.54])
    // Only places, no meshes: four of them, from y + 1 up to y + 3.7.
    for (let i = 0; i < 4; i++) smoke.push([x + 4, y + 1 + 0.9 * i, -5.3])
    pillar(0.035, 0.05, 3.2, materials.wood, [x - 1, y + 1.6, -3.3])
    // Ten strips across give the cloth corners to bend at. Its left edge, at x - 1.025, meets the
    // pole at x - 1.
    const flag = place(new THREE.PlaneGeometry(1.25, 0.65, 10, 3), materials.cloth, [x - 0.4, y + 2.8, -3.3])
    flag.userData.moves = true
    flags.push(flag)
  }
  return { banner, smoke, flags }
}

function hut(parent: THREE.Object3D, at: Triple, { materials, low }: Site) {
  const [x, y, z] = at
  const { pillar } = shapesIn(parent, { low })
  // A plinth of its own, whose top is level with y and which reaches 2 down, since the hut stands
  // beside the platform.
  pillar(2.3, 2.1, 2, materials.stone, [x, y - 1, z], 20)
  pillar(2.34, 2.34, 0.12, materials.matt('#7f8a4e'), [x, y - 0.02, z], 20)
  // From here on, places count from the foot of the hut and no longer from the parent.
  const home = shapesIn(shapesIn(parent).group(at), { low })
  home.pillar(1.05, 1.1, 1.75, materials.matt('#bc8150'), [0, 0.83, 0], 16)
  home.pillar(0, 1.52, 1.55, materials.thatch, [0, 2.35, 0], 20)
  home.box([0.58, 1.2, 0.06], materials.wood, [0, 0.55, 1.07])
  home.box([0.35, 0.38, 0.07], materials.navy, [0.7, 1.03, 0.85]).rotation.y = 0.65
  home.pillar(1.09, 1.09, 0.12, materials.cloth, [0, 1.25, 0], 20)
}

/** Two stones of a wall that somebody built long ago, one on the other. */
function ruin(parent: THREE.Object3D, [x, y, z]: Triple, { materials, air }: Site) {
  const { place } = shapesIn(parent)
  const rock = new THREE.Color(air.rock).multiplyScalar(0.9)
  const block = (size: Triple, at: THREE.Vector3) => {
    const stone = new THREE.BoxGeometry(...size, 4, 4, 2)
    // Draws each corner in towards the middle. `at.x` goes into the unevenness, so stones at
    // different places along the trail wear differently.
    reshape(stone, (corner) =>
      corner.multiplyScalar(1 - 0.06 * Math.abs(uneven(3 * corner.x + at.x, 2 * corner.y))),
    )
    // Lighter towards the top: on the tall stone about 0.84 at the foot and 1.06 at the upper
    // edge.
    tint(stone, (colour, corner) => colour.copy(rock).multiplyScalar(0.95 + 0.12 * corner.y))
    return place(cover(stone, 3, at), materials.rock, at.toArray())
  }
  block([1.5, 1.8, 0.45], new THREE.Vector3(x, y + 0.9, z)).rotation.z = 0.08
  // Its underside lies at y + 1.675, so it sinks about 0.12 into the stone below.
  block([1.8, 0.35, 0.5], new THREE.Vector3(x + 0.2, y + 1.85, z)).rotation.z = -0.15
}

function sign(parent: THREE.Object3D, text: string, [x, y, z]: Triple, { materials }: Site) {
  const { box, pillar } = shapesIn(parent)
  // Each sign needs its own material, because the words are in the picture. 512 by 160 has nearly
  // the proportions of the board, 3.6 by 1.12, so letters are not stretched, and white leaves the
  // colours as painted.
  const board = materials.matt('#ffffff', 1, { map: painted(512, 160, signBoard(text)) })
  box([3.6, 1.12, 0.14], board, [x, y + 1.4, z]).castShadow = false
  for (const side of [-1.3, 1.3]) pillar(0.055, 0.07, 1.5, materials.wood, [x + side, y + 0.5, z])
}

/** Beside the sign: before it, the pole would cut its word in two. */
function checkpointBanner(parent: THREE.Object3D, { trail, materials }: Site) {
  const { y } = trail.checkpointSpawn
  // The sign reaches 1.8 to each side of the checkpoint, and the pole is 0.1 thick at its foot, so
  // 1.95 just clears it.
  const x = trail.checkpoint + 1.95
  const { pillar, box } = shapesIn(parent)
  pillar(0.07, 0.1, 2.8, materials.wood, [x, y + 1.4, -1.4])
  const banner = box([0.9, 0.55, 0.05], materials.gold, [x + 0.43, y + 2.5, -1.4])
  banner.userData.moves = true
  return banner
}

function thorns(parent: THREE.Object3D, at: Triple, { materials }: Site) {
  const { box, pillar } = shapesIn(shapesIn(parent).group(at))
  const warning = materials.matt('#f7b044', 0.5, { emissive: '#ad280c', emissiveIntensity: 0.45 })
  box([1, 0.16, 0.75], materials.wood, [0, 0.08, 0])
  box([1.25, 0.025, 1.1], materials.ochre, [0, 0.09, 0])
  // The outer spikes lean towards the middle one, as a positive turn about z tips the top towards
  // -x.
  for (const side of [-1, 0, 1])
    pillar(0, 0.13, 0.55, warning, [0.3 * side, 0.36, 0], 7).rotation.z = 0.25 * side
}

function welcomeHouse(parent: THREE.Object3D, at: Triple, { materials }: Site) {
  const { box, pillar } = shapesIn(shapesIn(parent).group(at))
  const [wall, roof, lamp] = [
    materials.matt('#c89661', 0.9),
    materials.matt('#67543a', 1),
    materials.matt('#ffd98a', 0.5, { emissive: '#ffb347', emissiveIntensity: 0.8 }),
  ]
  box([4, 2.6, 0.3], wall, [0, 1.3, -2])
  // The side walls cover 1 to 2 on either side, which leaves a doorway 2 wide. Their front is at z
  // = 0.8, so the lit windows at 0.82 lie on it.
  for (const side of [-1, 1]) {
    box([1, 2.6, 2.8], wall, [1.5 * side, 1.3, -0.6])
    box([0.42, 0.5, 0.04], lamp, [1.5 * side, 1.5, 0.82])
    box([0.13, 2.35, 0.18], materials.wood, [0.92 * side, 1.17, 1])
  }
  box([1.7, 2.15, 0.04], materials.black, [0, 1.08, -0.18])
  // The peak comes to 3.35 + 0.85 = 4.2. The welcome sign's lower edge is at 3.5 + 1.4 - 0.56 =
  // 4.34, so a higher roof needs a higher sign.
  pillar(0, 3.25, 1.7, roof, [0, 3.35, -0.7], 4).rotation.y = Math.PI / 4
  box([2, 0.16, 0.18], materials.ochre, [0, 2.4, 1])
  box([2, 0.08, 2.6], materials.step, [0, 0.06, 0.6])
}

/** What belongs to the weather and the hour of one kind of trail. */
export function buildThemeProps(parent: THREE.Object3D, site: Site) {
  const { trail, draw, materials, air, low } = site
  const { theme, end, platforms, groundCount } = trail
  const { ball, pillar, box, group, place } = shapesIn(parent, { low })
  if (theme === 'moon') {
    // Fog would swallow stars this far behind the trail, so they are exempt from it.
    const star = materials.matt('#ffffff', 1, { emissive: '#dfe8ff', emissiveIntensity: 1, fog: false })
    for (let i = 0; i < 70; i++) {
      const at: Triple = [draw() * (end + 60) - 25, 9 + 15 * draw(), -35 - 15 * draw()]
      ball(0.045 + 0.04 * draw(), star, at).castShadow = false
    }
  }
  if (theme === 'forest' || theme === 'mist') {
    // Taller ones, whose feet stand among the treetops of the valley.
    for (let x = 1; x < end; x += 7) {
      cocoaTree(parent, [x, -2, -8 - 6 * draw()], 1.3 + 0.7 * draw(), site)
    }
  }
  if (theme === 'river') {
    for (let x = 12; x < end; x += 23) {
      // Shapes of the boat count from the middle of its hull, well below the height of the trail's
      // start.
      const boat = shapesIn(group([x, -3.4, -8]), { low })
      boat.ball(1, materials.wood, [0, 0, 0], [2.2, 0.35, 0.65])
      boat.pillar(0.04, 0.05, 2.7, materials.wood, [0, 1.1, 0])
      // A cone with three sides, pressed nearly flat, makes the sail.
      boat.pillar(0, 0.9, 1.8, materials.cream, [0.5, 1.6, 0], 3).scale.z = 0.08
    }
  }
  // The moon theme comes by here too, so it gets lamps as well as stars.
  if (theme === 'sunset' || theme === 'moon' || theme === 'summit') {
    const lamp = materials.matt('#ffdb8a', 0.3, { emissive: '#ffb33f', emissiveIntensity: 1.2 })
    for (const { a, y } of platforms.slice(0, groundCount)) {
      const x = a + 1.5
      pillar(0.055, 0.08, 2.4, materials.wood, [x, y + 1.2, -2.5])
      ball(0.19, lamp, [x, y + 2.3, -2.5])
      if (theme === 'summit') box([1, 0.55, 0.025], materials.cloth, [x + 0.5, y + 2.2, -2.5])
    }
  }
  if (theme === 'gorge') {
    for (let x = 4; x < end; x += 13) {
      const [high, turn] = [8 + 4 * draw(), 0.12 * (draw() - 0.5)]
      const tower = new THREE.CylinderGeometry(1.3, 2.3, high, 14, 8)
      reshape(tower, (corner) => {
        // Runs from 0 at the foot to 1 at the top. Narrowing starts above 0.8; at the very top the
        // root is √(1 - 0.2 · 3.2) = 0.6, so it never meets a negative number.
        const up = corner.y / high + 0.5
        // Worn round on top, and thinner where the rock is soft.
        const wide = (1 + 0.12 * uneven(0.2 * x, 1.1 * corner.y)) * Math.sqrt(1 - Math.max(0, up - 0.8) * 3.2)
        corner.x *= wide
        corner.z *= wide
        // Uses the narrowed x and z, so it comes after them. The middle of the top rises by 0.5 ·
        // 0.2 = 0.1, and the lift shrinks outwards, which rounds the top.
        corner.y += 0.5 * (1 - Math.hypot(corner.x, corner.z)) * Math.max(0, up - 0.8)
      })
      const stone = new THREE.Color(air.rock)
      tint(tower, (colour, { y }) => colour.copy(stone).multiplyScalar(0.9 + 0.25 * uneven(0, 0.9 * y)))
      // The middle of the tower, not its foot: one 8 high reaches from -3 to 5.
      const at = new THREE.Vector3(x, 1, -11)
      place(cover(tower, 4, at), materials.rock, at.toArray()).rotation.z = turn
    }
  }
}
