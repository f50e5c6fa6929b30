/*
 * Draws the run's shots anew on each call of the function that addShots returns. The objects are
 * made once, as a fixed pool: shot i owns beam i and the five points from i * SPARKS on, so the
 * list must not outgrow MOST_SHOTS. Each side has a single light, shared by all its shots.
 */
import * as THREE from 'three'
import { MOST_SHOTS } from './combat'
import type { Run } from './mission'
import type { Weapon } from './weapon'

const SPARKS = 5
const BLOOD = new THREE.Color().setRGB(0.6, 0.025, 0.018)
const SPARK = new THREE.Color().setRGB(0.86, 0.72, 0.4)
const UP = new THREE.Vector3(0, 1, 0)

/** Shots as they can be seen: a beam, light at the muzzle, and what flies off where they end. */
export function addShots(
  scene: THREE.Scene,
  weapon: Weapon,
  { low, blood }: { low: boolean; blood: boolean },
) {
  // One unit long with its middle at the origin, so scale.y is a beam's length and its position is
  // the midpoint between muzzle and target.
  const shape = new THREE.CylinderGeometry(0.014, 0.014, 1, 6)
  const [ours, theirs] = ['#ffe4a0', '#f38d52'].map((color) => new THREE.MeshBasicMaterial({ color }))
  const beams = Array.from({ length: MOST_SHOTS }, () => {
    const beam = new THREE.Mesh(shape, ours)
    beam.visible = false
    return beam
  })
  const [ourLight, theirLight] = ['#ffd995', '#ffb36f'].map((color) => new THREE.PointLight(color, 0, 4))

  const places = new THREE.BufferAttribute(new Float32Array(MOST_SHOTS * SPARKS * 3), 3)
  const colours = new THREE.BufferAttribute(new Float32Array(MOST_SHOTS * SPARKS * 3), 3)
  const cloud = new THREE.BufferGeometry().setAttribute('position', places).setAttribute('color', colours)
  const sparks = new THREE.Points(
    cloud,
    new THREE.PointsMaterial({
      size: 0.065,
      vertexColors: true,
      transparent: true,
      opacity: 0.85,
      depthWrite: false,
    }),
  )
  // Bounds would be worked out once and not follow the buffer as it is rewritten, so the cloud
  // could vanish while its sparks are in view.
  sparks.frustumCulled = false
  scene.add(...beams, ourLight!, theirLight!, sparks)
  const [from, to, way] = [new THREE.Vector3(), new THREE.Vector3(), new THREE.Vector3()]

  /** The figures stand where they are: a beam leaves the weapon that is drawn. */
  return ({ shots, t }: Run) => {
    ourLight!.intensity = theirLight!.intensity = 0
    beams.forEach((beam, i) => {
      const shot = shots[i]
      beam.visible = false
      if (!shot) return
      const age = t - shot.time
      to.copy(shot.to as THREE.Vector3)
      if (age < 0.1) {
        if (shot.enemy) from.copy(shot.from as THREE.Vector3)
        else weapon.muzzle.getWorldPosition(from)
        way.subVectors(to, from)
        beam.visible = true
        beam.material = shot.enemy ? theirs! : ours!
        beam.position.addVectors(from, to).multiplyScalar(0.5)
        // The length must be read before the next line normalizes way in place. The lower limit
        // avoids a scale of zero, which has no inverse.
        beam.scale.y = Math.max(0.001, way.length())
        beam.quaternion.setFromUnitVectors(UP, way.normalize())
        beam.updateMatrixWorld()
      }
      // This limit has to stay below the 0.1 above, because from is filled only there.
      if (age < 0.075) {
        const light = shot.enemy ? theirLight! : ourLight!
        light.position.copy(from)
        light.intensity = low ? 1.5 : 4
        light.updateMatrixWorld()
      }
      // After half a second a spark is up to 1.5 out on each axis and has dropped by 0.75.
      const spread = 3 * age
      for (let j = 0; j < SPARKS; j++) {
        const a = 2.4 * j + i
        const at = i * SPARKS + j
        places.setXYZ(
          at,
          to.x + spread * Math.sin(a),
          to.y + spread * Math.cos(a) - 3 * age * age,
          to.z + spread * Math.sin(1.3 * a),
        )
        const { r, g, b } = blood && shot.hit ? BLOOD : SPARK
        colours.setXYZ(at, r, g, b)
      }
    })
    places.needsUpdate = colours.needsUpdate = true
    cloud.setDrawRange(0, shots.length * SPARKS)
  }
}
