import { seeded } from '../../lib/random'

/**
 * The ten trails and how somebody walks on them. Metres, y up; every trail begins at the origin and climbs towards
 * negative z, so a place's distance along the trail is −z, from 0 to 145.
 */
export const COUNT = 10

export type Theme = 'day' | 'forest' | 'river' | 'mist' | 'sunset' | 'night' | 'gorge' | 'dawn'

const THEMES: Theme[] = [
  'day',
  'forest',
  'river',
  'mist',
  'sunset',
  'forest',
  'night',
  'gorge',
  'mist',
  'dawn',
]

export interface Point {
  x: number
  y: number
  z: number
}
/** What a walker cannot enter: a circle on the ground. */
export interface Round {
  x: number
  z: number
  r: number
}
export interface Rock extends Point, Round {
  h: number
}
export interface Tree extends Point, Round {
  scale: number
}

export interface Trail {
  n: number
  theme: Theme
  points: Point[]
  rocks: Rock[]
  trees: Tree[]
  houses: Round[]
  spawn: Point
}

/** Somebody on their feet. */
export interface Mover extends Point {
  vx: number
  vy: number
  vz: number
  /** 0 faces along +z. */
  yaw: number
  /** Seconds since the walk began. */
  t: number
  grounded: boolean
}

/** Which way the walker is asked to go: forward is where the camera looks, and its yaw 0 looks up the trail. */
export interface WalkInput {
  forward?: number
  side?: number
  cameraYaw?: number
  run?: boolean
  jump?: boolean
}

export const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value))

/** Where the middle of the trail lies across, at a distance along it. */
export function pathX(t: number, n = 0) {
  const phase = 0.43 * n
  return 8 * Math.sin(0.052 * t + phase) + 2 * Math.sin(0.105 * t) - 8 * Math.sin(phase)
}

/** The height of the road: a ramp, with a stair in its middle. */
export function road(t: number) {
  const along = clamp(t, 0, 145)
  if (along > 57 && along < 100) return 6.88 + 0.145 * Math.floor((along - 57) / 1.35)
  return 0.115 * along + 0.6 * Math.sin(0.045 * along)
}

/** The height of the ground: the flat road, and the hills into which it blends on both sides. */
export function height(x: number, z: number, n = 0) {
  const along = clamp(-z, 0, 145)
  const level = road(along)
  const blend = clamp((Math.abs(x - pathX(along, n)) - 1.6) / 3, 0, 1)
  if (!blend) return level
  const hills =
    1.2 * Math.sin(0.14 * x + 0.035 * z) +
    0.7 * Math.cos(0.075 * z + 0.04 * x) +
    0.2 * Math.sin(0.34 * x - 0.11 * z)
  return level * (1 - blend) + (level + hills) * blend
}

export const onGround = (x: number, z: number, n: number): Point => ({ x, y: height(x, z, n), z })

/** The same number always gives the same trail: the draws keep their order. */
export function trail(number: number): Trail {
  const n = clamp(Math.trunc(number) || 0, 0, COUNT - 1)
  const random = seeded(397 + 87 * n)
  const beside = (t: number, across: number, i: number) =>
    onGround(pathX(t, n) + (i % 2 ? across : -across), -t, n)

  const rocks = Array.from({ length: 40 }, (_, i): Rock => {
    const place = beside(8 + 3.4 * i, 5 + 10 * random(), i)
    return { ...place, r: 2 + 3.3 * random(), h: 4 + 8 * random() }
  })

  const trees: Tree[] = []
  for (let i = 0; i < (THEMES[n] === 'forest' ? 115 : 75); i++) {
    const place = beside(143 * random(), 3.7 + 24 * random(), i)
    if (rocks.some((rock) => apart(place, rock) < rock.r + 1)) continue
    trees.push({ ...place, r: 0.28, scale: 0.8 + 0.8 * random() })
  }

  return {
    n,
    theme: THEMES[n]!,
    points: [25, 65, 124].map((t) => onGround(pathX(t, n), -t, n)),
    rocks,
    trees,
    houses: HOUSES.map(({ t, across }) => ({ x: pathX(t, n) + across, z: -t, r: 3.1 })),
    spawn: onGround(0, 2, n),
  }
}

/** The village at the end of every trail. */
export const HOUSES = [
  { t: 119, across: -8 },
  { t: 128, across: 8 },
  { t: 137, across: 0 },
]

/** How far two places lie apart on the map. */
export const apart = (a: { x: number; z: number }, b: { x: number; z: number }) =>
  Math.hypot(a.x - b.x, a.z - b.z)

/** Out of a circle, along the line from its middle. Whether the place lay in it. */
export function pushOut(place: { x: number; z: number }, { x, z, r }: Round, room: number) {
  const distance = apart(place, { x, z })
  if (distance >= r + room) return false
  const [dx, dz] = distance ? [(place.x - x) / distance, (place.z - z) / distance] : [0, 1]
  place.x = x + dx * (r + room)
  place.z = z + dz * (r + room)
  return true
}

/** Moves a walker by one step of time. Whether it jumped. */
export function walk(walker: Mover, input: WalkInput, dt: number, n: number, obstacles: Iterable<Round>) {
  walker.t += dt
  let forward = clamp(input.forward ?? 0, -1, 1)
  let side = clamp(input.side ?? 0, -1, 1)
  const length = Math.max(1, Math.hypot(forward, side))
  forward /= length
  side /= length
  const [sin, cos] = [Math.sin(input.cameraYaw ?? 0), Math.cos(input.cameraYaw ?? 0)]
  const speed = input.run ? 5.6 : 3.3
  const follow = 1 - Math.exp(-12 * dt)
  walker.vx += ((side * cos - forward * sin) * speed - walker.vx) * follow
  walker.vz += ((-forward * cos - side * sin) * speed - walker.vz) * follow

  const jumps = Boolean(input.jump && walker.grounded)
  if (jumps) {
    walker.vy = 6.2
    walker.grounded = false
  }

  const next = { x: clamp(walker.x + walker.vx * dt, -55, 55), z: clamp(walker.z + walker.vz * dt, -142, 14) }
  if (walker.grounded && isTooSteep(next.x, next.z, n, walker.y)) {
    next.x = walker.x
    next.z = walker.z
    walker.vx = walker.vz = 0
  }
  for (const obstacle of obstacles) {
    if (!pushOut(next, obstacle, 0.31)) continue
    walker.vx *= 0.3
    walker.vz *= 0.3
  }
  walker.x = next.x
  walker.z = next.z

  walker.vy -= 18 * dt
  walker.y += walker.vy * dt
  const ground = height(walker.x, walker.z, n)
  walker.grounded = walker.y <= ground + 0.015
  if (walker.grounded) {
    walker.y = ground
    walker.vy = 0
  }

  if (Math.hypot(walker.vx, walker.vz) > 0.15) {
    const turn = Math.atan2(walker.vx, walker.vz) - walker.yaw
    walker.yaw += Math.atan2(Math.sin(turn), Math.cos(turn)) * Math.min(1, 12 * dt)
  }
  return jumps
}

/** Whether the ground there is a step or a slope that nobody on foot takes, seen from a height. */
export function isTooSteep(x: number, z: number, n: number, from: number) {
  const across = Math.abs(height(x + 0.25, z, n) - height(x - 0.25, z, n))
  const along = Math.abs(height(x, z + 0.25, n) - height(x, z - 0.25, n))
  return height(x, z, n) > from + 0.5 || Math.max(across, along) / 0.5 > 1.15
}
