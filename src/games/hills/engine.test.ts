/*
 * Checks the hill run without page or picture, by calling the engine's plain functions with chosen
 * inputs. A table pins the measures of the trails, and a search plays each one to its end to prove
 * that it can be finished. The other tests set a run down at a chosen place through `played`, let
 * a few steps go by and look at the events and the state that come out. `step` changes the run it
 * is given, so whoever needs an earlier state again has to copy it first.
 */
import { describe, expect, test } from 'vitest'
import { type Event, type Input, type Run, TavroHillsEngine } from './engine'

const { count, create, enemyPosition, level, snapshot, step, validSave } = TavroHillsEngine

test('the ten trails have their measures', () => {
  const measures = Array.from({ length: count }, (_, n) => {
    const { end, checkpoint, groundCount, platforms, enemies, hazards, pods, coins } = level(n)
    // Rounded to hundredths, so that the tiny remainders of floating-point sums do not break the
    // comparison with the table.
    const round = (x: number) => Math.round(x * 100) / 100
    return [
      round(end), round(checkpoint), groundCount, platforms.length - groundCount,
      enemies.length, hazards.length, pods.length, coins.length,
    ] // biome-ignore format: a line each
  })
  // biome-ignore format: a table
  expect(measures).toEqual([
    [92, 47, 4, 6, 5, 0, 30, 37],
    [100, 51, 6, 6, 6, 0, 32, 37],
    [108, 55, 6, 7, 7, 0, 35, 42],
    [145.36, 76.94, 8, 6, 6, 0, 45, 55],
    [144.8, 77, 8, 6, 6, 0, 42, 52],
    [161.6, 76.66, 9, 7, 7, 3, 47, 58],
    [160.16, 76.32, 9, 7, 7, 3, 47, 58],
    [177.25, 93.31, 10, 8, 8, 4, 53, 65],
    [175.18, 92.54, 10, 8, 8, 4, 48, 60],
    [190.3, 91.77, 11, 9, 9, 4, 53, 66],
  ])
})

/**
 * `step` changes a run in place and a spread copies one level deep, so without new Sets a coin
 * taken on one way would be gone on every other. `events` needs no copy, as `step` puts a new list
 * there.
 */
const copy = (run: Run): Run => ({
  ...run,
  collected: new Set(run.collected),
  defeated: new Set(run.defeated),
  coinsCollected: new Set(run.coinsCollected),
  mushroomsTaken: new Set(run.mushroomsTaken),
})

/** What a player may do next from firm ground: go on, wait, or jump for as long as the button is held. */
const MOVES = [
  { steps: 12, right: true, jump: 0 },
  ...[30, 14, 7, 2].map((jump) => ({ steps: 2, right: true, jump })),
  { steps: 2, right: false, jump: 30 },
  { steps: 20, right: false, jump: 0 },
]

/** Looks for a way to the end without losing a heart, the way that leads on furthest first. */
function finish(start: Run): Run | undefined {
  const open = [start]
  const seen = new Set<string>()
  // Ends without a result when no place is left to try or 5000 different places were seen.
  for (let run = open.pop(); run && seen.size < 5000; run = open.pop()) {
    if (run.phase === 'entering') return run
    for (const { steps, right, jump } of MOVES) {
      const next = copy(run)
      // The button was let go before.
      step(next, { right })
      // Each move lasts at least its own steps and then until the runner stands again, but 120
      // steps at most, so that a new choice begins on firm ground.
      for (let i = 0; i < steps || (next.ground === null && i < 120); i++)
        step(next, { right, jump: i < jump })
      // Places in the same quarter of a unit and the same second count as one: x 10.1 and 9.9 both
      // give 40. The time belongs to it because patrols stand elsewhere a second later.
      const place = `${Math.round(next.x * 4)} ${Math.round(next.y * 4)} ${Math.round(next.t)}`
      if (next.health < 3 || next.ground === null || seen.has(place)) continue
      seen.add(place)
      open.push(next)
    }
    // Sorted by rising x, so `pop` takes the run that has come furthest.
    open.sort((a, b) => a.x - b.x)
  }
}

test.each(Array.from({ length: count }, (_, n) => n))('trail %i can be finished', (n) => {
  const run = finish(create(n))!
  // Walking in takes 1.5 seconds, 90 steps of a sixtieth, so 100 are enough to reach `won`.
  for (let i = 0; i < 100; i++) step(run, {})
  expect(run).toMatchObject({ phase: 'won', checkpoint: 1, health: 3 })
})

/** Puts the runner somewhere, on firm ground, and lets some steps go by. */
function played(steps: number, from: Partial<Run>, input: Input | ((i: number) => Input) = {}, n = 0) {
  // A new run is protected for one second, which would hide every hit. `from` comes last and may
  // bring the protection back.
  const run = Object.assign(create(n), { invincible: 0 }, from)
  const events: Event[] = []
  for (let i = 0; i < steps; i++) {
    step(run, typeof input === 'function' ? input(i) : input)
    // Each step starts a new list of events, so they are gathered here. Pods and coins are left
    // out, as they depend only on what lies around the chosen place.
    events.push(...run.events.filter((event) => event !== 'pod' && event !== 'coin'))
  }
  return { run, events }
}

describe('jumping', () => {
  test('goes higher the longer it is held, and once a press', () => {
    const heights = [3, 60].map((held) => {
      let top = 0
      const run = create(0)
      for (let i = 0; i < 60; i++) top = Math.max(top, step(run, { jump: i < held }).y)
      return top
    })
    expect(heights[0]).toBeLessThan(1.2)
    expect(heights[1]).toBeGreaterThan(2.3)
    // The button is held for all 200 steps, more than three seconds, and landing alone must not
    // start a second jump.
    expect(played(200, {}, { jump: true }).events.filter((event) => event === 'jump')).toHaveLength(1)
  })

  test('still counts just after an edge and just before the ground', () => {
    const late = played(8, { x: 18.1, ground: 0, coyote: 0.12 }, (i) => ({ right: true, jump: i > 5 }))
    expect(late.run.ground).toBeNull()
    expect(late.events).toContain('jump')
    // Falling at 4 from 0.6, the feet would pass height 0 on the seventh step. The press comes on
    // the fifth, in the air, and has to be remembered until the landing.
    const early = played(12, { x: 3.5, y: 0.6, coyote: 0, vy: -4 }, (i) => ({ jump: i > 3 }))
    expect(early.events).toContain('jump')
  })

  test('ends under a ledge and at the side of a rock', () => {
    const { events, run } = played(13, { x: 33 }, { jump: true })
    expect(events).toEqual(['jump'])
    expect(run.y + 1.27).toBeLessThanOrEqual(2.35)
    // Where the head touches the rock already, the feet stay on the ground.
    expect(played(1, { x: 8 }, { jump: true }, 1).run).toMatchObject({ y: 0, ground: 0 })
    // The small runner reaches 0.19 to each side of x, so a rock that begins at 18 stops him at
    // 17.81.
    expect(played(20, { x: 17, y: 0 }, { right: true }, 1).run.x).toBeCloseTo(18 - 0.19)
  })
})

describe('what stands on the way', () => {
  const enemy = level(0).enemies[0]!
  // `Object.assign` hands this one Set to all four cases. The stomp, which adds to it, therefore
  // stands last in the table.
  const meeting = { x: enemyPosition(enemy, 0), defeated: new Set<number>() }

  test.each([
    ['costs a heart', {}, 'hurt', 2, false],
    ['costs the size first', { big: true }, 'shrink', 3, false],
    ['does nothing to a protected runner', { invincible: 1 }, undefined, 3, false],
    ['is stomped from above', { y: 0.9, vy: -8, coyote: 0 }, 'stomp', 3, true],
  ])('a patrol %s', (_, from, event, health, defeated) => {
    const { run, events } = played(3, { ...meeting, ...from })
    expect(events[0]).toBe(event)
    expect(run.health).toBe(health)
    expect(run.defeated.has(enemy.id)).toBe(defeated)
  })

  test('thorns and falls cost hearts, the last one the run', () => {
    const thorn = level(5).hazards[0]!
    expect(played(2, thorn, {}, 5).events).toContain('hurt')
    // From rest at -1 the feet drop below -7 on the 42nd step, so 80 steps include the return. A
    // fall takes the size and a heart together, where a patrol would take the size alone.
    const fallen = played(80, { x: 19.5, y: -1, coyote: 0, big: true })
    expect(fallen.events).toEqual(['respawn'])
    expect(fallen.run).toMatchObject({ x: 1, big: false, health: 2 })
    expect(played(80, { x: 19.5, y: -1, coyote: 0, health: 1 }).run.phase).toBe('over')
  })
})

test('a mushroom taken under a low ledge waits for room', () => {
  const { a, b } = level(3).platforms[8]!
  const taken = { x: (a + b) / 2, y: 0.3, pendingGrow: true }
  expect(played(2, taken, {}, 3).run).toMatchObject({ big: false, pendingGrow: true })
  expect(played(2, { ...taken, x: b + 1 }, {}, 3).events).toContain('grow')
  // A patrol reaches below this ledge: the hit takes a heart and leaves the growth.
  const met = played(1, { x: 54, pendingGrow: true, t: 2.5 })
  expect(met.events).toEqual(['hurt'])
  expect(met.run.pendingGrow).toBe(true)
})

describe('a saved run', () => {
  // 999 stands for an id that the trail does not have, which `create` must drop.
  const saved = {
    ...snapshot(Object.assign(create(2), { checkpoint: 1, health: 2, score: 85 })),
    collected: [1, 999],
  }

  test('goes on at its banner with hearts, points and what was taken', () => {
    // The way through JSON shows that a snapshot holds plain lists and no Sets, which would come
    // back empty.
    expect(validSave(JSON.parse(JSON.stringify(saved)))).toBe(true)
    const run = create(2, saved)
    expect(run).toMatchObject({ x: 55, y: 0.6, health: 2, score: 85 })
    expect([...run.collected]).toEqual([1])
    expect(create(3, saved)).toMatchObject({ checkpoint: 0, health: 3, score: 0 })
  })

  test.each([
    { score: 1_000_000 },
    { health: 4 },
    { level: 10 },
    { checkpoint: 2 },
    { phase: 'paused' },
    { collected: 'all' },
    { mushroomsTaken: [1, 2, 3, 4, 5] },
  ])('does not count with %j', (change) => {
    // All else in the save is valid, so the refusal comes from the one changed field.
    expect(validSave({ ...saved, ...change })).toBe(false)
  })
})
