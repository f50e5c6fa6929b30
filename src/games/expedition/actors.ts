/*
 * Puts the people, supplies and gold marker of a mission into a three.js scene and keeps them in
 * step with it. Each add function builds its models once and hands back what updates them from a
 * Run, which stays the single source of positions, health and progress. The updates write to the
 * models and never to the run. Bobbing and turning are worked out from the run's clock t instead
 * of being added up, so a missed update leaves no drift.
 */
import * as THREE from 'three'
import { joinShapes } from '../adventures/join'
import { shapesIn } from '../adventures/shapes'
import type { Chase } from './camera'
import type { Materials } from './materials'
import type { Guard, Pickup, Run } from './mission'
import type { Hero, Humans } from './people'
import { apart } from './trail'

interface Stage {
  scene: THREE.Scene
  materials: Materials
  people: Humans
  /**
   * Guards and workers cast no shadow when this is set.
   */
  low: boolean
  /** Nothing bobs for a member who has asked for no motion. */
  still: boolean
}

export function addPlayer({ scene, people }: Stage, hero: Hero) {
  const guardian = people.make('player', hero)
  scene.add(guardian.root)
  return {
    weapon: guardian.weapon,
    pose(run: Run, { getYaw, getPitch }: Chase) {
      const { x, y, z, t, lastShot, hurtAt, phase } = run
      // Height is left out, so moving straight up or down does not count as walking.
      const speed = Math.hypot(run.vx, run.vz)
      const isArmed = run.weapon !== 'none'
      // Whoever holds a weapon looks where the camera looks, unless on the way somewhere.
      const looksAhead = isArmed && (run.aiming || speed < 0.2 || t - lastShot < 0.7)
      guardian.root.position.set(x, y, z)
      // The camera's yaw needs half a turn added while run.yaw is used as it stands; without it an
      // armed player would face the opposite way.
      guardian.root.rotation.y = looksAhead ? getYaw() + Math.PI : run.yaw
      people.animate(guardian, {
        t,
        speed,
        aim: isArmed,
        armed: isArmed,
        aimPitch: getPitch(),
        shotAt: lastShot,
        fallen: phase === 'down' || phase === 'over',
        downTime: Math.max(0, t - hurtAt),
      })
    },
    // Calling pose afterwards moves the figure but does not make it visible again.
    hide: () => {
      guardian.root.visible = false
    },
  }
}

/** The guards with their bars of health, and the workers with a badge until they are free. */
export function addOthers({ scene, materials, people, low }: Stage, run: Run) {
  // Figures are tied to guards by id, so the run passed in later may hold new objects in another
  // order. Each id must still be found there: a fallen guard has to stay in the list, or placing
  // its figure would throw. The same goes for the workers.
  const guards = run.enemies.map(({ id }) => {
    const figure = people.make('enemy')
    figure.body.castShadow = !low
    scene.add(figure.root)
    return { id, figure }
  })
  const showHealth = addHealthBars(scene, run.enemies)
  const badge = materials.matt('#75b997', { emissive: '#325c42', emissiveIntensity: 0.4 })
  const farmers = run.farmers.map(({ id }) => {
    const figure = people.make('farmer')
    figure.body.castShadow = !low
    const mark = new THREE.Mesh(new THREE.OctahedronGeometry(0.075), badge)
    mark.position.y = 2
    // As a child of the figure's root the badge follows the worker without being placed again.
    figure.root.add(mark)
    scene.add(figure.root)
    return { id, figure, mark }
  })

  return (run: Run, yaw: number) => {
    const { t } = run
    for (const { id, figure } of guards) {
      const guard = run.enemies.find((one) => one.id === id)!
      place(figure.root, guard)
      // The pace is chosen from the guard's mode, not measured. Until deadAt is set it falls back
      // to t, which keeps downTime at 0.
      people.animate(figure, {
        t,
        speed: guard.mode === 'attack' ? 1.2 : 0.6,
        aim: true,
        shotAt: guard.shotAt,
        fallen: guard.hp <= 0,
        downTime: Math.max(0, t - (guard.deadAt ?? t)),
      })
    }
    showHealth(run, yaw)
    for (const { id, figure, mark } of farmers) {
      const farmer = run.farmers.find((one) => one.id === id)!
      place(figure.root, farmer)
      people.animate(figure, { t, speed: farmer.moving ? 1 : 0, rescued: farmer.rescued, armed: false })
      mark.visible = !farmer.rescued
    }
  }
}

/** Over each guard who is near, always turned to the player. The ringleader's is amber. */
function addHealthBars(scene: THREE.Scene, guards: Guard[]) {
  // One instanced mesh draws all the bars together. Its size is fixed by the guards present at the
  // start, and a bar belongs to a place in the list, not to an id. The enemies must therefore keep
  // their order and number, or colours and bars would no longer match.
  const bars = new THREE.InstancedMesh(
    new THREE.PlaneGeometry(0.6, 0.055),
    new THREE.MeshBasicMaterial(),
    guards.length,
  )
  for (const [i, { boss }] of guards.entries())
    bars.setColorAt(i, new THREE.Color(boss ? '#f4ba58' : '#c84d43'))
  // Culling would test a bounding sphere that does not follow the changing instance matrices, so
  // bars in plain view could vanish.
  bars.frustumCulled = false
  scene.add(bars)
  // A scratch object for composing each matrix. It never joins the scene, so updateMatrix has to
  // be called by hand.
  const bar = new THREE.Object3D()
  return (run: Run, yaw: number) => {
    for (const [i, guard] of run.enemies.entries()) {
      const isSeen = guard.hp > 0 && apart(guard, run) < 30
      bar.position.set(guard.x, guard.y + 2.05, guard.z)
      bar.rotation.y = yaw
      // The width follows the health left: 25 of 100 makes the 0.6 plane 0.15 wide, shrinking
      // towards its middle. An instance has no visible flag of its own, so a scale of 0 hides it.
      bar.scale.set(guard.hp / guard.maxHP, 1, 1).multiplyScalar(isSeen ? 1 : 0)
      bar.updateMatrix()
      bars.setMatrixAt(i, bar.matrix)
    }
    // Without this flag the graphics card would keep drawing the earlier matrices.
    bars.instanceMatrix.needsUpdate = true
  }
}

function place(root: THREE.Object3D, { x, y, z, yaw }: { x: number; y: number; z: number; yaw: number }) {
  root.position.set(x, y, z)
  root.rotation.y = yaw
}

// ---- Supplies and the way

export function addPickups(stage: Stage, run: Run) {
  const models = run.world.pickups.map((pickup) => {
    const model = new THREE.Group()
    // The parts are built and joined around the origin, and the group is moved to its place
    // afterwards.
    build(model, pickup, stage)
    joinShapes(model, stage.materials.plain)
    model.position.set(pickup.x, pickup.y + 0.1, pickup.z)
    stage.scene.add(model)
    return { pickup, model }
  })
  return ({ taken, t }: Run) => {
    for (const { pickup, model } of models) {
      model.visible = !taken.has(pickup.id)
      // Using z as the phase lets supplies at different depths bob out of step. The height stays
      // within 0.035 of its resting place, 0.1 above the pickup's own.
      model.position.y = pickup.y + 0.1 + (stage.still ? 0 : 0.035 * Math.sin(2 * t + pickup.z))
    }
  }
}

function build(model: THREE.Group, { type }: Pickup, { people, materials: { matt } }: Stage) {
  const { box, ball, pillar } = shapesIn(model)
  const green = matt('#39654e')
  if (type === 'weapon') {
    box([0.75, 0.17, 0.45], matt('#665c47'), [0, 0.06, 0])
    const { g, flash } = people.makeWeapon()
    // Taken off before the weapon joins the model, so the one lying on its box has no flash and
    // joinShapes does not meet it.
    flash.removeFromParent()
    g.position.set(0, 0.19, -0.1)
    g.rotation.set(0, 0.85, Math.PI / 2)
    model.add(g)
  }
  if (type === 'ammo') {
    box([0.35, 0.22, 0.23], green, [0, 0.12, 0])
    const brass = matt('#b9a36b', { metalness: 0.7, roughness: 0.35 })
    for (const x of [-0.09, 0, 0.09]) pillar(0.018, 0.02, 0.14, brass, [x, 0.3, 0], 10)
  }
  if (type === 'health') {
    box([0.38, 0.22, 0.28], matt('#ddd5bd'), [0, 0.13, 0])
    box([0.18, 0.025, 0.055], green, [0, 0.255, 0])
    // Set 0.003 higher than the bar it crosses, since two top faces in the same plane would
    // flicker.
    box([0.055, 0.025, 0.18], green, [0, 0.258, 0])
  }
  if (type === 'life') {
    const heart = matt('#a4c877', { emissive: '#485f24', emissiveIntensity: 0.5 })
    for (const x of [-0.065, 0.065]) ball(0.11, heart, [x, 0.3, 0])
    pillar(0.15, 0, 0.23, heart, [0, 0.19, 0], 12)
  }
}

/** The gold marker that leads to the weapon first, then from worker to worker. */
export function addMarker({ scene, materials: { gold }, still }: Stage) {
  const marker = new THREE.Group()
  const stone = new THREE.Mesh(new THREE.OctahedronGeometry(0.24), gold)
  // A torus is made standing upright in the xy plane; the quarter turn lays it flat. Raised by
  // 0.045 with a tube radius of 0.025, its underside clears the marker's base by 0.02.
  const ring = new THREE.Mesh(new THREE.TorusGeometry(0.8, 0.025, 8, 48).rotateX(Math.PI / 2), gold)
  ring.position.y = 0.045
  marker.add(stone, ring)
  scene.add(marker)
  return ({ weapon, progress, t, world }: Run) => {
    marker.visible = progress < 3
    // Relies on the first pickup being the weapon. Once armed, a progress of 1 leads to points[1].
    // The cap at 2 matters after the last worker, when the marker is hidden but its position is
    // still read.
    const { x, y, z } = weapon === 'none' ? world.pickups[0]! : world.points[Math.min(progress, 2)]!
    marker.position.set(x, y, z)
    stone.rotation.y = t
    stone.position.y = 2.4 + (still ? 0 : 0.1 * Math.sin(2 * t))
  }
}
