import { CHAPTERS } from './chapters'
import {
  COUNT,
  clamp,
  height,
  type Mover,
  type Point,
  pathX,
  type Round,
  road,
  type Trail,
  trail,
  type WalkInput,
  walk,
} from './trail'

/**
 * The walking story: ten trails, three places on each, and whoever walks from one to the next. The rescue missions stand
 * on it.
 */
export const TavroExpeditionEngine = {
  count: COUNT,
  pathX,
  road,
  height,
  world,
  create,
  step,
  snapshot,
  valid,
}

export interface World extends Trail {
  name: string
  mission: string
  story: string
  beats: string[]
  points: (Point & { name: string })[]
  /** Who stands about. */
  npcs: Round[]
}

export interface Walker<Phase extends string = string, Event extends string = string> extends Mover {
  chapter: number
  /** Places reached: 0 to 3. */
  progress: number
  phase: Phase
  /** What happened in the last step, in order. */
  events: Event[]
  world: World
}

export interface SavedWalk {
  chapter: number
  progress: number
  highest: number
}

/** How near one has to come to a place. */
const REACH = 3.2

function world(number = 0): World {
  const { n, theme, points, rocks, trees, houses, spawn } = trail(number)
  const { name, mission, story, places, beats } = CHAPTERS[n]!
  return {
    n,
    name,
    mission,
    theme,
    story,
    beats,
    points: points.map((point, i) => ({ ...point, name: places[i]! })),
    rocks,
    trees,
    npcs: [-3, 0, 3].map((across, i) => ({ x: pathX(124, n) + across, z: -128 - 0.6 * i, r: 0.35 })),
    houses,
    spawn,
  }
}

function create(
  number = 0,
  save: unknown = null,
): Walker<'playing' | 'won', 'jump' | 'discover' | 'win' | 'far'> {
  const place = world(number)
  return setOut(place, valid(save) && save.chapter === place.n ? save.progress : 0)
}

/** Somebody just below the last place reached, or at the foot of the trail. */
export function setOut<Place extends World>(place: Place, progress: number) {
  const { x, y, z } = progress ? place.points[progress - 1]! : place.spawn
  return {
    chapter: place.n,
    progress,
    x,
    y,
    z: z + 1.2,
    vx: 0,
    vz: 0,
    vy: 0,
    yaw: Math.PI,
    t: 0,
    grounded: true,
    phase: progress === 3 ? ('won' as const) : ('playing' as const),
    events: [],
    world: place,
  }
}

/** Moves a walker on by one step of time. `explore` takes in the next place, when the walker stands there. */
function step<One extends Walker>(
  one: One,
  input: WalkInput & { explore?: boolean } = {},
  seconds = 1 / 60,
): One {
  const walker: Walker = one
  walker.events = []
  if (walker.phase !== 'playing') return one
  const dt = clamp(seconds, 0, 1 / 30)
  if (walk(walker, input, dt, walker.chapter, solids(walker.world))) walker.events.push('jump')
  if (input.explore) explore(walker)
  return one
}

/** All that nobody can walk through. */
function* solids({ rocks, trees, houses, npcs }: World): Iterable<Round> {
  yield* rocks
  yield* trees
  yield* houses
  yield* npcs
}

/** Whether a walker has come to the next place. */
export function isAtPoint({ x, z, progress, world }: Pick<Walker, 'x' | 'z' | 'progress' | 'world'>) {
  const next = world.points[progress]
  return next !== undefined && Math.hypot(x - next.x, z - next.z) < REACH
}

function explore(walker: Walker) {
  if (!isAtPoint(walker) || !walker.grounded) return void walker.events.push('far')
  walker.progress++
  walker.events.push('discover')
  if (walker.progress < 3) return
  walker.phase = 'won'
  walker.events.push('win')
}

function snapshot({ chapter, progress, phase }: Walker, highest = 0): SavedWalk {
  const open = Math.max(highest, chapter + (phase === 'won' ? 1 : 0))
  return { chapter, progress, highest: clamp(open, 0, COUNT - 1) }
}

function valid(value: unknown): value is SavedWalk {
  const save = value as SavedWalk | null
  return (
    typeof save === 'object' &&
    save !== null &&
    isCount(save.chapter, COUNT - 1) &&
    isCount(save.progress, 3) &&
    isCount(save.highest, COUNT - 1)
  )
}

export const isCount = (count: unknown, most: number) =>
  Number.isInteger(count) && (count as number) >= 0 && (count as number) <= most
