import * as THREE from 'three'
import type { Ray } from './combat'
import type { Run } from './mission'
import { clamp, height, type Point } from './trail'

/** What stops the camera: how far along the way the line from `a` towards `b` first meets it, from 0 to 1; 1 when never. */
export type Obstacle = (a: THREE.Vector3, b: THREE.Vector3) => number

export type Chase = ReturnType<typeof makeChase>

/**
 * The camera behind the player's right shoulder. The middle of the picture is the aim. Yaw 0 looks up the trail and grows
 * to the left; a positive pitch looks down.
 */
export function makeChase(run: Run, obstacles: Obstacle[]) {
  const camera = new THREE.PerspectiveCamera(59, 1, 0.075, 480)
  const follow = new THREE.Vector3(run.x, run.y, run.z)
  const [ahead, right] = [new THREE.Vector3(), new THREE.Vector3()]
  const [focus, wanted] = [new THREE.Vector3(), new THREE.Vector3()]
  let yaw = 0
  let pitch = 0.02
  let lastShown = 0

  const chase = {
    camera,
    getYaw: () => yaw,
    getPitch: () => pitch,
    /** By a drag of so many pixels. */
    look(dx: number, dy: number) {
      yaw -= 0.004 * dx
      pitch = clamp(pitch + 0.0025 * dy, -0.8, 0.9)
    },
    resetLook() {
      yaw = 0
      pitch = 0.02
    },

    /** Follows the run; without a step of time nothing glides. */
    place(run: Run, dt = 0) {
      const { x, y, z } = run
      if (dt > 0) follow.lerp(focus.set(x, y, z), 1 - Math.exp(-(run.aiming ? 18 : 12) * dt))
      else if (lastShown === 0) follow.set(x, y, z)

      ahead.set(-Math.sin(yaw) * Math.cos(pitch), -Math.sin(pitch), -Math.cos(yaw) * Math.cos(pitch))
      right.set(Math.cos(yaw), 0, -Math.sin(yaw))
      focus.copy(follow).y += 1.58
      const arm = run.aiming ? 2.55 : camera.aspect > 1.5 ? 4.45 : 5.2
      wanted
        .copy(focus)
        .addScaledVector(ahead, -arm)
        .addScaledVector(right, run.aiming ? 0.52 : 0.62)
      wanted.y = Math.max(wanted.y, height(wanted.x, wanted.z, run.chapter) + 0.32)

      const far = wanted.distanceTo(focus)
      const free = Math.min(...obstacles.map((meet) => meet(focus, wanted)))
      if (free < 1) wanted.lerpVectors(focus, wanted, Math.max(0.15, free * far - 0.18) / far)
      camera.position.copy(wanted)
      camera.lookAt(wanted.add(ahead))

      if (dt > 0) camera.fov += ((run.aiming ? 46 : 59) - camera.fov) * (1 - Math.exp(-13 * dt))
      camera.updateProjectionMatrix()
      camera.updateMatrixWorld()
    },

    /** Remembers that this moment has been shown: from now on the camera glides. */
    shown(run: Run) {
      lastShown = run.t
    },

    /** Whether the camera is so near that the player would fill the picture. */
    isAtPlayer: ({ x, y, z }: Run) => camera.position.distanceTo(focus.set(x, y + 1.1, z)) < 0.65,

    /** The line through the middle of the picture, along which shots go. */
    aimRay(run?: Run): Ray {
      if (run) chase.place(run)
      const { x, y, z } = camera.position
      const direction = camera.getWorldDirection(ahead)
      return { origin: { x, y, z }, direction: { x: direction.x, y: direction.y, z: direction.z } }
    },

    /** Where the body of somebody who stands there shows, in hundredths of the picture from its top left corner. */
    aimScreen(point: Point | null | undefined) {
      if (!point) return null
      const { x, y } = wanted.set(point.x, point.y + 1.25, point.z).project(camera)
      return { x: (x + 1) * 50, y: (1 - y) * 50 }
    },
  }
  return chase
}

/** The hillside. */
export function hillside(n: number): Obstacle {
  const place = new THREE.Vector3()
  const above = ({ x, y, z }: Point) => y - height(x, z, n)
  return (a, b) => firstBelow(24, (s) => above(place.lerpVectors(a, b, s)))
}

/** A ball that was stretched, turned and dented: `bulge` tells its surface's distance from the middle in a direction. */
export function boulder(shape: THREE.Object3D, bulge: (x: number, y: number, z: number) => number): Obstacle {
  const inside = inverse(shape)
  const [from, to, at] = [new THREE.Vector3(), new THREE.Vector3(), new THREE.Vector3()]
  const middle = shape.getWorldPosition(new THREE.Vector3())
  const reach = 1.1 * Math.max(...shape.getWorldScale(new THREE.Vector3()).toArray())
  return (a, b) => {
    if (a.distanceTo(middle) > reach + a.distanceTo(b)) return 1
    from.copy(a).applyMatrix4(inside)
    to.copy(b).applyMatrix4(inside)
    return firstBelow(24, (s) => {
      const far = at.lerpVectors(from, to, s).length()
      return far > 1.1 ? far - 1.1 : far - bulge(at.x / far, at.y / far, at.z / far)
    })
  }
}

/** A box with its own size and turn. */
export function block(shape: THREE.Mesh): Obstacle {
  const inside = inverse(shape)
  shape.geometry.computeBoundingBox()
  const room = shape.geometry.boundingBox!.clone()
  const ray = new THREE.Ray()
  const [to, met] = [new THREE.Vector3(), new THREE.Vector3()]
  return (a, b) => {
    ray.origin.copy(a).applyMatrix4(inside)
    to.copy(b).applyMatrix4(inside)
    const far = ray.direction.subVectors(to, ray.origin).length()
    ray.direction.divideScalar(far)
    return ray.intersectBox(room, met) ? Math.min(1, met.distanceTo(ray.origin) / far) : 1
  }
}

function inverse(shape: THREE.Object3D) {
  shape.updateWorldMatrix(true, false)
  return shape.matrixWorld.clone().invert()
}

/** Where on the way from 0 to 1 a distance first falls below zero. */
function firstBelow(steps: number, distance: (s: number) => number) {
  let before = distance(0)
  for (let i = 1; i <= steps; i++) {
    const now = distance(i / steps)
    if (now < 0 && before >= 0) return (i - 1 + before / (before - now)) / steps
    before = now
  }
  return 1
}
