import * as THREE from 'three'
import { BONE, type BoneName } from './body'
import type { Figure, Guardian } from './people'
import { clamp } from './trail'
import type { Weapon } from './weapon'

export interface Pose {
  /** The run's time. */
  t?: number
  /** Metres a second over the ground. */
  speed?: number
  /** Guards hold their weapon up. */
  aim?: boolean
  armed?: boolean
  /** Where the weapon points, in radians; positive is down. */
  aimPitch?: number
  /** The run's time at the last shot. */
  shotAt?: number
  /** The figure is down, for so many seconds. */
  fallen?: boolean
  downTime?: number
  /** A farmer is free; until then they crouch. */
  rescued?: boolean
}

const STANDING: Required<Pose> = {
  t: 0,
  speed: 0,
  aim: false,
  armed: true,
  aimPitch: 0,
  shotAt: -10,
  fallen: false,
  downTime: 0,
  rescued: false,
}

/** Poses one figure for one picture. Place and turn its root first. */
export function animate(figure: Figure | Guardian, pose: Pose = {}): void {
  const whole = { ...STANDING, ...pose }
  if ('real' in figure) poseGuardian(figure, whole)
  else poseFigure(figure, whole)
  fall(figure.root, whole)
}

function poseFigure(figure: Figure, pose: Required<Pose>): void {
  const { t, speed, aim, armed, aimPitch, shotAt, rescued } = pose
  const { joints, weapon, role } = figure
  const bone = (name: BoneName) => figure.bones[BONE[name]]!
  const since = t - shotAt
  const isAiming = aim && armed
  bone('hips').position.y = joints.hips[1] + 0.004 * Math.sin(2.1 * t)
  bone('chest').rotation.x = isAiming
    ? 0.7 * aimPitch - (since < 0.12 ? 0.035 : 0)
    : 0.008 * Math.sin(1.9 * t)
  bone('chest').rotation.y = 0.01 * Math.sin(2 * t)
  bone('head').rotation.x = isAiming ? 0.25 * aimPitch : 0

  const walk = Math.min(1, speed / 3.3)
  const wave = Math.sin(t * (speed > 4 ? 10 : 7)) * walk
  bone('lthigh').rotation.set(0.55 * wave, 0, -0.1)
  bone('rthigh').rotation.set(-0.55 * wave, 0, 0.1)
  bone('lshin').rotation.x = 0.85 * Math.max(0, -wave)
  bone('rshin').rotation.x = 0.85 * Math.max(0, wave)
  if (isAiming) takeHold(figure)
  else {
    figure.holds = false
    for (const [side, s] of SIDES) {
      if (aim) {
        bone(`${side}arm`).rotation.set(-1.05, 0.12 * s, -0.57 * s)
        bone(`${side}forearm`).rotation.set(-0.25, 0, -0.08 * s)
      } else {
        bone(`${side}arm`).rotation.set(-0.35 * wave * s, 0, -0.57 * s)
        bone(`${side}forearm`).rotation.set(-0.08, 0, 0)
      }
    }
  }
  const isCaptive = role === 'farmer' && !rescued
  bone('hips').rotation.x = isCaptive ? 0.12 : 0
  if (isCaptive) {
    for (const [side] of SIDES) {
      bone(`${side}thigh`).rotation.x = -0.5
      bone(`${side}shin`).rotation.x = 0.7
    }
  }
  weapon.g.visible = armed && role === 'enemy'
  weapon.g.rotation.x = since >= 0 && since < 0.12 ? -0.1 * (1 - since / 0.12) : 0
  flash(weapon, pose)
}

const SIDES = [
  ['l', 1],
  ['r', -1],
] as const

/** Where the chest carries grip and fore-end, in the body's rest pose. */
const GRIP = new THREE.Vector3(-0.12, 1.19, 0.325)
const FORE_END = new THREE.Vector3(-0.095, 1.26, 0.51)

/** Both hands lie on the weapon: as it does, they hang from the chest, so that once is enough. */
function takeHold(figure: Figure): void {
  if (figure.holds) return
  reachFor(figure, 'r', GRIP)
  reachFor(figure, 'l', FORE_END)
  figure.holds = true
}

function flash(weapon: Weapon, { t, shotAt, armed }: Required<Pose>) {
  weapon.flash.visible = armed && t >= shotAt && t - shotAt < 0.075
}

/** Tips over, sinks and is gone. */
function fall(root: THREE.Object3D, { fallen, downTime }: Required<Pose>) {
  root.rotation.z = fallen ? Math.min(1.35, 2.5 * downTime) : 0
  root.position.y -= fallen ? Math.min(0.35, 0.5 * downTime) : 0
  root.visible = !fallen || downTime < 1.5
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
  const upper = bones[BONE[`${side}arm`]]!.quaternion.setFromUnitVectors(
    between(shoulder, elbow),
    between(shoulder, bent),
  )
  const lower = between(bent, goal).applyQuaternion(upper.clone().invert())
  bones[BONE[`${side}forearm`]]!.quaternion.setFromUnitVectors(between(elbow, wrist), lower)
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

function poseGuardian(guardian: Guardian, pose: Required<Pose>): void {
  const { t, speed, armed, aimPitch, shotAt } = pose
  const { mixer, clips, mixBones, weapon, root } = guardian
  const run = speed > 4 ? 0.9 : 0
  const walk = Math.min(1, speed / 2.7) * (1 - run)
  clips.Idle?.setEffectiveWeight(1 - walk - run)
  clips.Walk?.setEffectiveWeight(walk)
  clips.Run?.setEffectiveWeight(run)
  mixer.update(clamp(t - guardian.lastT, 0, 0.1))
  guardian.lastT = t

  weapon.g.visible = armed
  weapon.g.rotation.x = aimPitch - (t - shotAt < 0.1 ? 0.08 : 0)
  flash(weapon, pose)
  root.updateMatrixWorld(true)
  if (!armed) return
  const facing = root.getWorldQuaternion(new THREE.Quaternion())
  for (const [side, x, goal] of HOLDS) {
    reachInRoom(
      mixBones[`${side}Arm`],
      mixBones[`${side}ForeArm`],
      mixBones[`${side}Hand`],
      weapon.g.localToWorld(new THREE.Vector3(...goal)),
      new THREE.Vector3(x, -1, 0).applyQuaternion(facing),
    )
  }
}

const HOLDS: [side: 'Left' | 'Right', hint: number, at: [x: number, y: number, z: number]][] = [
  ['Right', -1, [0, -0.09, 0.015]],
  ['Left', 1, [0.025, 0.015, 0.22]],
]
