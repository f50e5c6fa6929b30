import * as THREE from 'three'
import { clamp } from './trail'

/** The body that guards and workers share, as it stands in its file. It looks along +z and has its left at +x. */
export interface BodyData {
  positions: number[]
  indices: number[]
  /** How much light reaches each corner, from 0 to 1. */
  shades: number[]
  joints: Record<BoneName | 'leye' | 'reye', Triple>
}
type Triple = [x: number, y: number, z: number]

/** Every bone with the one that carries it. */
const SKELETON = {
  hips: null,
  chest: 'hips',
  head: 'chest',
  lthigh: 'hips',
  lshin: 'lthigh',
  lfoot: 'lshin',
  rthigh: 'hips',
  rshin: 'rthigh',
  rfoot: 'rshin',
  larm: 'chest',
  lforearm: 'larm',
  lhand: 'lforearm',
  rarm: 'chest',
  rforearm: 'rarm',
  rhand: 'rforearm',
} as const
export type BoneName = keyof typeof SKELETON
const BONES = Object.keys(SKELETON) as BoneName[]
/** Where each bone stands in a figure's list. */
export const BONE = Object.fromEntries(BONES.map((name, i) => [name, i])) as Record<BoneName, number>

/** Fresh bones in the rest pose, whose axes are the body's. */
export function makeBones(joints: BodyData['joints']): THREE.Bone[] {
  const bones = BONES.map(() => new THREE.Bone())
  for (const [i, name] of BONES.entries()) {
    const parent = SKELETON[name]
    const [x, y, z] = joints[name]
    const [px, py, pz] = parent ? joints[parent] : [0, 0, 0]
    bones[i]!.name = name
    bones[i]!.position.set(x - px, y - py, z - pz)
    if (parent) bones[BONE[parent]]!.add(bones[i]!)
  }
  return bones
}

/** Which bones a corner follows, and how much: at most four, together 1. */
export function followed([x, y, z]: Triple, joints: BodyData['joints']): [bone: BoneName, share: number][] {
  const side = x > 0 ? 'l' : 'r'
  const away = Math.abs(x)
  if (y > 1.57) return [['head', 1]]
  if (away > 0.205 && y > 1.03) {
    const [hx, hy, hz] = joints[`${side}hand`]
    const finger: Triple = [hx + (side === 'l' ? 0.07 : -0.07), hy - 0.02, hz + 0.03]
    return shares(nearest([x, y, z], joints, [`${side}arm`, `${side}forearm`, `${side}hand`], finger, 0.018))
  }
  if (y < 1.01 && !(away < 0.045 && y > 0.82)) {
    const toe: Triple = [joints[`${side}foot`][0], 0.03, 0.16]
    const leg = nearest([x, y, z], joints, [`${side}thigh`, `${side}shin`, `${side}foot`], toe, 0.02)
    if (y > 0.91) leg.push(['hips', (y - 0.91) * leg[0]![1] * 5])
    return shares(leg)
  }
  const up = clamp((y - 1) / 0.4, 0, 1)
  return shares([
    ['hips', 1 - up],
    ['chest', up],
  ])
}

/** The two nearest bones of a limb, the nearest first. */
function nearest(
  place: Triple,
  joints: BodyData['joints'],
  limb: [BoneName, BoneName, BoneName],
  end: Triple,
  soft: number,
) {
  const ends = [joints[limb[1]], joints[limb[2]], end]
  return limb
    .map((bone, i): [BoneName, number] => [bone, (soft + away(place, joints[bone], ends[i]!)) ** -3])
    .sort((a, b) => b[1] - a[1])
    .slice(0, 2)
}

function shares(list: [BoneName, number][]) {
  const sum = list.reduce((total, [, share]) => total + share, 0)
  return list.map(([bone, share]): [BoneName, number] => [bone, share / sum])
}

/** From a place to the line between two others. */
function away(p: Triple, a: Triple, b: Triple) {
  const [dx, dy, dz] = [b[0] - a[0], b[1] - a[1], b[2] - a[2]]
  const along = (p[0] - a[0]) * dx + (p[1] - a[1]) * dy + (p[2] - a[2]) * dz
  const s = clamp(along / (dx * dx + dy * dy + dz * dz || 1), 0, 1)
  return Math.hypot(p[0] - a[0] - dx * s, p[1] - a[1] - dy * s, p[2] - a[2] - dz * s)
}

/** What a body consists of, in the order of its shape's groups. */
export const PARTS = ['skin', 'top', 'trousers', 'boots', 'hair'] as const
export type Part = (typeof PARTS)[number]

/** What covers a place of the body. */
export function partAt(x: number, y: number, z: number): Part {
  const away = Math.abs(x)
  if (y > 1.795 || (y > 1.73 && z < -0.025)) return 'hair'
  if (y < 0.16) return 'boots'
  if (y < 1.035) return 'trousers'
  if (y < 1.575 && (away < 0.235 || (y > 1.34 && away < 0.34))) return 'top'
  return 'skin'
}

/** The bare body that all share: it hangs on its bones, and its colours tell how much light reaches each corner. */
export function makeBody({ positions, indices, shades, joints }: BodyData): THREE.BufferGeometry {
  const whole = new THREE.BufferGeometry()
  whole.setAttribute('position', new THREE.Float32BufferAttribute(positions, 3))
  whole.setIndex(indices)
  whole.computeVertexNormals()
  const normals = whole.attributes.normal!.array
  const placeOf = (corner: number) => positions.slice(corner * 3, corner * 3 + 3) as Triple
  const held = shades.map((_, corner) => followed(placeOf(corner), joints))

  const triangles: Record<Part, number[]> = { skin: [], top: [], trousers: [], boots: [], hair: [] }
  for (let i = 0; i < indices.length; i += 3) {
    const three = indices.slice(i, i + 3)
    const [x, y, z] = [0, 1, 2].map(
      (axis) => three.reduce((sum, corner) => sum + placeOf(corner)[axis]!, 0) / 3,
    )
    triangles[partAt(x!, y!, z!)].push(...three)
  }

  const body = new THREE.BufferGeometry()
  const corners = PARTS.flatMap((part) => triangles[part])
  let start = 0
  for (const [i, part] of PARTS.entries()) {
    body.addGroup(start, triangles[part].length, i)
    start += triangles[part].length
  }
  const attribute = (
    name: string,
    size: number,
    of: (corner: number, i: number) => ArrayLike<number>,
    list: Float32Array | Uint16Array = new Float32Array(corners.length * size),
  ) => {
    for (const [i, corner] of corners.entries()) list.set(of(corner, i), i * size)
    body.setAttribute(name, new THREE.BufferAttribute(list, size))
  }
  attribute('position', 3, placeOf)
  attribute('normal', 3, (corner) => normals.slice(corner * 3, corner * 3 + 3))
  attribute('uv', 2, (corner, i) => {
    const around = (one: number) =>
      Math.atan2(positions[one * 3 + 2]!, positions[one * 3]!) / (2 * Math.PI) + 0.5
    // The cloth begins again at the right side; a triangle across the seam goes on beyond its end.
    const three = corners.slice(i - (i % 3), i - (i % 3) + 3).map(around)
    const isAcross = Math.max(...three) - Math.min(...three) > 0.5
    return [around(corner) + (isAcross && around(corner) < 0.5 ? 1 : 0), positions[corner * 3 + 1]! / 1.85]
  })
  attribute('color', 3, (corner) => Array(3).fill(0.35 + 0.65 * shades[corner]!))
  attribute('skinWeight', 4, (corner) => held[corner]!.map(([, share]) => share))
  const bones = (corner: number) => held[corner]!.map(([bone]) => BONE[bone])
  attribute('skinIndex', 4, bones, new Uint16Array(corners.length * 4))
  return body
}
