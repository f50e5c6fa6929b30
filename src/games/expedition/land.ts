/*
 * Builds the scenery of one farm, from the ground and the rocks to the grass, and hands back its
 * stretches and the shapes that stop the camera. `buildLand` runs the steps in a fixed order and
 * waits on `rest` between the heavy ones. Rocks, hills, camps, leaves and grass all take random
 * numbers from the one `draw`, so moving a step or adding a draw changes everything that comes
 * after it. Smaller things go into the stretch given by their z, while ground, hills, sign, water
 * and plants go straight into the scene. The trail runs towards negative z, so a distance `t`
 * along it lies at z = -t.
 */
import * as THREE from 'three'
import type { Random } from '../../lib/random'
import { painted } from '../adventures/painted'
import { shapesIn, type Triple } from '../adventures/shapes'
import { block, boulder, type Obstacle } from './camera'
import { groundUv, type Materials, sway } from './materials'
import type { Farm } from './mission'
import { AIR } from './palette'
import { clamp, HOUSES, height, type Point, pathX, type Rock, type Round, road, type Tree } from './trail'

export interface Site {
  farm: Farm
  /**
   * Asks for less work: coarser ground and rocks, fewer leaves and tufts, and a sway of 0.
   */
  low: boolean
  /** Its draws keep their order, so that a farm looks the same each time. */
  draw: Random
  materials: Materials
  wind: { value: number }
}

/** What stands still is joined in pieces of this length, so that what lies behind the player is left out. */
const STRETCH = 50

/** All that stands on the farm and never moves, by stretches of the trail, and what of it stops the camera. */
export async function buildLand(scene: THREE.Scene, site: Site, rest: () => Promise<unknown>) {
  const stretches = Array.from({ length: 3 }, () => new THREE.Group())
  scene.add(...stretches)
  // Picks the stretch for a place on the trail: z = -60 gives 1.2 and so the second one. Clamping
  // keeps what stands behind the start in the first stretch and what lies past 150 in the last.
  const at = (z: number) => shapesIn(stretches[clamp(Math.floor(-z / STRETCH), 0, stretches.length - 1)]!)
  const { farm, materials, draw } = site
  // Only the rocks and the floors and roofs of the camps are put in here. The camera is not
  // stopped by houses, the gate or trees through this list.
  const obstacles: Obstacle[] = []

  scene.add(makeGround(site))
  await rest()
  for (const rock of farm.rocks) obstacles.push(addRock(at(rock.z), rock, site))
  await rest()
  addHills(scene, site)
  addStairs(at, site)
  for (const { t, across } of HOUSES) {
    const x = pathX(t, farm.n) + across
    addHouse(at(-t).group([x, height(x, -t, farm.n), -t]), materials)
  }
  // The gate stands at the third point, so a farm must have at least three.
  addGate(at, farm.points[2]!, materials)
  for (const camp of farm.camps) obstacles.push(...addCamp(at(camp.z), camp, site))
  await rest()
  // One picture serves every leaf card. It takes its numbers after the camps and before the leaves
  // are placed; the trunks between use none.
  const leaf = drawLeaves(draw)
  for (const tree of farm.trees) addTrunk(at(tree.z), tree, materials)
  scene.add(makeLeaves(leaf, site))
  await rest()
  scene.add(makeGrass(site))
  await rest()
  if (farm.theme === 'river') addWater(scene, site)
  for (const [i, point] of farm.points.entries()) addPost(at(point.z), point, i, site)
  addSign(scene, site)
  for (const point of farm.points) addSacks(at(point.z), point, materials)
  scene.add(makePods(site))
  await rest()
  return { stretches, obstacles }
}

type Place = (z: number) => ReturnType<typeof shapesIn>
type Shapes = ReturnType<typeof shapesIn>

// ---- Ground and granite

function makeGround({ farm: { n }, low, materials }: Site) {
  // Low quality has 105 × 121 = 12,705 corners in place of 161 × 181 = 29,141.
  const [columns, rows] = low ? [104, 120] : [160, 180]
  const geometry = new THREE.PlaneGeometry(120, 166, columns, rows)
  const { position, uv } = geometry.attributes
  for (let i = 0; i < position!.count; i++) {
    // The plane is made standing, with y from 83 to -83. Here it is laid down: y becomes z, from
    // -147 at the far end to 19 behind the start, and the height of the land takes its place.
    const [x, z] = [position!.getX(i), -64 - position!.getY(i)]
    position!.setXYZ(i, x, height(x, z, n), z)
    uv!.setXY(i, ...groundUv(x, z))
  }
  // The normals have to wait until every corner has its height, because the loop below reads the
  // steepness from them.
  geometry.computeVertexNormals()
  const { normal } = geometry.attributes
  // Three weights per corner, stored as its colour for the ground material: how trodden, how
  // steep, and a constant 1.
  const kinds = new Float32Array(position!.count * 3)
  for (let i = 0; i < position!.count; i++) {
    // Behind the start there is no trail to measure from, so the distance is taken from its first
    // point.
    const away = Math.abs(position!.getX(i) - pathX(Math.max(0, -position!.getZ(i)), n))
    // Fully trodden up to 1.3 from the middle of the path and not at all from 2.2 on. At 1.975
    // this gives 0.25, which the smooth curve below turns into 0.156, so the edge fades without a
    // crease.
    const trodden = clamp((2.2 - away) / 0.9, 0, 1)
    // The steepness is 0 while the normal's y is 0.8 or more. It grows as the slope does: a y of
    // 0.7 gives 0.3.
    kinds.set([trodden * trodden * (3 - 2 * trodden), clamp((0.8 - normal!.getY(i)) * 3, 0, 1), 1], i * 3)
  }
  geometry.setAttribute('color', new THREE.BufferAttribute(kinds, 3))
  const ground = new THREE.Mesh(geometry, materials.ground)
  ground.receiveShadow = true
  return ground
}

/** How far the surface of a rock lies from its middle. */
const bulge = (x: number, y: number, z: number) =>
  1 + 0.055 * Math.sin(11 * x + 4 * y) + 0.03 * Math.cos(13 * z - 5 * y)

function addRock({ place }: Shapes, { x, y, z, r, h }: Rock, { draw, low, materials }: Site): Obstacle {
  const geometry = new THREE.SphereGeometry(1, ...((low ? [28, 20] : [44, 32]) as [number, number]))
  const corners = geometry.attributes.position!
  for (let i = 0; i < corners.count; i++) {
    const [cx, cy, cz] = [corners.getX(i), corners.getY(i), corners.getZ(i)]
    // A corner of the unit sphere is also its direction, so the surface moves straight out or in,
    // by 0.085 at most. The same `bulge` goes to `boulder`, so that the camera meets the shape
    // that is drawn; a change to the formula serves both.
    const far = bulge(cx, cy, cz)
    corners.setXYZ(i, cx * far, cy * far, cz * far)
  }
  geometry.computeVertexNormals()
  // The middle sits low, so the foot is buried and no gap shows on uneven ground. With h = 2 the
  // rock reaches, before its bulges, from 0.9 below y to 1.78 above it.
  const rock = place(geometry, materials.rock, [x, y + 0.22 * h, z])
  rock.scale.set(0.94 * r, 0.67 * h, 0.88 * r)
  rock.rotation.y = 6.2 * draw()
  return boulder(rock, bulge)
}

/** The great hills behind the farm. */
function addHills(scene: THREE.Scene, { draw, materials }: Site) {
  // All nine hills share this sphere and differ only in scale, place and tilt.
  const geometry = new THREE.SphereGeometry(1, 36, 28)
  for (let i = 0; i < 9; i++) {
    const hill = new THREE.Mesh(geometry, materials.rock)
    // They stand left and right in turn, 39 to 71 from the middle, and each lies 8 farther off
    // than the last.
    hill.position.set((i % 2 ? 1 : -1) * (39 + 32 * draw()), 8, -95 - 8 * i)
    // Drawn ahead of the width on purpose of order: moved into the call below, it would take a
    // different number from the sequence and change the hill.
    const tall = 22 + 28 * draw()
    hill.scale.set(16 + 8 * draw(), tall, 18 + 12 * draw())
    hill.rotation.z = (draw() - 0.5) * 0.2
    hill.receiveShadow = true
    scene.add(hill)
  }
}

function addStairs(at: Place, { farm: { n }, materials }: Site) {
  for (let i = 0; i < 32; i++) {
    // The slabs are as long as their spacing, so they lie end to end, from t = 57 to about 99.
    const t = 57 + 1.35 * i
    const slab = at(-t).box([3.3, 0.18, 1.35], materials.rock, [pathX(t, n), road(t) - 0.11, -t])
    // Turns the slab along the path, whose direction is measured over 0.4 around t. A path that
    // shifts 0.04 to the right over that length turns it by about 0.1 to the right.
    slab.rotation.y = -Math.atan2(pathX(t + 0.2, n) - pathX(t - 0.2, n), 0.4)
  }
}

// ---- What people have built

function addHouse(house: THREE.Group, { rock, ochre, black, wood, roof }: Materials) {
  const { box, group } = shapesIn(house)
  box([6, 0.55, 5], rock, [0, 0.2, 0])
  box([5.3, 3.1, 4.4], ochre, [0, 1.9, 0])
  // Set slightly in front of the wall, whose face lies at 2.2. In the same plane the two surfaces
  // would flicker.
  box([0.95, 2.2, 0.03], black, [0, 1.35, 2.22])
  for (const side of [-1, 1]) {
    box([0.8, 1, 0.05], wood, [1.7 * side, 2, 2.24])
    box([0.04, 1, 0.08], ochre, [1.7 * side, 2, 2.29])
    // Each half of the roof is a tilted group, so its tiles and ribs are placed as if it were
    // flat. The sign of `side` makes both halves fall outwards from the ridge.
    const slope = group([1.45 * side, 3.85, 0])
    slope.rotation.z = -0.28 * side
    const tiles = shapesIn(slope)
    tiles.box([3.3, 0.13, 5.3], roof, [0, 0, 0])
    for (let i = 0; i < 12; i++) tiles.box([0.035, 0.06, 5.3], roof, [(i - 5.5) * 0.24, 0.09, 0])
  }
  // Five steps that rise by 0.15 and move 0.3 closer to the door each time, from z = 3.9 to 2.7.
  for (let i = 0; i < 5; i++) box([0.7, 0.15, 1], rock, [0, 0.15 * i - 0.12, 3.9 - 0.3 * i])
}

function addGate(at: Place, { x, y, z }: Point, { rock, wood, matt }: Materials) {
  const { box } = at(z)
  // The posts leave about 4.1 free between them for the trail to pass.
  for (const side of [-2.4, 2.4]) {
    box([0.7, 3, 0.8], rock, [x + side, y + 1.5, z])
    box([0.95, 0.2, 1], rock, [x + side, y + 3, z])
  }
  box([5.8, 0.45, 0.75], wood, [x, y + 3.2, z])
  for (let i = 0; i < 4; i++) {
    // The four panels hang at -1.2, -0.4, 0.4 and 1.2 from the middle, in two colours by turns.
    box([0.5, 0.6, 0.04], matt(i % 2 ? '#a0906c' : '#3d5546'), [x + (i - 1.5) * 0.8, y + 2.6, z])
  }
}

function addCamp({ group }: Shapes, { x, z }: Round, { farm, draw, materials }: Site): Obstacle[] {
  const { rock, wood, ochre, roof, gold } = materials
  const camp = group([x, height(x, z, farm.n), z])
  const { box, pillar, place } = shapesIn(camp)
  const floor = box([3.9, 0.2, 3.7], rock, [0, 0.08, 0])
  box([3.65, 2.3, 0.17], wood, [0, 1.25, -1.7])
  for (const side of [-1.7, 1.7]) {
    box([0.17, 2.5, 3.35], wood, [side, 1.32, 0])
    for (const end of [-1.65, 1.65]) pillar(0.055, 0.075, 2.6, wood, [side, 1.3, end], 10)
  }
  const cover = box([4.3, 0.11, 4.2], roof, [0, 2.7, 0])
  cover.rotation.z = 0.08
  // The ribs are made inside the roof and so share its tilt without a rotation of their own.
  const ribs = shapesIn(cover)
  for (let i = 0; i < 18; i++) ribs.box([0.025, 0.035, 4.15], roof, [(i - 8.5) * 0.225, 0.07, 0])
  box([0.9, 0.7, 0.8], ochre, [-0.8, 0.5, 0.1])
  box([0.7, 0.5, 0.7], wood, [0.5, 0.35, -0.8])
  box([1.7, 0.08, 1], wood, [0, 0.65, 3.1])
  for (const side of [-0.7, 0.7]) {
    for (const end of [2.7, 3.5]) pillar(0.03, 0.04, 0.65, wood, [side, 0.3, end], 10)
  }
  const bean = new THREE.SphereGeometry(0.045, 6, 5)
  // Two draws for each bean, 68 for a camp. Another number of beans would shift the leaves and the
  // grass that are drawn later.
  for (let i = 0; i < 34; i++) {
    const one = place(bean, ochre, [(draw() - 0.5) * 1.5, 0.72, 3.1 + (draw() - 0.5) * 0.8])
    one.scale.set(1, 0.5, 1.5)
    // The shadow of something this small would hardly show, yet each bean would have to be drawn
    // once more for it.
    one.castShadow = false
  }
  box([0.4, 0.3, 0.05], gold, [1, 1.6, 1.76])
  // Walls, posts and table are left out, so only the floor and the roof hold the camera back.
  return [block(floor), block(cover)]
}

function addPost({ group }: Shapes, { x, y, z }: Point, i: number, { farm, materials }: Site) {
  const { box, pillar } = shapesIn(group([x + 1.5, y, z]))
  pillar(0.045, 0.07, 1.5, materials.wood, [0, 0.75, 0], 10)
  box([0.6, 0.43, 0.05], materials.wood, [0, 1.3, 0])
  if (i === 1) box([0.32, 0.3, 0.16], materials.matt('#6f6043'), [0, 0.2, 0])
  if (!AIR[farm.theme].hasLamps) return
  // The lamp glows by its own emissive colour. No light is added to the scene, so it does not
  // brighten what stands near it.
  const light = materials.matt('#ead29b', { emissive: '#edb45d', emissiveIntensity: 1.2 })
  box([0.16, 0.25, 0.16], light, [0, 1.65, 0])
}

/** The farm's name beside the start. */
function addSign(scene: THREE.Scene, { farm, materials }: Site) {
  const sign = new THREE.Group()
  sign.position.set(3.2, height(3.2, -2, farm.n), -2)
  scene.add(sign)
  const { box, pillar } = shapesIn(sign)
  const board = painted(1024, 256, (pen) => {
    pen.fillStyle = '#3c4537'
    pen.fillRect(0, 0, 1024, 256)
    pen.strokeStyle = '#a69b77'
    pen.lineWidth = 10
    pen.strokeRect(7, 7, 1010, 242)
    pen.fillStyle = '#e6d5b0'
    pen.textAlign = 'center'
    pen.font = 'bold 55px Georgia'
    // The last argument is the greatest width: a long farm name is narrowed to 960 pixels and
    // stays inside the frame.
    pen.fillText(farm.name, 512, 116, 960)
    pen.font = '24px sans-serif'
    pen.fillText('TAVRO · DEZIV EREROVIVU', 512, 184)
  })
  // The material's colour is multiplied with the picture, so white leaves the painted colours as
  // they are.
  box([3.7, 0.93, 0.09], materials.matt('#ffffff', { map: board }), [0, 1.8, 0])
  for (const side of [-1.5, 1.5]) pillar(0.045, 0.065, 1.5, materials.wood, [side, 0.6, 0], 10)
}

function addSacks({ place }: Shapes, { x, y, z }: Point, { sack }: Materials) {
  for (let i = 0; i < 4; i++) {
    // Two rows of two: i = 3 stands 3.7 to the side and 1.45 behind the point. The sacks of a row
    // lean opposite ways.
    const at: Triple = [x + 3.3 + 0.4 * (i % 2), y + 0.4, z - 1 - 0.45 * Math.floor(i / 2)]
    place(new THREE.CapsuleGeometry(0.21, 0.35, 6, 14), sack, at).rotation.z = ((i % 2) - 0.5) * 0.15
  }
}

function addWater(scene: THREE.Scene, { farm: { n }, materials }: Site) {
  const water = materials.matt('#466e6b', { metalness: 0.35, roughness: 0.25 })
  const strips = new THREE.Group()
  // A strip is 4.5 long and the next begins 4 farther on. The overlap of 0.5 covers the joints
  // where the height or the bend changes.
  for (let t = 0; t <= 144; t += 4) {
    const x = pathX(t, n) - 31
    const strip = new THREE.Mesh(new THREE.PlaneGeometry(8, 4.5).rotateX(-Math.PI / 2), water)
    // Each strip is level and lies 0.03 above the ground at its own middle, so that it does not
    // flicker against the land.
    strip.position.set(x, height(x, -t, n) + 0.03, -t)
    strip.receiveShadow = true
    strips.add(strip)
  }
  scene.add(strips)
}

// ---- What grows

function addTrunk({ pillar }: Shapes, { x, y, z, scale: s }: Tree, { wood }: Materials) {
  pillar(0.1 * s, 0.29 * s, 6 * s, wood, [x, y + 3 * s, z], 10).rotation.z = 0.04
  // Three branches about a third of a turn apart. Sine and cosine of the same angle set both the
  // place and the lean, so each one leans away from the trunk.
  for (const a of [0, 2.1, 4.2]) {
    const at: Triple = [x + 0.6 * Math.sin(a), y + 4.3 * s, z + 0.6 * Math.cos(a)]
    pillar(0.045, 0.11, 2.7 * s, wood, at, 6).rotation.set(0.7 * Math.cos(a), 0, -0.7 * Math.sin(a))
  }
}

const drawLeaves = (draw: Random) =>
  painted(256, 256, (pen) => {
    for (let i = 0; i < 38; i++) {
      // Without the saved state the shift and the turn of one leaf would carry over to the next.
      pen.save()
      pen.translate(20 + 216 * draw(), 20 + 216 * draw())
      pen.rotate(6.28 * draw())
      const shade = 80 + Math.floor(70 * draw())
      pen.fillStyle = `rgb(${Math.floor(0.66 * shade)} ${shade} ${Math.floor(0.45 * shade)})`
      pen.beginPath()
      pen.ellipse(0, 0, 5 + 5 * draw(), 14 + 9 * draw(), 0, 0, 7)
      pen.fill()
      pen.strokeStyle = '#9baf6944'
      pen.beginPath()
      pen.moveTo(0, -17)
      pen.lineTo(0, 17)
      pen.stroke()
      pen.restore()
    }
  })

function makeLeaves(map: THREE.Texture, { farm, low, draw, materials, wind }: Site) {
  const each = low ? 36 : 65
  // The alpha test drops the empty parts of a card outright, so the cards need no sorting from
  // back to front. Both sides are drawn because the cards are turned at random.
  const material = materials.matt('#c5d0b0', { map, alphaTest: 0.4, side: THREE.DoubleSide })
  sway(material, low ? 0 : 0.09, wind)
  // A single instanced mesh draws the leaves of all trees in one go. It needs the full number
  // beforehand, and the loops below fill every slot.
  const leaves = new THREE.InstancedMesh(
    new THREE.PlaneGeometry(1.8, 1.8),
    material,
    farm.trees.length * each,
  )
  const card = new THREE.Object3D()
  farm.trees.forEach(({ x, y, z, scale: s }, tree) => {
    for (let i = 0; i < each; i++) {
      const a = 6.28 * draw()
      // The square root spreads the cards evenly over the circle; without it they would crowd in
      // the middle. A draw of 0.25 lands at half the radius, 1.2 for a tree of scale 1.
      const r = Math.sqrt(draw()) * 2.4 * s
      card.rotation.set(2 * draw(), 6.28 * draw(), 2 * draw())
      // Cards farther out hang lower, by 0.41 at a radius of 2.4, which rounds the crown.
      card.position.set(x + r * Math.cos(a), y + (5.5 + 1.3 * draw()) * s - 0.17 * r, z + r * Math.sin(a))
      card.scale.setScalar(s)
      // The helper is not part of the scene, so its matrix has to be refreshed by hand before it
      // is copied into the slot. One helper is enough for all cards.
      card.updateMatrix()
      leaves.setMatrixAt(tree * each + i, card.matrix)
    }
  })
  leaves.castShadow = leaves.receiveShadow = true
  return leaves
}

function makePods({ farm, materials }: Site) {
  const pod = new THREE.Object3D()
  pod.scale.set(0.7, 1.8, 0.7)
  // Three pods for each tree, at slots tree * 3 to tree * 3 + 2. Their places follow from i alone
  // and use no draws, so they do not disturb the sequence.
  const pods = new THREE.InstancedMesh(
    new THREE.SphereGeometry(0.11, 10, 8),
    materials.matt('#b38a40'),
    farm.trees.length * 3,
  )
  farm.trees.forEach(({ x, y, z }, tree) => {
    for (let i = 0; i < 3; i++) {
      pod.position.set(x + 0.2 * Math.sin(2 * i), y + 1.1 + 0.4 * i, z + 0.2 * Math.cos(2 * i))
      pod.updateMatrix()
      pods.setMatrixAt(tree * 3 + i, pod.matrix)
    }
  })
  pods.receiveShadow = true
  return pods
}

function makeGrass({ farm: { n, rocks }, low, draw, materials, wind }: Site) {
  const most = low ? 4500 : 10_000
  const material = materials.matt('#7b8655', { side: THREE.DoubleSide })
  sway(material, low ? 0 : 0.14, wind)
  // Every tuft shares this one shape. Its five draws are taken here, before the first spot is
  // tried.
  const grass = new THREE.InstancedMesh(makeTuft(draw), material, most)
  const tuft = new THREE.Object3D()
  const colour = new THREE.Color()
  let grown = 0
  // Spots on the path or in a rock are refused, so more tries than tufts are needed. The limit of
  // three times as many ends the loop even where little can grow.
  for (let tries = 0; tries < most * 3 && grown < most; tries++) {
    const z = 12 - 153 * draw()
    const middle = pathX(Math.max(0, -z), n)
    const x = middle + (draw() - 0.5) * 36
    // Keeps the trail clear for 2 on either side. A refused spot has already used up its two
    // draws.
    if (Math.abs(x - middle) < 2) continue
    if (rocks.some((rock) => (x - rock.x) ** 2 + (z - rock.z) ** 2 < rock.r ** 2)) continue
    tuft.rotation.set((draw() - 0.5) * 0.3, 6.28 * draw(), (draw() - 0.5) * 0.3)
    tuft.position.set(x, height(x, z, n) + 0.15, z)
    tuft.scale.set(1, 0.5 + draw(), 1)
    tuft.updateMatrix()
    grass.setMatrixAt(grown, tuft.matrix)
    // Each tuft gets its own shade of green, which is multiplied with the colour of the material.
    grass.setColorAt(grown, colour.setHSL(0.19 + 0.08 * draw(), 0.23, 0.32 + 0.13 * draw()))
    grown++
  }
  // The mesh has room for `most` tufts. If fewer have grown, the slots left over must not be
  // drawn.
  grass.count = grown
  grass.receiveShadow = true
  return grass
}

/** Five blades. */
function makeTuft(draw: Random) {
  const corners: number[] = []
  for (let i = 0; i < 5; i++) {
    const x = 0.1 * Math.cos(0.4 * Math.PI * i)
    const z = 0.1 * Math.sin(0.4 * Math.PI * i)
    // A blade is one triangle: a foot 0.07 wide and a tip that leans to one side, 0.35 to 0.65
    // high. It has no thickness, which is why the grass material shows both sides.
    corners.push(x - 0.035, 0, z, x + 0.035, 0, z, x + 0.08, 0.35 + 0.3 * draw(), z + 0.04)
  }
  const geometry = new THREE.BufferGeometry()
  geometry.setAttribute('position', new THREE.Float32BufferAttribute(corners, 3))
  geometry.computeVertexNormals()
  return geometry
}
