/*
 * Holds the rules of the run: a `Run` is plain data, and `step` moves it on by a slice of time.
 * Within a step the buttons set the speed, the speed moves the runner against the platforms, and
 * then finds, patrols and thorns are met at the new place. Each part writes to the same run and
 * adds to its `events`, and later parts rely on what earlier ones left there, so their order
 * matters. `snapshot` turns a run into data that can be stored, `validSave` checks such data, and
 * `create` builds a run from it again at the start or the banner.
 */
import { COUNT, type Enemy, level, numberOf, type Platform, type Trail } from './levels'

/** The run over the hills as plain functions: no page, no picture, no clock. One step is a sixtieth of a second. */
export const TavroHillsEngine = { level, create, step, snapshot, enemyPosition, validSave, count: COUNT }

export type Event =
  | 'jump'
  | 'coin'
  | 'grow'
  | 'shrink'
  | 'pod'
  | 'heart'
  | 'stomp'
  | 'hurt'
  | 'respawn'
  | 'checkpoint'
  | 'enter'
  | 'win'
  | 'over'

/**
 * Changed in place by `step`, so two runs must not share their Sets.
 */
export interface Run {
  level: number
  /** The runner's feet. */
  x: number
  y: number
  vx: number
  vy: number
  /** Seconds since the run began or went on. */
  t: number
  /** The platform stood on, or null in the air. */
  ground: number | null
  /** Seconds in which a jump still counts after an edge, and in which an early press is remembered. */
  coyote: number
  buffer: number
  /**
   * Whether the jump button was down in the last step. Only the change from up to down counts as a
   * press.
   */
  held: boolean
  health: number
  checkpoint: 0 | 1
  score: number
  collected: Set<number>
  defeated: Set<number>
  coinsCollected: Set<number>
  mushroomsTaken: Set<number>
  big: boolean
  /** A mushroom was taken where there is no room to grow yet. */
  pendingGrow: boolean
  heartTaken: boolean
  /** Seconds of protection left. */
  invincible: number
  phase: 'playing' | 'entering' | 'won' | 'over'
  /**
   * Seconds since the runner began to go in; it counts while the phase is `entering`.
   */
  enterTime: number
  facing: 1 | -1
  /** What happened in the last step, in order. */
  events: Event[]
}

/** What is kept of a run: it goes on at its safe point, so neither place nor speed. */
export interface SavedRun {
  level: number
  checkpoint: 0 | 1
  health: number
  score: number
  collected: number[]
  defeated: number[]
  /**
   * The optional fields may be missing: `create` reads a missing list as empty and a missing flag
   * as false.
   */
  big?: boolean
  coinsCollected?: number[]
  mushroomsTaken?: number[]
  heartTaken?: boolean
  phase: Run['phase']
}

export interface Input {
  left?: boolean
  right?: boolean
  jump?: boolean
}

const SPEED = 7.2
const STEP = 1 / 60
/**
 * Built once and shared by all runs, so a step may read a trail but not write to it.
 */
const trails = Array.from({ length: COUNT }, (_, n) => level(n))

/**
 * Uses a save only when it belongs to the same trail; otherwise the run begins afresh with three
 * hearts.
 */
function create(number: number, saved?: SavedRun | null): Run {
  const n = numberOf(number)
  const trail = trails[n]!
  const from = saved?.level === n ? saved : null
  const checkpoint = from?.checkpoint === 1 ? 1 : 0
  // Keeps only ids that the trail has, so [1, 999] becomes {1} where there is no 999. The Set also
  // drops duplicates.
  const known = (ids: number[] | undefined, items: { id: number }[]) =>
    new Set(Array.isArray(ids) ? ids.filter((id) => items.some((item) => item.id === id)) : [])
  return {
    level: n,
    ...(checkpoint ? trail.checkpointSpawn : trail.spawn),
    vx: 0,
    vy: 0,
    t: 0,
    ground: null,
    coyote: 0.12,
    buffer: 0,
    held: false,
    health: Math.min(3, Math.max(1, Number(from?.health) || 3)),
    checkpoint,
    score: Math.max(0, Number(from?.score) || 0),
    collected: known(from?.collected, trail.pods),
    defeated: known(from?.defeated, trail.enemies),
    coinsCollected: known(from?.coinsCollected, trail.coins),
    mushroomsTaken: known(from?.mushroomsTaken, trail.mushrooms),
    big: from?.big === true,
    pendingGrow: false,
    heartTaken: from?.heartTaken === true,
    invincible: 1,
    phase: 'playing',
    enterTime: 0,
    facing: 1,
    events: [],
  }
}

/** Moves the run on by one step and tells in `events` what happened. */
function step(run: Run, input: Input = {}, time = STEP): Run {
  // A new list instead of an emptied one, so a list kept from an earlier step stays as it was.
  run.events = []
  // A long pause between two pictures slows the run down instead of letting the runner leap: 0.1
  // seconds count as 1/30, in which even the fastest fall covers only 0.8.
  const dt = Math.min(1 / 30, Math.max(0, time))
  const trail = trails[run.level]!
  if (run.phase === 'entering') enterHouse(run, trail, time)
  if (run.phase !== 'playing') return run

  run.t += dt
  // Counted down before the buttons are read, so a press in this step is remembered for its full
  // time.
  for (const left of ['invincible', 'buffer', 'coyote'] as const) run[left] = Math.max(0, run[left] - dt)
  // The place before moving tells from which side a platform was reached and whether a patrol was
  // met from above.
  const before = { x: run.x, y: run.y }
  steer(run, trail, input, dt)
  move(run, trail, before, dt)
  collect(run, trail)
  meetEnemies(run, trail, before.y)
  touchThorns(run, trail)

  // Asked before the fall, so that a runner whose last heart went to a hit does not lose another
  // one below.
  if (run.health <= 0) return end(run)
  if (run.y < -7) return fall(run, trail)
  // The banner and the end count on firm ground only. Whoever jumps past the banner gets it on
  // landing, as only x is compared.
  if (run.ground === null) return run
  if (!run.checkpoint && run.x >= trail.checkpoint) {
    run.checkpoint = 1
    run.events.push('checkpoint')
  }
  if (run.x >= trail.end - 0.6) {
    run.phase = 'entering'
    run.enterTime = 0
    run.events.push('enter')
  }
  return run
}

/**
 * Copies the Sets into lists, which JSON can hold. A run that is just entering is kept as
 * `playing`, so it goes on from its safe point and still has to reach the end.
 */
function snapshot(run: Run): SavedRun {
  return {
    level: run.level,
    checkpoint: run.checkpoint,
    health: run.health,
    score: run.score,
    collected: [...run.collected],
    defeated: [...run.defeated],
    big: run.big,
    coinsCollected: [...run.coinsCollected],
    mushroomsTaken: [...run.mushroomsTaken],
    heartTaken: run.heartTaken,
    phase: run.phase === 'entering' ? 'playing' : run.phase,
  }
}

/** Where a patrol is at a time of the run. */
function enemyPosition({ x, id, speed, range }: Enemy, t: number): number {
  // The id shifts the swing, so patrols of equal speed do not move in step. Each stays within
  // `range` of its x.
  return x + Math.sin(t * speed + id) * range
}

/**
 * Looks at types and sizes, not at the ids inside the lists; `create` sorts those out. No hearts
 * at all is valid too, since a run that is over can be saved.
 */
function validSave(saved: unknown): saved is SavedRun {
  if (!saved || typeof saved !== 'object') return false
  const run = saved as SavedRun
  const isWhole = (value: unknown, most: number) =>
    Number.isInteger(value) && Number(value) >= 0 && Number(value) <= most
  const isList = (value: unknown, most: number) => Array.isArray(value) && value.length <= most
  return (
    isWhole(run.level, COUNT - 1) &&
    isWhole(run.checkpoint, 1) &&
    isWhole(run.health, 3) &&
    Number.isFinite(run.score) &&
    run.score >= 0 &&
    run.score < 1_000_000 &&
    isList(run.collected, 100) &&
    isList(run.defeated, 20) &&
    (run.coinsCollected === undefined || isList(run.coinsCollected, 200)) &&
    (run.mushroomsTaken === undefined || isList(run.mushroomsTaken, 4)) &&
    ['playing', 'entering', 'won', 'over'].includes(run.phase)
  )
}

// ---- The parts of a step, in their order

const body = ({ big }: Pick<Run, 'big'>) =>
  big ? { half: 0.28, height: 1.96 } : { half: 0.19, height: 1.27 }

/**
 * Turns the buttons into speed, starts a jump and adds gravity. It works with the `ground` that
 * `move` found in the step before.
 */
function steer(run: Run, trail: Trail, input: Input, dt: number): void {
  const jump = input.jump === true
  if (jump && !run.held) run.buffer = 0.14
  run.held = jump

  const axis = (input.right ? 1 : 0) - (input.left ? 1 : 0)
  const change = 38 * dt
  // Nears the wanted speed by at most 38 a second. A step of a sixtieth gives 0.63, so full speed
  // from rest takes twelve steps, and stopping just as long.
  run.vx += Math.min(change, Math.max(-change, SPEED * axis - run.vx))
  if (axis) run.facing = axis as 1 | -1

  // `ground` holds a platform's id and is used here as an index, so ids must equal the places in
  // the list.
  const under = run.ground === null ? undefined : trail.platforms[run.ground]
  if (under && run.x - 0.2 <= under.b && run.x + 0.2 >= under.a) {
    run.y = under.y
    run.coyote = 0.12
  } else run.ground = null

  // A remembered press and recent ground together make a jump. Both are cleared, so that one press
  // cannot lift the runner twice.
  if (run.buffer > 0 && run.coyote > 0) {
    run.vy = 11.2
    run.ground = null
    run.coyote = run.buffer = 0
    run.events.push('jump')
  }
  // Letting go early cuts the rise.
  if (!jump) run.vy = Math.min(run.vy, 5.2)
  // Gravity pulls at a standing runner too: one step takes him 0.007 below the top, and `move`
  // sets him back on it. That is how `ground` is found anew each time.
  run.vy = Math.max(-24, run.vy - 25 * dt)
}

/**
 * Settles the sides first, then the head, then the feet, so that the later checks use an x that is
 * no longer inside a rock.
 */
function move(run: Run, { platforms, end }: Trail, before: { x: number; y: number }, dt: number): void {
  const { half, height } = body(run)
  run.x = Math.min(end + 2, Math.max(-2, run.x + run.vx * dt))
  run.y += run.vy * dt
  run.ground = null

  for (const { a, b, y, bottom } of platforms) {
    // Whoever stands on a platform or fits below it does not meet its side. The margin covers the
    // 0.007 that gravity pulls him down in a step.
    if (run.y >= y - 0.025 || run.y + height <= bottom + 0.025) continue
    // Only a side crossed in this very step stops him. With half a width of 0.19 and a rock from
    // 18 on, x becomes 17.81.
    if (before.x + half <= a + 0.001 && run.x + half > a) {
      run.x = a - half
      run.vx = 0
    } else if (before.x - half >= b - 0.001 && run.x - half < b) {
      run.x = b + half
      run.vx = 0
    }
  }

  if (run.vy > 0) {
    const ceilings = platforms
      .filter(({ a, b }) => run.x + half > a && run.x - half < b)
      .map(({ bottom }) => bottom)
      .filter((bottom) => before.y + height <= bottom + 0.025 && run.y + height >= bottom)
    // A free rise cannot land. After a bump the speed is 0 and the search below goes on, so feet
    // that have hardly left the ground find it again.
    if (!ceilings.length) return
    run.y = Math.min(...ceilings) - height
    run.vy = 0
  }

  let landing: Platform | undefined
  for (const platform of platforms) {
    const { a, b, y } = platform
    // The feet must come from above, or from at most 0.055 below the top. Of several platforms
    // passed in one step the highest holds him.
    const isUnder = run.x + half >= a && run.x - half <= b && before.y >= y - 0.055 && run.y <= y
    if (isUnder && (!landing || y > landing.y)) landing = platform
  }
  if (!landing) return
  run.y = landing.y
  run.vy = 0
  run.ground = landing.id
  run.coyote = 0.12
}

function collect(run: Run, trail: Trail): void {
  const { height } = body(run)
  for (const { id, x, y } of trail.coins) {
    if (run.coinsCollected.has(id) || Math.abs(run.x - x) >= 0.55) continue
    if (run.y >= y + 0.35 || run.y + height <= y - 0.35) continue
    run.coinsCollected.add(id)
    run.score += 5
    run.events.push('coin')
  }

  for (const { id, x, y } of trail.mushrooms) {
    if (run.mushroomsTaken.has(id) || Math.abs(run.x - x) >= 0.55 || Math.abs(run.y - y) >= 0.8) continue
    run.mushroomsTaken.add(id)
    run.pendingGrow = true
  }
  // Asked in every step, so growth that was put off comes as soon as there is room.
  if (run.pendingGrow && hasRoomToGrow(run, trail)) {
    run.big = true
    run.pendingGrow = false
    run.events.push('grow')
  }

  // Measured from a point 0.85 above the feet, whatever the size. A pod 0.5 across and 0.5 up from
  // there is 0.71 away and counts.
  const isNear = ({ x, y }: { x: number; y: number }) => Math.hypot(run.x - x, run.y + 0.85 - y) < 0.75
  for (const pod of trail.pods) {
    if (run.collected.has(pod.id) || !isNear(pod)) continue
    run.collected.add(pod.id)
    run.score += 10
    run.events.push('pod')
  }
  if (!run.heartTaken && isNear(trail.heart)) {
    run.heartTaken = true
    run.health = Math.min(3, run.health + 1)
    run.events.push('heart')
  }
}

/**
 * Tries the big body at the present feet. Under a ledge at 1.9 its 1.96 do not fit when the feet
 * are at 0; the margin of 0.02 lets it touch.
 */
function hasRoomToGrow(run: Run, { platforms }: Trail): boolean {
  const { half, height } = body({ big: true })
  return !platforms.some(
    ({ a, b, y, bottom }) =>
      run.x + half > a && run.x - half < b && run.y < y - 0.02 && run.y + height > bottom + 0.02,
  )
}

function meetEnemies(run: Run, { enemies }: Trail, lastY: number): void {
  for (const enemy of enemies) {
    if (run.defeated.has(enemy.id)) continue
    const x = enemyPosition(enemy, run.t)
    if (Math.abs(run.x - x) >= 0.61 || run.y >= enemy.y + 0.68 || run.y + body(run).height <= enemy.y)
      continue
    // A stomp needs a falling runner whose feet were still high enough before this step. Otherwise
    // walking into a patrol on the way down would defeat it.
    if (run.vy < 0 && lastY >= enemy.y + 0.57) {
      run.defeated.add(enemy.id)
      run.score += 25
      // The whole bounce needs the jump button held, since `steer` cuts a rise to 5.2 without it.
      run.vy = 8.7
      run.ground = null
      run.events.push('stomp')
    } else if (!run.invincible) {
      hit(run)
      // Pushes him away from the patrol, to the left when he stands left of it.
      run.vx = run.x < x ? -5 : 5
    }
  }
}

function touchThorns(run: Run, { hazards }: Trail): void {
  for (const { x, y } of hazards) {
    const isTouched = Math.abs(run.x - x) < 0.55 && run.y < y + 0.65 && run.y + body(run).height > y
    // A hit sets the protection at once, so a second thorn, or one touched just after a patrol,
    // costs nothing more.
    if (isTouched && !run.invincible) hit(run)
  }
}

/** Size is lost first, then a heart. A small runner keeps the growth for which there was no room yet. */
function hit(run: Run): void {
  if (run.big) {
    run.big = run.pendingGrow = false
    run.events.push('shrink')
  } else {
    run.health--
    run.events.push('hurt')
  }
  run.invincible = 1.8
  run.vy = 6.5
  run.ground = null
}

/**
 * Takes a heart even from a protected or big runner. With hearts left he returns to the last safe
 * point, and what he has collected stays his.
 */
function fall(run: Run, trail: Trail): Run {
  run.big = run.pendingGrow = false
  run.health--
  if (run.health <= 0) return end(run)
  Object.assign(run, run.checkpoint ? trail.checkpointSpawn : trail.spawn)
  run.vx = run.vy = 0
  run.ground = null
  run.invincible = 2
  run.events.push('respawn')
  return run
}

function end(run: Run): Run {
  run.phase = 'over'
  run.events.push('over')
  return run
}

function enterHouse(run: Run, { end }: Trail, dt: number): void {
  run.enterTime += Math.min(dt, 1 / 30)
  run.t += dt
  // Covers a share of what is left, a twelfth in a sixtieth of a second: 0.6 before the end
  // becomes 0.55. He slows down as he nears it.
  run.x += (end - run.x) * Math.min(1, 5 * dt)
  // He walks in.
  run.vx = 1.6
  // The points below are given once, because `step` no longer comes here when the phase is `won`.
  if (run.enterTime < 1.5) return
  run.phase = 'won'
  run.score += 100
  run.events.push('win')
}
