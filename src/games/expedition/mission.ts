import { story } from './story'
import { apart, COUNT, clamp, height, onGround, type Point, pathX, type Round, type Trail } from './trail'
import { isCount, type SavedWalk, setOut, TavroExpeditionEngine, type Walker, type World } from './walking'

export type DifficultyId = 'easy' | 'normal' | 'hard' | 'veteran'

export interface Difficulty {
  name: string
  /** The player's full health, and what a guard's hit takes of it. */
  health: number
  damage: number
  /** Seconds between one guard's shots. */
  interval: number
  /** Metres from which a guard sees the player. */
  detect: number
  enemyHP: number
  /** How much a shot may miss a guard and still count. */
  assist: number
  /** Metres a second of an attacking guard. */
  pace: number
  /** The chance that a guard hits somebody who moves. */
  accuracy: number
  /** How many guard each of the three points. */
  guards: [number, number, number]
}

export const DIFFICULTIES: Record<DifficultyId, Difficulty> = {
  easy: {
    name: 'Easy',
    health: 140,
    damage: 9,
    interval: 2.7,
    detect: 19,
    enemyHP: 45,
    assist: 0.24,
    pace: 1.2,
    accuracy: 0.36,
    guards: [1, 1, 2],
  },
  normal: {
    name: 'Normal',
    health: 100,
    damage: 16,
    interval: 1.85,
    detect: 25,
    enemyHP: 72,
    assist: 0.15,
    pace: 1.8,
    accuracy: 0.48,
    guards: [2, 2, 3],
  },
  hard: {
    name: 'Hard',
    health: 90,
    damage: 23,
    interval: 1.35,
    detect: 29,
    enemyHP: 92,
    assist: 0.1,
    pace: 2.1,
    accuracy: 0.6,
    guards: [3, 3, 3],
  },
  veteran: {
    name: 'Veteran',
    health: 85,
    damage: 28,
    interval: 1.05,
    detect: 33,
    enemyHP: 112,
    assist: 0.065,
    pace: 2.5,
    accuracy: 0.7,
    guards: [3, 4, 4],
  },
}

export type Weapon = 'none' | 'sidearm' | 'carbine'

export const WEAPONS: Record<Weapon, { damage: number; pause: number; magazine: number }> = {
  none: { damage: 0, pause: 0, magazine: 12 },
  sidearm: { damage: 30, pause: 0.38, magazine: 12 },
  carbine: { damage: 38, pause: 0.2, magazine: 24 },
}
export const MOST_ROUNDS = 240
export const MOST_LIVES = 5

export interface Pickup extends Point {
  id: string
  type: 'weapon' | 'ammo' | 'health' | 'life'
  kind?: Weapon
}

interface Post extends Point {
  id: number
  /** Which of the three points it belongs to. */
  group: number
}

/** A trail of the walking story with a farm on it: `name` is the farm's, and the camps stand among the houses. */
export interface Farm extends World {
  /** The mission's. */
  title: string
  difficulty: DifficultyId
  cfg: Difficulty
  /** The workers, who wait at the three points. */
  npcs: (Post & Round)[]
  enemies: (Post & { boss: boolean })[]
  pickups: Pickup[]
  camps: Round[]
}

export interface Farmer extends Post, Round {
  baseX: number
  baseZ: number
  rescued: boolean
  moving: boolean
  yaw: number
}

export interface Guard extends Post {
  boss: boolean
  baseX: number
  baseZ: number
  hp: number
  maxHP: number
  mode: 'patrol' | 'attack' | 'down'
  /** The run's time at the last shot, and at the defeat. */
  shotAt: number
  deadAt: number | null
  /** Seconds until it may fire. */
  cooldown: number
  shotNumber: number
  yaw: number
}

/** A shot that can still be seen. */
interface Shot {
  from: Point
  to: Point
  enemy: boolean
  hit: boolean
  time: number
}

export type Event =
  | 'jump'
  | 'reloaded'
  | 'weapon'
  | 'health'
  | 'life'
  | 'ammo'
  | 'reload'
  | 'no-weapon'
  | 'empty'
  | 'shoot'
  | 'hit'
  | 'enemy-down'
  | 'alert'
  | 'enemy-shoot'
  | 'hurt'
  | 'down'
  | 'over'
  | 'far'
  | 'guarded'
  | 'discover'
  | 'win'

/** Whoever walks to the rescue; "down" has lost a life, "over" the last one. */
export interface Run extends Walker<'playing' | 'down' | 'over' | 'won', Event> {
  world: Farm
  difficulty: DifficultyId
  health: number
  lives: number
  weapon: Weapon
  ammo: number
  reserve: number
  /** Seconds left of protection, of reloading, and until the next shot. */
  invincible: number
  reload: number
  fireCooldown: number
  lastShot: number
  hurtAt: number
  shots: Shot[]
  taken: Set<string>
  defeated: Set<number>
  /** A guard has seen the player. */
  alert: boolean
  aiming: boolean
  /** The world's `npcs`. */
  farmers: Farmer[]
  enemies: Guard[]
}

export interface Save extends SavedWalk {
  version: 2
  combatVersion?: 2
  difficulty: DifficultyId
  health: number
  lives: number
  weapon: Weapon
  ammo: number
  reserve: number
  defeated: number[]
  taken: string[]
}

const FAR_BACK = -10

/** The farm of a mission: its trail with workers, guards, supplies and camps on it. */
export function world(number: number, difficulty: DifficultyId = 'normal'): Farm {
  const land = TavroExpeditionEngine.world(number)
  const { n } = land
  const { title, objectives, farm: name } = story.mission(n)
  const cfg = DIFFICULTIES[Object.hasOwn(DIFFICULTIES, difficulty) ? difficulty : 'normal']
  const beside = (t: number, across: number) => onGround(pathX(t, n) + across, -t, n)

  const enemies: Farm['enemies'] = []
  cfg.guards.forEach((count, group) => {
    const more = group === 2 ? Math.floor(n / 3) : 0
    for (let i = 0; i < count + more; i++) {
      const place = beside(-land.points[group]!.z - 3.5 + 1.45 * i, i % 2 ? -0.8 : 0.8)
      const boss = n === COUNT - 1 && group === 2 && i === count + more - 1
      enemies.push({ id: enemies.length, group, ...place, boss })
    }
  })
  const shelters = camps(land, n)

  return {
    ...land,
    name,
    title,
    difficulty,
    cfg,
    theme: n === 7 ? 'river' : land.theme,
    points: land.points.map((point, i) => ({ ...point, name: objectives[i]! })),
    npcs: land.points.map(({ x, z }, id) => ({
      id,
      group: id,
      ...onGround(x + (id === 1 ? 1.7 : -1.7), z - 1, n),
      r: 0.32,
    })),
    enemies,
    pickups: [
      { id: 'camp-weapon', type: 'weapon', kind: 'sidearm', ...onGround(0, 0, n) },
      { id: 'camp-ammo', type: 'ammo', ...onGround(1.2, -2, n) },
      ...[18, 54, 111].flatMap((t, i): Pickup[] => [
        { id: `med-${i}`, type: 'health', ...beside(t, 1.2) },
        { id: `ammo-${i}`, type: 'ammo', ...onGround(pathX(t, n) - 1.2, -t - 1.5, n) },
      ]),
      { id: 'life-1', type: 'life', ...beside(49, -1.2) },
      { id: 'carbine', type: 'weapon', kind: 'carbine', ...beside(55, 1) },
    ],
    camps: shelters,
    houses: [...land.houses, ...shelters],
  }
}

const CAMP_ALONG = [-2.5, 5.5, -8, 11, -12]
const CAMP_ACROSS = [4.5, -4.5, 6.2, -6.2, 9, -9, 13, -13]

/** A camp beside each point, on the nearest free and level ground. */
function camps({ points, rocks, trees, houses }: Trail, n: number): Round[] {
  const placed: Round[] = []
  for (const point of points) {
    let best = { x: point.x + 22, z: point.z }
    let least = Number.POSITIVE_INFINITY
    for (const along of CAMP_ALONG) {
      for (const across of CAMP_ACROSS) {
        const z = point.z + along
        const place = { x: pathX(Math.max(0, -z), n) + across, z }
        if ([rocks, trees, houses, placed].some((kind) => kind.some((it) => apart(place, it) < it.r + 2.85)))
          continue
        const corners = [-2, 2].flatMap((dx) => [-2, 2].map((dz) => height(place.x + dx, z + dz, n)))
        const score = 0.1 * apart(place, point) + 2 * (Math.max(...corners) - Math.min(...corners))
        if (score >= least) continue
        least = score
        best = place
      }
    }
    placed.push({ ...best, r: 2.1 })
  }
  return placed
}

/** A run of a mission, taken up from the save when that is of this mission and difficulty and has a life left. */
export function create(n: number, save: unknown = null, difficulty: DifficultyId = 'normal'): Run {
  const kept =
    valid(save) && save.lives > 0 && save.chapter === n && save.difficulty === difficulty ? save : null
  const place = world(n, difficulty)
  const walker = setOut(place, kept?.progress ?? 0)
  const { progress } = walker
  const defeated = new Set(
    kept && kept.combatVersion !== 2
      ? place.enemies.filter(({ group }) => group < progress).map(({ id }) => id)
      : kept?.defeated,
  )
  const weapon = kept?.weapon ?? 'none'
  // Whoever comes back after losing a life finds emergency supplies.
  const isRetry = kept !== null && kept.health <= 0
  const farmers = place.npcs.map((worker) => ({
    ...worker,
    baseX: worker.x,
    baseZ: worker.z,
    rescued: worker.group < progress,
    moving: false,
    yaw: Math.PI,
  }))
  place.npcs = farmers

  return {
    ...walker,
    ...onGround(walker.x, walker.z, place.n),
    difficulty,
    health: kept && !isRetry ? Math.min(kept.health, place.cfg.health) : place.cfg.health,
    lives: kept?.lives ?? 3,
    weapon,
    ammo: Math.max(kept?.ammo ?? 0, isRetry ? WEAPONS[weapon].magazine : 0),
    reserve: Math.max(kept?.reserve ?? 0, isRetry ? 24 : 0),
    invincible: 4,
    reload: 0,
    fireCooldown: 0,
    lastShot: FAR_BACK,
    hurtAt: FAR_BACK,
    shots: [],
    taken: new Set(kept?.taken),
    defeated,
    alert: false,
    aiming: false,
    farmers,
    enemies: place.enemies.map((guard) => {
      const maxHP = (place.cfg.enemyHP + 2 * place.n) * (guard.boss ? 1.7 : 1)
      const isDown = defeated.has(guard.id)
      return {
        ...guard,
        baseX: guard.x,
        baseZ: guard.z,
        hp: isDown ? 0 : maxHP,
        maxHP,
        mode: isDown ? 'down' : 'patrol',
        shotAt: FAR_BACK,
        deadAt: isDown ? FAR_BACK : null,
        cooldown: 2 + 0.13 * guard.id,
        shotNumber: 0,
        yaw: 0,
      }
    }),
  }
}

export const snapshot = (run: Run, highest = 0): Save => ({
  version: 2,
  combatVersion: 2,
  ...TavroExpeditionEngine.snapshot(run, highest),
  difficulty: run.difficulty,
  health: run.health,
  lives: run.lives,
  weapon: run.weapon,
  ammo: run.ammo,
  reserve: run.reserve,
  defeated: [...run.defeated],
  taken: [...run.taken],
})

export function valid(value: unknown): value is Save {
  const save = value as Save
  return (
    TavroExpeditionEngine.valid(value) &&
    save.version === 2 &&
    Object.hasOwn(DIFFICULTIES, save.difficulty) &&
    Number.isFinite(save.health) &&
    save.health >= 0 &&
    save.health <= 140 &&
    isCount(save.lives, MOST_LIVES) &&
    Object.hasOwn(WEAPONS, save.weapon) &&
    isCount(save.ammo, 24) &&
    isCount(save.reserve, MOST_ROUNDS) &&
    Array.isArray(save.defeated) &&
    save.defeated.length <= 15 &&
    Array.isArray(save.taken) &&
    save.taken.length <= 30
  )
}

/** Where the straight line between two points first meets something solid or the ground; null when it is clear. */
export function obstacleHit(run: Run, a: Point, b: Point, farmersToo = false): Point | null {
  const { rocks, trees, houses, npcs, n } = run.world
  const [dx, dy, dz] = [b.x - a.x, b.y - a.y, b.z - a.z]
  const length = dx * dx + dz * dz
  let best = 1

  const meet = ({ x, z, r }: Round, base: number, tall: number) => {
    const s = length ? clamp(((x - a.x) * dx + (z - a.z) * dz) / length, 0, 1) : 0
    if (s <= 0.015 || s >= best) return
    if (Math.hypot(a.x + dx * s - x, a.z + dz * s - z) >= r) return
    const y = a.y + dy * s
    if (y > base - 0.1 && y < base + tall) best = s
  }
  for (const rock of rocks) meet(rock, rock.y, 0.9 * rock.h)
  for (const house of houses) meet(house, height(house.x, house.z, n), 4)
  for (const tree of trees) meet(tree, tree.y, 6 * tree.scale)
  if (farmersToo) for (const worker of npcs) meet(worker, worker.y, 1.9)

  for (let i = 1; i < 18 && i / 18 < best; i++) {
    const s = i / 18
    if (a.y + dy * s < height(a.x + dx * s, a.z + dz * s, n) + 0.03) best = s
  }
  return best < 1 ? { x: a.x + dx * best, y: a.y + dy * best, z: a.z + dz * best } : null
}
