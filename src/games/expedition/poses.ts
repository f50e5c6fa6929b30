import * as THREE from 'three'
import type { BoneName } from './body'
import type { Figure, Guardian } from './people'
import { clamp } from './trail'
import type { Weapon } from './weapon'

interface Pose {
  /** The run's time. */
  t: number
  /** Metres a second over the ground. */
  speed: number
  shotAt: number
  /** Seconds since the figure went down; null while it stands. */
  downFor: number | null
}

/** Guards hold their weapon up, farmers crouch until they are free. Place and turn the root first. */
export function poseFigure(figure: Figure, { t, speed, shotAt, downFor }: Pose, isFree = true): void {
  const { bones, joints, weapon, root } = figure
  bones.hips.position.y = joints.hips[1] + 0.004 * Math.sin(2.1 * t)
  bones.chest.rotation.x = weapon ? (t - shotAt < 0.12 ? -0.035 : 0) : 0.008 * Math.sin(1.9 * t)
  bones.chest.rotation.y = 0.01 * Math.sin(2 * t)

  const walk = Math.min(1, speed / 3.3)
  const wave = Math.sin(t * (speed > 4 ? 10 : 7)) * walk
  bones.lthigh.rotation.set(0.55 * wave, 0, -0.1)
  bones.rthigh.rotation.set(-0.55 * wave, 0, 0.1)
  bones.lshin.rotation.x = 0.85 * Math.max(0, -wave)
  bones.rshin.rotation.x = 0.85 * Math.max(0, wave)
  for (const [side, s] of weapon ? [] : SIDES) {
    bones[`${side}arm`].rotation.set(-0.35 * wave * s, 0, -0.57 * s)
    bones[`${side}forearm`].rotation.set(-0.08, 0, 0)
  }
  bones.hips.rotation.x = isFree ? 0 : 0.12
  if (!isFree) {
    for (const [side] of SIDES) {
      bones[`${side}thigh`].rotation.x = -0.5
      bones[`${side}shin`].rotation.x = 0.7
    }
  }
  if (weapon) kick(weapon, t - shotAt)
  fall(root, downFor)
}

/** A guard's hands stay on the weapon: both hang from the chest. */
export function holdWeapon(figure: Figure): void {
  reachFor(figure, 'r', GRIP)
  reachFor(figure, 'l', FORE_END)
}

const SIDES = [
  ['l', 1],
  ['r', -1],
] as const

/** Where the chest carries grip and fore-end, in the body's rest pose. */
const GRIP = new THREE.Vector3(-0.12, 1.19, 0.325)
const FORE_END = new THREE.Vector3(-0.095, 1.26, 0.51)

function kick({ group, flash }: Weapon, since: number) {
  flash.visible = since >= 0 && since < 0.075
  group.rotation.x = since >= 0 && since < 0.12 ? -0.1 * (1 - since / 0.12) : 0
}

/** Tips over, sinks and is gone. */
function fall(root: THREE.Object3D, downFor: number | null) {
  root.rotation.z = downFor === null ? 0 : Math.min(1.35, 2.5 * downFor)
  root.position.y -= downFor === null ? 0 : Math.min(0.35, 0.5 * downFor)
  root.visible = downFor === null || downFor < 1.5
}

// ---- Arms

/** The elbow of an arm that reaches from its shoulder for a goal, bent the way of the hint. */
function elbowOf(
  shoulder: THREE.Vector3,
  goal: THREE.Vector3,
  upper: number,
  lower: number,
  hint: THREE.Vector3,
  spare: number,
) {
  const way = goal.clone().sub(shoulder)
  const far = clamp(way.length(), 0.001, upper + lower - spare)
  way.normalize()
  const along = (upper ** 2 - lower ** 2 + far ** 2) / (2 * far)
  const aside = hint.clone().addScaledVector(way, -hint.dot(way)).normalize()
  const out = Math.sqrt(Math.max(0, upper ** 2 - along ** 2))
  return shoulder.clone().addScaledVector(way, along).addScaledVector(aside, out)
}

const between = (a: THREE.Vector3, b: THREE.Vector3) => b.clone().sub(a).normalize()

/** Turns an arm of the rest pose so that its hand lies at a place of that pose. */
function reachFor({ bones, joints }: Figure, side: 'l' | 'r', goal: THREE.Vector3) {
  const joint = (name: BoneName) => new THREE.Vector3(...joints[name])
  const [shoulder, elbow, wrist] = [joint(`${side}arm`), joint(`${side}forearm`), joint(`${side}hand`)]
  const hint = new THREE.Vector3(side === 'l' ? 1 : -1, -1, -0.2)
  const bent = elbowOf(shoulder, goal, elbow.distanceTo(shoulder), wrist.distanceTo(elbow), hint, 0.005)
  const upper = bones[`${side}arm`].quaternion.setFromUnitVectors(
    between(shoulder, elbow),
    between(shoulder, bent),
  )
  const lower = between(bent, goal).applyQuaternion(upper.clone().invert())
  bones[`${side}forearm`].quaternion.setFromUnitVectors(between(elbow, wrist), lower)
}

/** The same for a loaded model, whose bones have axes of their own: everything is measured in the room. */
function reachInRoom(
  upper: THREE.Object3D | undefined,
  lower: THREE.Object3D | undefined,
  hand: THREE.Object3D | undefined,
  goal: THREE.Vector3,
  hint: THREE.Vector3,
) {
  if (!upper || !lower || !hand) return
  const at = (bone: THREE.Object3D) => new THREE.Vector3().setFromMatrixPosition(bone.matrixWorld)
  const [shoulder, elbow, wrist] = [at(upper), at(lower), at(hand)]
  const bent = elbowOf(shoulder, goal, elbow.distanceTo(shoulder), wrist.distanceTo(elbow), hint, 0.002)
  turnInRoom(upper, between(shoulder, elbow), between(shoulder, bent))
  turnInRoom(lower, between(at(lower), at(hand)), between(at(lower), goal))
}

function turnInRoom(bone: THREE.Object3D, from: THREE.Vector3, to: THREE.Vector3) {
  const turned = new THREE.Quaternion()
    .setFromUnitVectors(from, to)
    .multiply(bone.getWorldQuaternion(new THREE.Quaternion()))
  bone.quaternion.copy(bone.parent!.getWorldQuaternion(new THREE.Quaternion()).invert().multiply(turned))
  bone.updateMatrixWorld(true)
}

// ---- The player

/** `pitch` is the camera's: the weapon points where the player looks. */
export function poseGuardian(
  guardian: Guardian,
  { t, speed, shotAt, downFor }: Pose,
  isArmed: boolean,
  pitch: number,
): void {
  const { mixer, clips, bones, weapon, root } = guardian
  const run = speed > 4 ? 0.9 : 0
  const walk = Math.min(1, speed / 2.7) * (1 - run)
  clips.Idle?.setEffectiveWeight(1 - walk - run)
  clips.Walk?.setEffectiveWeight(walk)
  clips.Run?.setEffectiveWeight(run)
  mixer.update(clamp(t - guardian.posedAt, 0, 0.1))
  guardian.posedAt = t

  const since = t - shotAt
  weapon.group.visible = isArmed
  weapon.group.rotation.x = pitch - (since < 0.1 ? 0.08 : 0)
  weapon.flash.visible = since >= 0 && since < 0.075
  root.updateMatrixWorld(true)
  if (isArmed) {
    const facing = root.getWorldQuaternion(new THREE.Quaternion())
    for (const [side, x, goal] of HOLDS) {
      reachInRoom(
        bones[`${side}Arm`],
        bones[`${side}ForeArm`],
        bones[`${side}Hand`],
        weapon.group.localToWorld(new THREE.Vector3(...goal)),
        new THREE.Vector3(x, -1, 0).applyQuaternion(facing),
      )
    }
  }
  fall(root, downFor)
}

const HOLDS: [side: 'Left' | 'Right', hint: number, at: [x: number, y: number, z: number]][] = [
  ['Right', -1, [0, -0.09, 0.015]],
  ['Left', 1, [0.025, 0.015, 0.22]],
]
