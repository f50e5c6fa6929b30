/*
 * Plays a mission without a human, by feeding inputs to the game's own step. Each turn, move takes
 * the first thing that applies: fetch a weapon, reload, explore or approach the current point,
 * shoot, or look for a hidden place to shoot from. Walking plans a whole way with findWay and then
 * follows it square by square; walkTo also serves walkers that have no guards.
 */
import { aimTarget, guardsLeft, type Input, type Ray, step } from './combat'
import { create, type Guard, obstacleHit, type Run, snapshot, WEAPONS } from './mission'
import { apart, height, isTooSteep, type Point, type Round } from './trail'
import { isAtPoint, type Walker } from './walking'

interface Place {
  x: number
  z: number
}

/** Walks in the open no further than it must, and shoots from where no guard sees it. Plays until the run has ended. */
export function playMission(n: number, difficulty: Run['difficulty']): Run {
  let run = create(n, null, difficulty)
  for (let moves = 0; moves < 200 && run.phase !== 'won' && run.phase !== 'over'; moves++) {
    // Going down replaces the run by a new object, so the one returned need not be the one first
    // created. After 200 moves it may also come back unfinished.
    if (run.phase === 'down') run = create(n, snapshot(run), difficulty)
    else {
      // An unchanged clock means that move found no way or already stood at its goal. Without the
      // idle steps the same choice would repeat until the moves ran out.
      const before = run.t
      move(run)
      // A worker may stand in the line of fire for a moment: the guards walk on meanwhile.
      if (run.t === before) act(run, () => ({}), 20)
    }
  }
  return run
}

function move(run: Run) {
  if (run.weapon === 'none') return walkTo(run, (place) => apart(place, run.world.pickups[0]!) < 1)
  if (run.ammo < WEAPONS[run.weapon].magazine / 2 && run.reserve) {
    step(run, { reload: true })
    return act(run, () => ({}), 85)
  }
  const guards = run.enemies.filter(({ hp, group }) => hp > 0 && group === run.progress)
  if (!guards.length && isAtPoint(run)) return void step(run, { explore: true })
  if (!guards.length) return walkTo(run, (place) => apart(place, run.world.points[run.progress]!) < 2.5)

  const target = guards.find((guard) => canHit(run, run, guard))
  // The input is a function so that the aim is taken afresh at each step, as the guard may walk.
  // It ends early once a guard falls.
  if (target && !isSeen(run, run))
    return act(run, () => ({ shoot: true, aiming: true, aimRay: aimAt(run, target) }), 60)
  walkTo(run, (place) => !isSeen(run, place) && guards.some((guard) => canHit(run, place, guard)))
}

/** Goes on for some steps, as long as the run and its guards are as they were. */
function act(run: Run, input: () => Input, steps: number) {
  const left = guardsLeft(run)
  for (let i = 0; i < steps && run.phase === 'playing' && guardsLeft(run) === left; i++) step(run, input())
}

const up = ({ x, z }: Place, run: Walker, by: number): Point => ({ x, y: height(x, z, run.chapter) + by, z })

function aimAt(run: Run, guard: Guard): Ray {
  const origin = up(run, run, 1.42)
  const at = (by: number): Ray => ({
    origin,
    direction: { x: guard.x - origin.x, y: guard.y + by - origin.y, z: guard.z - origin.z },
  })
  // These two heights must match those in canHit, or a guard could count as a target and never be
  // aimed at.
  return aimTarget(run, 0, at(1.22)) ? at(1.22) : at(1.65)
}

const canHit = (run: Run, place: Place, guard: Guard) =>
  apart(place, guard) < 39 &&
  [1.22, 1.65].some((by) => !obstacleHit(run, up(place, run, 1.42), { ...guard, y: guard.y + by }, true))

const isSeen = (run: Walker, place: Place) =>
  isRun(run) &&
  run.enemies.some(
    (guard) =>
      guard.hp > 0 &&
      apart(place, guard) < run.world.cfg.detect + 1 &&
      !obstacleHit(run, up(guard, run, 1.4), up(place, run, 1.2), true),
  )

const isRun = (walker: Walker): walker is Run => 'enemies' in walker

/** Walks on open ground; `goOn` is the step of the game that is played. */
export function walkTo<One extends Walker>(
  run: One,
  isGoal: (place: Place) => boolean,
  goOn: (run: One, input: Input) => unknown = step as never,
) {
  const way = findWay(run, isGoal) ?? []
  for (const next of way) {
    // Corners may be cut, but the last square is met closely, since the goal was tested at that
    // exact place.
    const near = next === way.at(-1) ? 0.06 : 0.4
    for (let i = 0; i < 90 && run.phase === 'playing' && apart(run, next) > near; i++)
      goOn(run, {
        forward: near < 0.1 ? 2 * apart(run, next) : 1,
        run: true,
        cameraYaw: Math.atan2(run.x - next.x, run.z - next.z),
      })
  }
}

/** The cheapest way to a goal over squares of one metre. A step in sight of a guard costs as much as forty others. */
function findWay(run: Walker, isGoal: (place: Place) => boolean): Place[] | null {
  interface Square extends Place {
    cost: number
    from: Square | null
    done: boolean
    price: number
  }
  const squares = new Map<number, Square>()
  const start = { x: run.x, z: run.z, cost: 0, from: null, done: false, price: 0 }
  // Unique within the bounds of canStand, where z stays far from 500 either way: x 3 and z -20
  // give 2980.
  const name = ({ x, z }: Place) => Math.round(x) * 1000 + Math.round(z)
  squares.set(name(start), start)
  // The index is the total cost. Every step adds at least 2, so nothing lands in a list already
  // passed, and the first goal met is the cheapest.
  const waiting: Square[][] = [[start]]

  for (let cost = 0; cost < waiting.length; cost++) {
    for (const square of waiting[cost] ?? []) {
      // A square that became cheaper is listed again without leaving its old list; the later copy
      // is skipped here.
      if (square.done) continue
      square.done = true
      if (isGoal(square)) {
        const way: Place[] = []
        for (let back: Square | null = square; back; back = back.from) way.unshift(back)
        return way
      }
      for (const [dx, dz] of AROUND) {
        const place = { x: Math.round(square.x) + dx!, z: Math.round(square.z) + dz! }
        let next = squares.get(name(place))
        if (!next) {
          const price = !canStand(run, place) ? Number.POSITIVE_INFINITY : isSeen(run, place) ? 80 : 0
          next = { ...place, cost: Number.POSITIVE_INFINITY, from: null, done: false, price }
          squares.set(name(place), next)
        }
        const through = cost + (dx && dz ? 3 : 2) + next.price
        // A blocked square has an infinite price, so it stops here and is never listed.
        if (next.done || through >= next.cost) continue
        next.cost = through
        next.from = square
        waiting[through] ??= []
        waiting[through].push(next)
      }
    }
  }
  return null
}

const AROUND = [-1, 0, 1].flatMap((dx) => [-1, 0, 1].map((dz) => [dx, dz])).filter(([dx, dz]) => dx || dz)

function canStand({ world, chapter }: Walker, { x, z }: Place) {
  if (Math.abs(x) > 54 || z > 13 || z < -141 || isTooSteep(x, z, chapter, height(x, z, chapter))) return false
  // Slightly wider than the 0.31 that walk keeps, so a planned square is not one from which the
  // walker is pushed out.
  const isFree = (solid: Round) => (x - solid.x) ** 2 + (z - solid.z) ** 2 > (solid.r + 0.35) ** 2
  return [world.rocks, world.trees, world.houses, world.npcs].every((kind) => kind.every(isFree))
}
