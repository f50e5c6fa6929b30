/*
 * Checks the rules of the expedition without a browser: the shape of the trail, the walking story,
 * the saves and the fights. A run is a mutable object, so most tests create one, overwrite the
 * fields that matter and then call step, or shoot and reload directly. What happened is read from
 * the events, either those a step returns or those gathered on the run. At the end a simulated
 * player goes through the missions at each difficulty.
 */
import { describe, expect, test } from 'vitest'
import { type Input, reload, shoot, step } from './combat'
import {
  create,
  DIFFICULTIES,
  type DifficultyId,
  obstacleHit,
  type Run,
  snapshot,
  valid,
  world,
} from './mission'
import { story } from './story'
import { playMission, walkTo } from './test-player'
import { apart, height, pathX, road, trail, walk } from './trail'
import { TavroExpeditionEngine } from './walking'

const LEVELS = Object.keys(DIFFICULTIES) as DifficultyId[]

/** An armed run whose guards stand far away, except the one handed over. */
function duel(difficulty: DifficultyId = 'normal', { at = 10, alone = true } = {}) {
  const run = create(0, null, difficulty)
  // Without setting invincible to 0 the first hit would not count, and the tests that expect a
  // wound after a single step rely on it.
  Object.assign(run, { weapon: 'sidearm', ammo: 12, reserve: 24, invincible: 0 })
  for (const guard of run.enemies.slice(alone ? 1 : 0)) Object.assign(guard, { hp: 0 })
  const guard = run.enemies[0]!
  // The trail runs towards negative z, so the guard stands ahead of the player, and -z is the
  // distance along the trail that pathX takes.
  const z = run.z - at
  // The base moves along with the guard, so that its post is here too. A cooldown of 0 lets it
  // fire in the very first step.
  Object.assign(guard, { x: pathX(-z), z, y: height(pathX(-z), z), baseX: pathX(-z), baseZ: z, cooldown: 0 })
  return { run, guard }
}

function steps(run: Run, count: number, input: Input = {}) {
  const heard: string[] = []
  for (let i = 0; i < count; i++) heard.push(...step(run, input).events)
  return heard
}

/**
 * A shot from 1.42 above the player's feet to a point above the target's. On level ground the
 * default of 1.22 gives a direction that falls by 0.2 over the whole distance.
 */
const aimedAt = ({ x, y, z }: Run, to: { x: number; y: number; z: number }, up = 1.22) => ({
  origin: { x, y: y + 1.42, z },
  direction: { x: to.x - x, y: to.y + up - y - 1.42, z: to.z - z },
})

describe('the trail', () => {
  test('is a ramp with a stair in its middle, flat across', () => {
    // The pairs 57 and 57.01, and 99.99 and 100, lie on both sides of a break in the slope.
    // Closeness to three places means within 0.0005, so even 6.8821 and 6.88 are told apart.
    const cases = { '-5': 0, 57: 6.8821, 57.01: 6.88, 99.99: 11.375, 100: 10.9135 }
    for (const [t, high] of Object.entries(cases)) expect(road(Number(t)), t).toBeCloseTo(high, 3)
    expect(road(150)).toBe(road(145))
    for (let n = 0; n < 10; n++) {
      expect(pathX(0, n)).toBeCloseTo(0)
      // A point 1.5 beside the middle is as high as the middle itself.
      expect(height(pathX(30, n) + 1.5, -30, n)).toBe(road(30))
    }
  })

  test('always lies the same way', () => {
    expect(trail(4)).toEqual(trail(4))
    // A chapter below the first or above the last is drawn to the nearest one, and a fraction is
    // cut off: 2.7 becomes 2.
    expect([-3, 12, 2.7].map((n) => trail(n).n)).toEqual([0, 9, 2])
    expect(trail(0).rocks).toHaveLength(40)
    // The rocks come from a seeded generator, not from chance. The fraction here is 1674720648 /
    // 2^32, about 0.39, so the first rock lies about 8.9 to the left of the path.
    expect(trail(0).rocks[0]!.x).toBeCloseTo(
      pathX(8) - 5 - 10 * (((397 * 1664525 + 1013904223) % 2 ** 32) / 2 ** 32),
    )
  })

  test('lets nobody walk faster askew, jump in the air or climb a wall', () => {
    const run = create(0)
    // Both inputs at 1 would make a vector of length 1.41 and a speed of about 4.67 if it were not
    // shortened. One simulated second is enough to come up to 3.3.
    for (let i = 0; i < 60; i++) walk(run, { forward: 1, side: 1, cameraYaw: Math.PI / 2 }, 1 / 60, 0, [])
    expect(Math.hypot(run.vx, run.vz)).toBeCloseTo(3.3, 1)
    expect(walk(run, { jump: true }, 1 / 60, 0, [])).toBe(true)
    // The player is still in the air from the line before, so the second jump is refused.
    expect(walk(run, { jump: true }, 1 / 60, 0, [])).toBe(false)
  })
})

describe('the walking story', () => {
  // Within this block these names mean the walking engine and hide the mission functions of the
  // same names imported above.
  const { create, snapshot, step, valid, world } = TavroExpeditionEngine

  test('leads over three places, and goes on from the last one', () => {
    const walker = create(4)
    const heard: string[] = []
    const explore = () => heard.push(...step(walker, { explore: true }).events)
    explore()
    for (const { x, z } of walker.world.points) {
      walkTo(walker, (place) => apart(place, { x, z }) < 2, step)
      explore()
      if (walker.progress !== 1) continue
      // A saved walk is taken up just before the place last discovered, 1.2 back along z. The same
      // save handed to another chapter starts from nothing.
      const later = create(4, snapshot(walker))
      expect([later.progress, later.x, later.z]).toEqual([1, x, z + 1.2])
      expect(create(5, snapshot(walker)).progress).toBe(0)
    }
    expect(heard).toEqual(['far', 'discover', 'discover', 'discover', 'win'])
    expect(walker.phase).toBe('won')
    expect(step(walker, { explore: true }).events).toEqual([])
    expect(valid(snapshot(walker))).toBe(true)
    // Winning chapter 4 opens the next one, hence the highest of 5.
    expect(snapshot(walker)).toEqual({ chapter: 4, progress: 3, highest: 5 })
  })

  test('has its places, its villagers and houses, and no other saves', () => {
    const { points, npcs, houses, beats } = world(-3)
    expect([points, npcs, houses, beats].map(({ length }) => length)).toEqual([3, 3, 3, 3])
    const save = { chapter: 1, progress: 1, highest: 1 }
    for (const change of [{ chapter: 10 }, { progress: 4 }, { highest: -1 }, { chapter: 1.5 }])
      expect(valid({ ...save, ...change }), JSON.stringify(change)).toBe(false)
    expect([null, undefined, 3].some(valid)).toBe(false)
  })
})

describe('a mission', () => {
  test('has its guards, its workers and one ringleader', () => {
    const count = (n: number, difficulty: DifficultyId) =>
      [0, 1, 2].map((group) => world(n, difficulty).enemies.filter((guard) => guard.group === group).length)
    expect(count(0, 'normal')).toEqual([2, 2, 3])
    // The groups belong to the three places in order, and 3, 4 and 7 make fourteen guards in all.
    expect(count(9, 'veteran')).toEqual([3, 4, 7])
    expect(create(0).enemies[0]!.maxHP).toBe(72)
    const last = create(9, null, 'veteran').enemies
    // The ringleader comes last in the list and has 1.7 times the health of the first guard: 130
    // becomes 221.
    expect([last[0]!.maxHP, last.at(-1)!.maxHP]).toEqual([130, 221])
    expect(
      LEVELS.flatMap((level) => story.missions.flatMap((_, n) => world(n, level).enemies)).filter(
        (g) => g.boss,
      ),
    ).toHaveLength(4)
    expect([6, 7].map((n) => world(n).theme)).toEqual(['night', 'river'])
    // What nobody has heard of is played as "normal".
    const { enemies, houses } = world(0, 'unheard' as never)
    expect([enemies.length, houses.length]).toEqual([7, 6])
  })

  test('is taken up from a save that fits, and else begins anew', () => {
    const save = {
      ...snapshot(create(2)),
      progress: 2,
      weapon: 'sidearm',
      lives: 2,
      health: 0,
      defeated: [],
      taken: ['life-1'],
    } as const
    // A health of 0 in a save does not start a dead run: it is filled up to 100, and the sidearm
    // comes with its usual rounds.
    expect(create(2, save)).toMatchObject({ progress: 2, lives: 2, health: 100, ammo: 12, reserve: 24 })
    const fresh = { progress: 0, lives: 3, weapon: 'none' }
    // Another difficulty, another chapter or no lives left each make the save unfit, and the run
    // starts afresh.
    expect(create(2, save, 'hard')).toMatchObject(fresh)
    expect(create(3, save)).toMatchObject(fresh)
    expect(create(2, { ...save, lives: 0 })).toMatchObject(fresh)
    // A save without a combat version has no usable list of beaten guards. Progress decides
    // instead: at 2, the guards of groups 0 and 1 count as beaten.
    const older = create(2, { ...save, combatVersion: undefined })
    expect(older.enemies.filter(({ hp }) => hp > 0).every(({ group }) => group === 2)).toBe(true)
  })

  test('refuses a save that no run has written', () => {
    const save = snapshot(create(0))
    // The way through JSON is the one a stored save takes, so nothing in it may depend on sets or
    // undefined fields.
    expect(valid(JSON.parse(JSON.stringify(save)))).toBe(true)
    // Each entry spoils one field of an otherwise good save. The weapon 'toString' is a name that
    // plain objects inherit, so a careless lookup would find it.
    const wrong = [
      { version: 1 },
      { health: 141 },
      { lives: 6 },
      { ammo: 25 },
      { reserve: 241 },
      { weapon: 'toString' },
      { defeated: Array(16).fill(0) },
      { difficulty: 'unheard' },
    ]
    for (const change of wrong) expect(valid({ ...save, ...change }), JSON.stringify(change)).toBe(false)
    expect([null, undefined, 3, []].some(valid)).toBe(false)
  })

  test('knows what stands in a line of sight', () => {
    const run = create(0)
    const [a, b] = [25, 30].map((t) => ({ x: pathX(t), y: road(t) + 1.4, z: -t }))
    expect(obstacleHit(run, a!, b!)).toBeNull()
    // The far end lies below the ground, so the line has to meet the rising road before it gets
    // there.
    expect(obstacleHit(run, a!, { ...b!, y: -3 })!.y).toBeLessThan(road(30))
    const worker = run.farmers[0]!
    const [left, right] = [-2, 2].map((dx) => ({ x: worker.x + dx, y: worker.y + 1, z: worker.z }))
    expect(obstacleHit(run, left!, right!)).toBeNull()
    // Workers block the line only when the last argument asks for it.
    expect(obstacleHit(run, left!, right!, true)).not.toBeNull()
  })
})

describe('a fight', () => {
  test('needs three sidearm hits, or two with the carbine, at a normal guard', () => {
    for (const [weapon, hits] of [
      ['sidearm', 3],
      ['carbine', 2],
    ] as const) {
      const { run, guard } = duel()
      run.weapon = weapon
      let shots = 0
      // The guard has 72 health. The limit of nine shots ends the loop should they all miss.
      for (; guard.hp > 0 && shots < 9; shots++) {
        // No step runs between the shots, so nothing else would bring the cooldown down.
        run.fireCooldown = 0
        shoot(run, 0, aimedAt(run, guard))
      }
      expect(shots, weapon).toBe(hits)
      expect(run.events.at(-1)).toBe('enemy-down')
      expect(run.defeated.has(guard.id)).toBe(true)
    }
  })

  test('ends a shot on what stands before the muzzle', () => {
    const { run, guard } = duel()
    // The rock stands 2 ahead, and the guard 10 ahead. Seen from 9 up, the line of aim passes the
    // rock at a height of about 7.4 on level ground, well over its 4, so only the way from the
    // muzzle is blocked.
    run.world.rocks.push({ x: run.x, y: run.y, z: run.z - 2, r: 1.5, h: 4 })
    const above = { ...aimedAt(run, guard), origin: { x: run.x, y: run.y + 9, z: run.z } }
    above.direction = { x: guard.x - run.x, y: guard.y + 1.22 - run.y - 9, z: guard.z - run.z }
    shoot(run, 0, above)
    expect(run.events).toEqual(['shoot'])
  })

  test('reloads an empty weapon, and fires no faster than it can', () => {
    const { run, guard } = duel('normal', { at: 35 })
    guard.hp = 0
    expect(steps(run, 60, { shoot: true }).filter((event) => event === 'shoot')).toHaveLength(3)
    run.ammo = 0
    run.fireCooldown = 0
    // Pulling the trigger on an empty weapon starts the reload instead of a shot.
    expect(steps(run, 1, { shoot: true })).toEqual(['reload'])
    expect(steps(run, 82)).toEqual(['reloaded'])
    expect([run.ammo, run.reserve]).toEqual([12, 12])
    // shoot and reload add to the run's events directly, so the list is emptied first. With no
    // reserve the reload adds nothing.
    Object.assign(run, { ammo: 0, reserve: 0, events: [] })
    shoot(run)
    reload(run)
    expect(run.events).toEqual(['empty'])
  })

  test('is harder on who stands still', () => {
    const { run } = duel('normal')
    expect(steps(run, 1)).toEqual(['alert', 'enemy-shoot', 'hurt'])
    // One hit at normal difficulty takes 16 of the 100.
    expect(run.health).toBe(84)
    const easy = duel('easy').run
    easy.vz = -3.3
    expect(steps(easy, 1, { forward: 1 })).toEqual(['alert', 'enemy-shoot'])
  })

  test('costs a life, and in the end the mission', () => {
    for (const [lives, end] of [
      [2, 'down'],
      [1, 'over'],
    ] as const) {
      const { run } = duel()
      // A health of 5 is less than one hit takes, so the first shot decides.
      Object.assign(run, { health: 5, lives })
      expect(steps(run, 1, { explore: true }).at(-1)).toBe(end)
      expect([run.phase, run.lives]).toEqual([end, lives - 1])
      expect(steps(run, 3)).toEqual([])
    }
  })

  test('leaves a medical case to who is well, and a heart to who has five', () => {
    const run = create(0)
    const [heart, medicine] = ['life-1', 'med-0'].map((id) => run.world.pickups.find((it) => it.id === id)!)
    // Copying the pickup's fields onto the run puts the player right on it. The guards are alive
    // here, and being invincible keeps them from changing the health under test.
    Object.assign(run, medicine, { invincible: 99 })
    expect(steps(run, 1)).not.toContain('health')
    run.health = 70
    expect(steps(run, 1)).toContain('health')
    expect(run.health).toBe(100)
    Object.assign(run, heart, { lives: 5 })
    expect(steps(run, 1)).not.toContain('life')
  })

  test('must be over before a worker is free', () => {
    const { run } = duel()
    const point = run.world.points[0]!
    expect(steps(run, 1, { explore: true })).toContain('far')
    // Near enough to reach the worker, so the answer changes from the distance to the guards who
    // are still up.
    Object.assign(run, { x: point.x + 3, y: point.y, z: point.z, invincible: 99 })
    expect(steps(run, 1, { explore: true })).toContain('guarded')
    for (const guard of run.enemies) guard.hp = 0
    expect(steps(run, 1, { explore: true })).toContain('discover')
    // Time for the freed worker to walk away, about 5 along z from where he stood.
    steps(run, 400)
    expect(run.farmers.map(({ rescued }) => rescued)).toEqual([true, false, false])
    expect(run.farmers[0]!.z).toBeCloseTo(run.farmers[0]!.baseZ + 5, 0)
    Object.assign(run, run.world.points[2], { progress: 2 })
    // Only the last two events are compared, since the same step may report others before them.
    expect(steps(run, 1, { explore: true }).slice(-2)).toEqual(['discover', 'win'])
  })
})

describe('every mission can be won', () => {
  test.each(LEVELS)('%s', (difficulty) => {
    // A list of phases, not a single verdict, shows by its position which mission was lost.
    const phases = story.missions.map((_, n) => playMission(n, difficulty).phase)
    expect(phases).toEqual(phases.map(() => 'won'))
  })
})
