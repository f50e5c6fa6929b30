/*
 * Builds the runner from simple shapes and returns pose, which fits the figure to the run before
 * each picture. Trunk, arms and legs are five groups whose shapes are joined once they are
 * complete, so afterwards only a whole group can move. Position and stride follow straight from
 * the run, while size and turn ease on from the last picture and so depend on earlier calls.
 */
import * as THREE from 'three'
import { joinShapes } from '../adventures/join'
import { shapesIn, type Triple } from '../adventures/shapes'
import type { Run } from './engine'
import type { Site } from './land'

export type Hero = 'Akin' | 'Tola'

/** The runner, feet at the origin, and how the body moves. */
export function makeRunner(scene: THREE.Scene, run: Run, hero: Hero, { materials, draw, low }: Site) {
  const { skin, hair, gold, cloth, cream, white, black, navy, wood, matt } = materials
  const runner = new THREE.Group()
  // The same two sizes as in pose, so a run that is taken up big does not start by growing.
  runner.scale.setScalar(run.big ? 0.98 : 0.64)
  scene.add(runner)
  const [pack, strap] = [matt('#6b7053'), matt('#2c342e')]

  const trunk = shapesIn(runner).group([0, 0, 0])
  const body = shapesIn(trunk, { low })
  body.place(new THREE.CapsuleGeometry(0.25, 0.36, 5, 16), cloth, [0, 1.02, 0])
  body.pillar(0.26, 0.25, 0.13, gold, [0, 0.72, 0])
  body.pillar(0.085, 0.1, 0.16, skin, [0, 1.44, 0])
  body.pillar(0.265, 0.26, 0.08, cream, [0, 1.39, 0])
  body.box([0.42, 0.51, 0.2], pack, [0, 1.09, -0.28])
  body.box([0.29, 0.19, 0.09], pack, [0, 0.95, -0.42])
  for (const side of [-1, 1]) {
    body.box([0.046, 0.54, 0.035], strap, [0.18 * side, 1.1, 0.22])
    body.box([0.13, 0.12, 0.025], gold, [0.18 * side, 1.18, 0.245])
  }

  // Shrinking works from the feet and would pull the head down. The lift of 0.2873 is 1.69 × 0.17,
  // which keeps the face's middle at 1.69.
  const head = body.group([0, 0.2873, 0])
  head.scale.setScalar(0.83)
  const face = shapesIn(head, { low })
  face.ball(0.3, skin, [0, 1.69, 0], [0.87, 1.08, 0.88])
  face.ball(0.055, skin, [0, 1.66, 0.295], [0.9, 0.8, 1])
  for (const side of [-1, 1]) {
    face.ball(0.05, white, [0.105 * side, 1.74, 0.235], [1, 1.12, 0.5])
    face.ball(0.026, black, [0.105 * side, 1.735, 0.269], [1, 1, 0.5])
    face.ball(0.07, skin, [0.26 * side, 1.69, 0], [0.6, 1, 0.7])
    face.box([0.1, 0.018, 0.024], hair, [0.105 * side, 1.81, 0.263]).rotation.z = -0.08 * side
    face.ball(0.064, skin, [0.13 * side, 1.64, 0.22], [1, 0.8, 0.6])
  }
  // The half ring arches upwards by itself; half a turn makes it a smile.
  face.place(new THREE.TorusGeometry(0.055, 0.011, 6, 12, Math.PI), black, [0, 1.56, 0.27]).rotation.z =
    Math.PI
  for (let i = 0; i < 11; i++) {
    // Each tuft takes a number from the shared draw, so another count would also alter what is
    // built after the runner.
    const tuft: Triple = [0.19 * Math.sin(2.4 * i), 1.92 + 0.05 * draw(), 0.16 * Math.cos(2.4 * i)]
    face.ball(0.095, hair, tuft, [1, 0.9, 1])
  }
  face.ball(0.27, hair, [0, 1.8, -0.03], [0.98, 0.75, 0.95])
  if (hero === 'Tola') {
    face.ball(0.17, hair, [0, 1.99, -0.2])
    for (let i = 0; i < 4; i++) face.pillar(0.025, 0.035, 0.43, hair, [(i - 1.5) * 0.075, 1.65, -0.26], 7)
  }

  // The group's origin is the shoulder and the parts hang below it, so turning the group swings
  // the arm from there.
  const [leftArm, rightArm] = [-1, 1].map((side) => {
    const arm = shapesIn(runner).group([0.3 * side, 1.24, 0])
    const { pillar, ball } = shapesIn(arm, { low })
    pillar(0.1, 0.085, 0.33, cloth, [0, -0.15, 0])
    pillar(0.07, 0.08, 0.31, skin, [0, -0.45, 0])
    ball(0.08, skin, [0, -0.63, 0])
    return arm
  }) as [THREE.Group, THREE.Group]
  // Pivots at the hip, 0.71 up. The sole ends 0.705 below that, just clear of the ground.
  const [leftLeg, rightLeg] = [-1, 1].map((side) => {
    const leg = shapesIn(runner).group([0.14 * side, 0.71, 0])
    const { pillar, box } = shapesIn(leg, { low })
    pillar(0.115, 0.105, 0.34, navy, [0, -0.15, 0])
    pillar(0.09, 0.09, 0.3, skin, [0, -0.47, 0])
    box([0.19, 0.09, 0.33], wood, [0, -0.66, 0.07])
    box([0.17, 0.025, 0.055], gold, [0, -0.6, 0.1])
    box([0.2, 0.17, 0.33], strap, [0, -0.6, 0.065])
    return leg
  }) as [THREE.Group, THREE.Group]
  for (const part of [trunk, leftArm, rightArm, leftLeg, rightLeg]) joinShapes(part, materials.plain)

  // Added after the joining, since it is shown, hidden and scaled by itself.
  const ring = shapesIn(runner).place(new THREE.TorusGeometry(0.42, 0.02, 6, 32), gold, [0, 0.035, 0])
  ring.rotation.x = Math.PI / 2

  return {
    pose(run: Run, dt: number) {
      // Walks into the house, away from the camera, at 0.8 a second. The runner vanishes after
      // 1.15 seconds, at about -0.92, before the limit of 1.2 is reached.
      const z = run.phase === 'entering' ? -Math.min(1.2, 0.8 * run.enterTime) : 0
      runner.position.set(run.x, run.y, z)
      // Covers a share of what is left, about 12% at 60 pictures a second. The cap at 1 keeps a
      // long gap from overshooting.
      const size = runner.scale.x + ((run.big ? 0.98 : 0.64) - runner.scale.x) * Math.min(1, 7 * dt)
      runner.scale.setScalar(size)
      // The face looks along +z, to the camera; running turns it further aside than standing.
      const turn = run.facing * (Math.abs(run.vx) > 0.15 ? TURNED : 0.08)
      runner.rotation.y += (turn - runner.rotation.y) * Math.min(1, Math.max(0.1, 12 * dt))
      runner.rotation.z = -0.012 * run.vx
      // The stride widens up to a speed of 7: at 3.5 it is 0.36, half the full swing. It beats
      // with the run's time, so it rests in a pause.
      const swing = 0.72 * Math.min(1, Math.abs(run.vx) / 7) * Math.sin(13 * run.t)
      leftLeg.rotation.x = rightArm.rotation.x = swing
      rightLeg.rotation.x = leftArm.rotation.x = -swing

      runner.visible = run.phase !== 'won' && !(run.phase === 'entering' && run.enterTime > 1.15)
      ring.visible = run.invincible > 0.1
      ring.scale.setScalar(1 + 0.08 * Math.sin(7 * run.t))
    },
  }
}

const TURNED = 0.3
