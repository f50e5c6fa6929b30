/*
 * Runs the fight on top of walking: supplies, reloading, the player's shots, the guards and the
 * rescue of workers. `step` is the entry for each moment and changes the run in place; what
 * happened is appended to `events`, and shots stay in `shots` for a short while so that they can
 * be drawn. The player acts before the guards, so a guard struck down in this step no longer
 * fires. `aimSolution` decides what a shot would meet, both for `shoot` and for `aimTarget`, so
 * the marked guard and the struck one follow from the same rules.
 */
import {
  type Event,
  type Farmer,
  type Guard,
  MOST_LIVES,
  MOST_ROUNDS,
  obstacleHit,
  type Pickup,
  type Run,
  WEAPONS,
} from './mission'
import { apart, clamp, height, type Point, pushOut, type WalkInput } from './trail'
import { isAtPoint, TavroExpeditionEngine } from './walking'

/** A line of sight through the middle of the picture. */
export interface Ray {
  origin: Point
  direction: Point
}

export interface Input extends WalkInput {
  aiming?: boolean
  aimRay?: Ray | null
  shoot?: boolean
  reload?: boolean
  /** Rescue the worker at the marker. */
  explore?: boolean
}

interface Target {
  enemy: Guard
  /** Where the aim enters the body. */
  point: Point
  head: boolean
  distance: number
}

/** Seconds for which a shot can be seen, and how many the run remembers. */
const SHOT_SEEN = 0.55
export const MOST_SHOTS = 24
const RELOADING = 1.35

/** Moves a run on by one step of time, and leaves in its `events` what happened. */
export function step(run: Run, input: Input = {}, seconds = 1 / 60): Run {
  // Walking gets `explore` switched off, because a rescue here also depends on the guards and is
  // decided at the end of the step.
  TavroExpeditionEngine.step(run, { ...input, explore: false }, seconds)
  if (run.phase !== 'playing') return run
  // A long pause between two pictures counts as 1/30 of a second at most, so timers and guards do
  // not leap.
  const dt = clamp(seconds, 0, 1 / 30)

  run.invincible = Math.max(0, run.invincible - dt)
  run.fireCooldown = Math.max(0, run.fireCooldown - dt)
  run.shots = run.shots.filter((shot) => run.t - shot.time <= SHOT_SEEN)
  if (run.reload > 0) goOnReloading(run, dt)
  for (const pickup of run.world.pickups) if (isInReach(run, pickup)) collect(run, pickup)

  // Has to be set before the shot, as `aimSolution` reads it to choose how much help the aim gets.
  run.aiming = Boolean(input.aiming)
  if (input.reload) reload(run)
  if (input.shoot) shoot(run, input.cameraYaw, input.aimRay)

  for (const guard of run.enemies) if (guard.hp > 0) act(run, guard, dt)
  for (const farmer of run.farmers) goHome(run, farmer, dt)
  if (input.explore && isPlaying(run)) rescue(run)
  return run
}

/** A guard may have ended the run since the step began. */
const isPlaying = (run: Run) => run.phase === 'playing'

// ---- Supplies and weapon

const isInReach = (run: Run, pickup: Pickup) =>
  !run.taken.has(pickup.id) &&
  apart(run, pickup) <= 1.45 &&
  Math.abs(run.y - pickup.y) <= 1.5 &&
  !(pickup.type === 'health' && run.health >= run.world.cfg.health) &&
  !(pickup.type === 'life' && run.lives >= MOST_LIVES)

/**
 * Relies on `isInReach` having turned away what is already taken, and health or lives that are
 * full. Ammunition is taken even near the limit, where the surplus over `MOST_ROUNDS` is lost.
 */
function collect(run: Run, { id, type, kind }: Pickup) {
  run.taken.add(id)
  run.events.push(type)
  const more = (rounds: number) => {
    run.reserve = Math.min(MOST_ROUNDS, run.reserve + rounds)
  }
  if (type === 'weapon') {
    run.weapon = kind!
    run.ammo = WEAPONS[run.weapon].magazine
    more(48)
  }
  if (type === 'ammo') more(36)
  if (type === 'health') run.health = Math.min(run.world.cfg.health, run.health + 45)
  if (type === 'life') run.lives++
}

export function reload(run: Run) {
  const isFull = run.ammo >= WEAPONS[run.weapon].magazine
  if (run.weapon === 'none' || run.reload > 0 || run.reserve <= 0 || isFull) return
  run.reload = RELOADING
  run.events.push('reload')
}

function goOnReloading(run: Run, dt: number) {
  run.reload -= dt
  if (run.reload > 0) return
  run.reload = 0
  // Moves what is missing or what is left, whichever is less: with 4 of 12 rounds loaded and 5 in
  // reserve, 5 move and the magazine holds 9.
  const rounds = Math.min(WEAPONS[run.weapon].magazine - run.ammo, run.reserve)
  run.ammo += rounds
  run.reserve -= rounds
  run.events.push('reloaded')
}

/** One shot along the camera's aim, or straight ahead without one. */
export function shoot(run: Run, yaw = 0, ray: Ray | null = null) {
  if (run.weapon === 'none') return void run.events.push('no-weapon')
  if (run.reload > 0 || run.fireCooldown > 0) return
  // The trigger on an empty magazine starts a reload instead of a shot; 'empty' is reported when
  // there is nothing left to load.
  if (run.ammo <= 0) {
    reload(run)
    if (run.reserve <= 0) run.events.push('empty')
    return
  }
  const { damage, pause } = WEAPONS[run.weapon]
  run.ammo--
  run.fireCooldown = pause
  run.lastShot = run.t
  run.events.push('shoot')

  const { origin, dir, target } = aimSolution(run, yaw, ray)
  const muzzle = above(run, 1.42)
  const aimed = target?.point ?? along(origin, dir, 40)
  // The aim starts at the camera but the shot at the player, so a second line is tested from the
  // muzzle. A rock beside the player can stop a shot although the camera sees past it.
  const stopped = obstacleHit(run, muzzle, aimed, true)
  const isHit = target !== null && !stopped
  if (isHit) strike(run, target.enemy, damage * (target.head ? 1.5 : 1))
  remember(run, muzzle, stopped ?? aimed, false, isHit)
}

function strike(run: Run, guard: Guard, damage: number) {
  guard.hp = Math.max(0, guard.hp - damage)
  run.events.push('hit')
  if (guard.hp > 0) return
  guard.deadAt = run.t
  guard.mode = 'down'
  run.defeated.add(guard.id)
  run.events.push('enemy-down')
}

function remember(run: Run, from: Point, to: Point, enemy: boolean, hit: boolean) {
  run.shots.push({ from, to, enemy, hit, time: run.t })
  if (run.shots.length > MOST_SHOTS) run.shots.shift()
}

const above = ({ x, y, z }: Point, by: number): Point => ({ x, y: y + by, z })
const along = (from: Point, dir: Point, by: number): Point => ({
  x: from.x + dir.x * by,
  y: from.y + dir.y * by,
  z: from.z + dir.z * by,
})

// ---- Aim

/** Body and head, as balls above the feet. The body wins when both are met at once. */
const ZONES = [
  { up: 1.22, radius: 0.34, head: false },
  { up: 1.65, radius: 0.19, head: true },
]
/**
 * Counted along the ray, which may start at the camera behind the player; hence more than the 40
 * allowed between player and guard.
 */
const FARTHEST = 45

/** What a shot along this ray would strike first, or along this yaw when there is no ray. */
export function aimSolution(run: Run, yaw = 0, ray: Ray | null = null) {
  // One number that is not finite makes the whole ray unusable, and the shot then goes level along
  // the yaw from the player.
  const isUsable = ray !== null && [ray.origin, ray.direction].every(isPoint)
  const origin = isUsable ? ray.origin : above(run, 1.42)
  const dir = unit(isUsable ? ray.direction : { x: -Math.sin(yaw), y: 0, z: -Math.cos(yaw) })
  const { assist } = run.world.cfg
  let target: Target | null = null

  for (const enemy of run.enemies) {
    const distance = apart(run, enemy)
    if (enemy.hp <= 0 || distance < 0.3 || distance > 40) continue
    for (const { up, radius, head } of ZONES) {
      const d = { x: enemy.x - origin.x, y: enemy.y + up - origin.y, z: enemy.z - origin.z }
      // How far along the ray the ball's middle lies; this holds because `dir` has length 1. With
      // the middle 10 ahead and 0.3 to the side, `miss` is 0.3. A reach of 0.34 then covers it,
      // and the ray enters at 10 - 0.16 = 9.84.
      const ahead = d.x * dir.x + d.y * dir.y + d.z * dir.z
      if (ahead < 0 || ahead > FARTHEST) continue
      const miss = Math.hypot(d.x - dir.x * ahead, d.y - dir.y * ahead, d.z - dir.z * ahead)
      // Help grows with distance. Along a ray it ends at 0.18 and is smaller while aiming; without
      // one `assist` acts as an angle, and the help has no upper limit of its own.
      const help = isUsable
        ? Math.min(0.18, ahead * assist * (run.aiming ? 0.035 : 0.06))
        : ahead * Math.sin(assist)
      const reach = radius + help
      if (miss > reach) continue
      const entry = Math.max(0, ahead - Math.sqrt(Math.max(0, reach * reach - miss * miss)))
      if (entry >= (target?.distance ?? FARTHEST)) continue
      const point = along(origin, dir, entry)
      // Tested last, for a candidate that would be the nearest so far. One behind an obstacle
      // leaves the earlier target in place.
      if (!obstacleHit(run, origin, point, true)) target = { enemy, point, head, distance: entry }
    }
  }
  return { origin, dir, target }
}

/** The guard whom a shot would strike, or null. */
export const aimTarget = (run: Run, yaw?: number, ray?: Ray | null) =>
  aimSolution(run, yaw, ray).target?.enemy ?? null

const isPoint = ({ x, y, z }: Point) => [x, y, z].every(Number.isFinite)

function unit({ x, y, z }: Point): Point {
  // A direction of length 0 is divided by 1 and stays zero instead of turning into NaN.
  const length = Math.hypot(x, y, z) || 1
  return { x: x / length, y: y / length, z: z / length }
}

// ---- Guards

function act(run: Run, guard: Guard, dt: number) {
  guard.cooldown = Math.max(0, guard.cooldown - dt)
  const distance = apart(run, guard)
  const eyes = above(guard, 1.4)
  const body = above(run, 1.2)
  if (distance >= run.world.cfg.detect || obstacleHit(run, eyes, body, true)) return patrol(run, guard)

  if (!run.alert) {
    run.alert = true
    run.events.push('alert')
  }
  guard.mode = 'attack'
  // Yaw 0 faces towards positive z here, whereas the camera's yaw 0 looks towards negative z.
  guard.yaw = Math.atan2(run.x - guard.x, run.z - guard.z)
  advance(run, guard, distance, dt)
  if (guard.cooldown === 0 && distance < 29) fire(run, guard, eyes, body)
}

/** Around its post. Whoever had advanced is back there at once. */
function patrol(run: Run, guard: Guard) {
  guard.mode = 'patrol'
  const x = guard.baseX + 0.8 * Math.sin(0.5 * run.t + guard.id)
  const z = guard.baseZ + 0.5 * Math.cos(0.4 * run.t + guard.id)
  guard.yaw = Math.atan2(x - guard.x, z - guard.z)
  stand(run, guard, x, z)
}

/** Towards the player and round to one side, though never far from its post. */
function advance(run: Run, guard: Guard, distance: number, dt: number) {
  // Keeping 6 away also rules out a division by zero below. A guard 18 from its post stands still
  // until it loses the player, and `patrol` then puts it back.
  if (distance <= 6 || Math.hypot(guard.x - guard.baseX, guard.z - guard.baseZ) >= 18) return
  const x = (run.x - guard.x) / distance
  const z = (run.z - guard.z) / distance
  const flank = (distance < 18 ? 0.8 : 0.25) * (guard.id % 2 ? 1 : -1)
  // From afar a guard mostly closes in, nearer it mostly circles: at 20 it goes 0.85 ahead and
  // 0.25 sideways, at 10 just 0.12 ahead and 0.8 sideways. Odd and even ids circle in opposite
  // directions.
  const ahead = distance > 11 ? 0.85 : 0.12
  const far = run.world.cfg.pace * dt
  stand(run, guard, guard.x + (x * ahead - z * flank) * far, guard.z + (z * ahead + x * flank) * far)
}

function stand({ world }: Run, guard: Guard, x: number, z: number) {
  guard.x = x
  guard.z = z
  for (const kind of [world.rocks, world.houses, world.trees])
    for (const obstacle of kind) pushOut(guard, obstacle, 0.3)
  guard.y = height(guard.x, guard.z, world.n)
}

function fire(run: Run, guard: Guard, from: Point, to: Point) {
  const { interval, accuracy, damage } = run.world.cfg
  guard.cooldown = interval + 0.16 * (guard.id % 3)
  guard.shotAt = run.t
  guard.shotNumber++
  const isMoving = Math.hypot(run.vx, run.vz) > 2.5
  const chance = isMoving ? accuracy : Math.min(0.94, accuracy + 0.28)
  // A fixed sequence instead of chance. For guard 1, shot 1 gives 56/101, about 0.55, and hits if
  // `chance` is above that; shot 2 gives 93/101, about 0.92. Over 101 shots each remainder comes
  // up once, so the share of hits matches `chance` closely.
  const isHit = ((guard.shotNumber * 37 + guard.id * 19) % 101) / 101 < chance
  remember(run, from, isHit ? to : { x: to.x + 1.2, y: to.y - 0.6, z: to.z + 0.8 }, true, isHit)
  run.events.push('enemy-shoot')
  if (isHit) hurt(run, damage)
}

function hurt(run: Run, damage: number) {
  // Guards take their turns one after another, so a later one may still fire when an earlier one
  // has ended the run. The short `invincible` time lets just one of several simultaneous hits
  // count.
  if (run.invincible > 0 || run.phase !== 'playing') return
  run.health = Math.max(0, run.health - damage)
  run.invincible = 0.25
  run.hurtAt = run.t
  run.events.push('hurt')
  if (run.health > 0) return
  run.lives = Math.max(0, run.lives - 1)
  const end: Event & Run['phase'] = run.lives ? 'down' : 'over'
  run.phase = end
  run.events.push(end)
}

// ---- Workers

/** A rescued worker walks five metres down the trail. */
function goHome(run: Run, farmer: Farmer, dt: number) {
  farmer.rescued = farmer.group < run.progress
  const goal = { x: farmer.baseX, z: farmer.baseZ + 5 }
  const distance = apart(farmer, goal)
  farmer.moving = farmer.rescued && distance >= 0.12
  if (!farmer.moving) return
  const [dx, dz] = [goal.x - farmer.x, goal.z - farmer.z]
  farmer.yaw = Math.atan2(dx, dz)
  // One unit a second. A step is at most 1/30, well below the 0.12 at which the worker stops, so
  // the goal is not overshot.
  farmer.x += (dx / distance) * dt
  farmer.z += (dz / distance) * dt
  farmer.y = height(farmer.x, farmer.z, run.chapter)
}

/**
 * Counts just the group at the current marker; guards left alive at earlier or later ones do not
 * block the rescue.
 */
export const guardsLeft = (run: Run) =>
  run.enemies.filter(({ hp, group }) => hp > 0 && group === run.progress).length

function rescue(run: Run) {
  if (!isAtPoint(run)) return void run.events.push('far')
  if (guardsLeft(run)) return void run.events.push('guarded')
  if (!run.grounded) return
  run.progress++
  // The workers have had their turn in this step already, so without this line they would count as
  // rescued one step late.
  for (const farmer of run.farmers) farmer.rescued = farmer.group < run.progress
  run.invincible = 3
  run.events.push('discover')
  if (run.progress < 3) return
  run.phase = 'won'
  run.events.push('win')
}
