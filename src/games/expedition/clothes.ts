/*
 * Turns a bare body into one clothed geometry that moves with its bones, for a guard or a farmer.
 * Corners of the body and of separately built pieces such as hat, helmet and eyes are collected in
 * one `Sewing`, a list for each stuff, and `finish` writes these lists out one after the other.
 * `STUFFS` sets that order, and `makeStuffs` returns its materials in the same one, so group 0 of
 * the geometry meets the skin material; changing one side alone would mix up the stuffs.
 */
import * as THREE from 'three'
import { painted } from '../adventures/painted'
import { shapesIn } from '../adventures/shapes'
import { BONE, type BodyData, type BoneName, PARTS, type Part } from './body'

export type Role = 'enemy' | 'farmer'

const STUFFS = ['skin', 'cloth', 'matt', 'metal'] as const
type Stuff = (typeof STUFFS)[number]

/** What a body and its clothes are made of; each corner brings its own colour. */
export function makeStuffs() {
  const skin = painted(256, 256, (pen) => {
    fill(pen, '#e1c7b3')
    for (let i = 0; i < 9000; i++) {
      // Arithmetic on `i` takes the place of chance, so the picture comes out the same each time.
      // `v` runs from 135 to 229, and red stays above green and blue, which keeps the specks warm.
      const v = 135 + ((29 * i) % 95)
      pen.fillStyle = `rgb(${v} ${v - 12} ${v - 22} / 0.14)`
      pen.fillRect((31 * i) % 256, (47 * i) % 256, 1, 1)
    }
  })
  const weave = painted(
    256,
    256,
    (pen) => {
      fill(pen, '#b2aea4')
      for (let i = 0; i < 18_000; i++) {
        pen.fillStyle = i % 2 ? '#a8a292' : '#c7c1b6'
        pen.fillRect((17 * i) % 256, (37 * i) % 256, 1, 1)
      }
      pen.fillStyle = '#53595418'
      for (let x = 0; x < 256; x += 4) pen.fillRect(x, 0, 1, 256)
    },
    8,
  )
  // With `vertexColors` the renderer multiplies the picture by the corner's colour, which is how
  // one cloth material serves both a red top and a green one.
  const made = (roughness: number, more: THREE.MeshStandardMaterialParameters) =>
    new THREE.MeshStandardMaterial({ vertexColors: true, roughness, ...more })
  const stuffs: Record<Stuff, THREE.Material> = {
    skin: made(0.65, { map: skin, bumpMap: skin, bumpScale: 0.002 }),
    cloth: made(0.8, { map: weave, bumpMap: weave, bumpScale: 0.012 }),
    matt: made(0.8, {}),
    metal: made(0.32, { metalness: 0.8 }),
  }
  return STUFFS.map((stuff) => stuffs[stuff])
}

/** What a picture adds to a colour, seen from afar. */
const TONES: Record<Stuff, string> = { skin: '#dcc3b0', cloth: '#b2aea4', matt: '#fff', metal: '#fff' }

function fill(pen: CanvasRenderingContext2D, colour: string) {
  pen.fillStyle = colour
  pen.fillRect(0, 0, 256, 256)
}

const SKIN = '#875638'
const HAIR = '#17130f'
const CLOTHES: Record<Role, Record<Part, [Stuff, string]>> = {
  enemy: {
    skin: ['skin', SKIN],
    top: ['cloth', '#721f25'],
    trousers: ['cloth', '#202523'],
    boots: ['matt', '#252822'],
    hair: ['matt', HAIR],
  },
  farmer: {
    skin: ['skin', SKIN],
    top: ['cloth', '#708052'],
    trousers: ['cloth', '#81745a'],
    boots: ['matt', '#252822'],
    hair: ['matt', HAIR],
  },
}

/** A body with all that it wears as one shape, so that a person costs the phone four calls and not forty. */
export function dress(
  body: THREE.BufferGeometry,
  joints: BodyData['joints'],
  role: Role,
  low: boolean,
): THREE.BufferGeometry {
  const sewing = startSewing()
  sewBody(sewing, body, role)
  // The group sits at the joint, so the positions that a builder gives its shapes count from that
  // bone and not from the floor.
  const wear = (bone: BoneName, build: (on: ReturnType<typeof shapesIn>, wear: typeof worn) => void) => {
    const group = new THREE.Group()
    group.position.set(...joints[bone])
    build(shapesIn(group), worn)
    sewOn(sewing, group, BONE[bone])
  }
  for (const side of ['l', 'r'] as const) wear('head', (on, of) => addEye(on, of, joints, side))
  if (role === 'farmer') wear('head', addStrawHat)
  else {
    wear('chest', addArmour)
    wear('head', addHelmet)
    for (const shin of ['lshin', 'rshin'] as const) {
      wear(shin, ({ place }, of) => place(plate(0.1, 0.13, 0.02), of('cloth', ARMOUR), [0, 0.025, 0.065]))
    }
    wear('larm', ({ pillar }, of) => {
      pillar(0.05, 0.05, 0.055, of('matt', '#7d2425'), [0.02, -0.08, 0], 16).rotation.z = -0.7
    })
  }
  return finish(sewing, low)
}

const ARMOUR = '#191f20'

/**
 * Serves as a label, not for drawing: `sewOn` reads the stuff from its `name` and the colour from
 * its `color`.
 */
const worn = (stuff: Stuff, color: string) => {
  const material = new THREE.MeshStandardMaterial({ color })
  material.name = stuff
  return material
}
type Shapes = ReturnType<typeof shapesIn>
type Of = typeof worn

function addEye({ ball, box }: Shapes, of: Of, joints: BodyData['joints'], side: 'l' | 'r') {
  const [ex, ey, ez] = joints[`${side}eye`]
  const [hx, hy, hz] = joints.head
  // The eye joints count from the body's origin, while the group already stands at the head joint;
  // without the subtraction the head's position would be added twice.
  const [x, y, z] = [ex - hx, ey - hy, ez - hz]
  ball(0.013, of('matt', '#ddd2b9'), [x, y, z])
  // Reaches 0.011 + 0.006 = 0.017 forward, past the white's 0.013; much further back it would
  // vanish inside.
  ball(0.006, of('matt', '#201c16'), [x, y, z + 0.011])
  box([0.04, 0.006, 0.012], of('matt', HAIR), [x, y + 0.029, z - 0.004])
}

function addStrawHat({ pillar }: Shapes, of: Of) {
  const straw = of('cloth', '#a69159')
  pillar(0.16, 0.19, 0.025, straw, [0, 0.125, 0], 24)
  pillar(0.09, 0.12, 0.11, straw, [0, 0.18, -0.01], 20)
}

function addArmour({ place, box }: Shapes, of: Of) {
  const armour = of('cloth', ARMOUR)
  place(plate(0.3, 0.32, 0.035), armour, [0, -0.07, 0.12])
  for (const x of [-0.1, 0, 0.1]) {
    place(plate(0.075, 0.1, 0.045), armour, [x, -0.18, 0.15])
    box([0.04, 0.008, 0.008], of('metal', '#384345'), [x, -0.145, 0.205])
  }
  for (const x of [-0.14, 0.14]) box([0.025, 0.34, 0.025], armour, [x, -0.03, 0.11])
}

function addHelmet({ place }: Shapes, of: Of) {
  const cap = new THREE.SphereGeometry(0.135, 24, 16, 0, Math.PI * 2, 0, 0.56 * Math.PI)
  const helmet = place(cap, of('cloth', ARMOUR), [0, 0.065, -0.025])
  helmet.scale.z = 1.12
  // Pushed back a little, so that the eyes are seen.
  helmet.rotation.x = -0.25
}

/** A flat piece with round corners and edges, from its back face on. */
function plate(width: number, height: number, depth: number) {
  // The corner radius is fixed, so width and height must be at least 0.05 or the outline crosses
  // itself. The bevel comes on top: a plate 0.1 wide and 0.02 deep ends up 0.112 wide and 0.032
  // deep.
  const [x, y, r] = [width / 2, height / 2, 0.025]
  const outline = new THREE.Shape()
  outline.moveTo(-x + r, -y)
  outline.lineTo(x - r, -y).quadraticCurveTo(x, -y, x, -y + r)
  outline.lineTo(x, y - r).quadraticCurveTo(x, y, x - r, y)
  outline.lineTo(-x + r, y).quadraticCurveTo(-x, y, -x, y - r)
  outline.lineTo(-x, -y + r).quadraticCurveTo(-x, -y, -x + r, -y)
  return new THREE.ExtrudeGeometry(outline, {
    depth,
    steps: 1,
    curveSegments: 3,
    bevelSize: 0.006,
    bevelThickness: 0.006,
    bevelSegments: 2,
  })
}

// ---- Sewing all of it together

interface Corner {
  place: ArrayLike<number>
  normal: ArrayLike<number>
  uv: ArrayLike<number>
  colour: THREE.Color
  /**
   * At most four, because `finish` reserves four slots for a corner; a fifth would run into the
   * next corner's.
   */
  bones: [bone: number, share: number][]
}
type Sewing = Record<Stuff, Corner[]>

const startSewing = (): Sewing => ({ skin: [], cloth: [], matt: [], metal: [] })

function sewBody(sewing: Sewing, { attributes, groups }: THREE.BufferGeometry, role: Role) {
  const at = (name: string, i: number) => {
    const { array, itemSize } = attributes[name] as THREE.BufferAttribute
    // A plain array on purpose: `map` on a typed array gives numbers again, so the pairs of bone
    // and share built below would be lost.
    return Array.from(array.slice(i * itemSize, (i + 1) * itemSize))
  }
  // `start` and `count` are taken as corner numbers directly, so the body has to come without an
  // index.
  for (const { start, count, materialIndex } of groups) {
    const [stuff, colour] = CLOTHES[role][PARTS[materialIndex!]!]
    for (let i = start; i < start + count; i++) {
      const shares = at('skinWeight', i)
      sewing[stuff].push({
        place: at('position', i),
        normal: at('normal', i),
        uv: at('uv', i),
        colour: new THREE.Color(colour).multiplyScalar(at('color', i)[0]!),
        bones: at('skinIndex', i).map((bone, n) => [bone, shares[n]!]),
      })
    }
  }
}

/** Fixes what a group holds to one bone. */
function sewOn(sewing: Sewing, group: THREE.Group, bone: number) {
  // The group hangs in no scene that would do this, and the matrices read below would otherwise
  // lack the joint's position and the parts' own turns and scales.
  group.updateMatrixWorld(true)
  group.traverse((part) => {
    if (!(part instanceof THREE.Mesh)) return
    const shape: THREE.BufferGeometry = part.geometry
    // Three corners for each triangle are needed, hence no index. `toNonIndexed` makes a copy, but
    // a shape that has no index is moved itself, so two parts must not share one: it would be
    // moved twice.
    const geometry = (shape.index ? shape.toNonIndexed() : shape).applyMatrix4(part.matrixWorld)
    const { position, normal, uv } = geometry.attributes as Record<
      'position' | 'normal' | 'uv',
      THREE.BufferAttribute
    >
    for (let i = 0; i < position!.count; i++) {
      sewing[part.material.name as Stuff].push({
        place: [position.getX(i), position.getY(i), position.getZ(i)],
        normal: [normal.getX(i), normal.getY(i), normal.getZ(i)],
        uv: [uv.getX(i) * 0.25, uv.getY(i) * 0.25],
        colour: part.material.color,
        bones: [[bone, 1]],
      })
    }
  })
}

/** `whole` is one piece without pictures, whose middle tone the corners take over. */
function finish(sewing: Sewing, whole: boolean) {
  const geometry = new THREE.BufferGeometry()
  const corners = STUFFS.flatMap((stuff) => sewing[stuff])
  let start = 0
  for (const [i, stuff] of STUFFS.entries()) {
    const count = sewing[stuff].length
    if (!whole) geometry.addGroup(start, count, i)
    const tone = new THREE.Color(TONES[stuff])
    // The clone matters: corners sewn from one piece share a single colour object, and multiplying
    // that in place would darken it again with each corner.
    if (whole) for (const corner of sewing[stuff]) corner.colour = corner.colour.clone().multiply(tone)
    start += count
  }
  const fill = (size: number, of: (corner: Corner) => ArrayLike<number>) => {
    const list = new Float32Array(corners.length * size)
    corners.forEach((corner, i) => void list.set(of(corner), i * size))
    return new THREE.BufferAttribute(list, size)
  }
  geometry.setAttribute(
    'position',
    fill(3, ({ place }) => place),
  )
  geometry.setAttribute(
    'normal',
    fill(3, ({ normal }) => normal),
  )
  geometry.setAttribute(
    'uv',
    fill(2, ({ uv }) => uv),
  )
  geometry.setAttribute(
    'color',
    fill(3, ({ colour }) => colour.toArray()),
  )
  geometry.setAttribute(
    'skinWeight',
    fill(4, ({ bones }) => bones.map(([, share]) => share)),
  )
  // A sewn-on corner names one bone and fills one slot of four. The others stay 0, which does no
  // harm because their shares are 0 as well.
  const bones = new Uint16Array(corners.length * 4)
  corners.forEach(
    (corner, i) =>
      void bones.set(
        corner.bones.map(([bone]) => bone),
        i * 4,
      ),
  )
  geometry.setAttribute('skinIndex', new THREE.BufferAttribute(bones, 4))
  return geometry
}
