/*
 * Fills the scene with mist, smoke, dust, rain and waving flags, and with the sparks of a catch.
 * The weather is worked out afresh from the run's clock and place at each call of `move`, so it
 * keeps no state between frames and can jump to any time. The sparks work the other way: they
 * carry their own speed and remaining life, and `fly` advances them by the time passed. Dust and
 * rain are laid out around the runner, while mist and smoke keep to fixed places in the land.
 */
import * as THREE from 'three'
import type { Random } from '../../lib/random'
import { painted } from '../adventures/painted'
import type { Triple } from '../adventures/shapes'
import type { Run } from './engine'
import type { Site } from './land'
import { mistPuff } from './textures'

/**
 * These are made elsewhere and changed in place here: the flags get new corner depths and the
 * river's texture is shifted. Of the smoke only the starting places are given.
 */
interface Moving {
  smoke: Triple[]
  flags: THREE.Mesh[]
  river?: THREE.MeshStandardMaterial
}

/** What drifts in the air: mist, smoke, flags, dust and rain. Without motion it all hangs still. */
export function makeWeather(
  scene: THREE.Scene,
  { smoke, flags, river }: Moving,
  { trail, draw, low }: Site,
  still: boolean,
) {
  const isMoon = trail.theme === 'moon'
  const puff = painted(128, 128, mistPuff)
  // Without depth writing, the transparent rim of one puff cannot cut a hole into another behind
  // it.
  const airy = { map: puff, transparent: true, depthWrite: false }
  const mist = new THREE.SpriteMaterial({
    ...airy,
    color: isMoon ? '#87a5c0' : '#dde1cd',
    opacity: trail.theme === 'mist' ? 0.23 : 0.1,
  })
  // The wisps stand 17 apart from x = -10 on, so 15 of them reach to 228 and the 8 of the low
  // setting to 109.
  const wisps = Array.from({ length: low ? 8 : 15 }, (_, i) => {
    const wisp = new THREE.Sprite(mist)
    wisp.position.set(17 * i - 10, 1.5 + 4 * draw(), -8 - 15 * draw())
    wisp.scale.set(14 + 12 * draw(), 4 + 4 * draw(), 1)
    scene.add(wisp)
    return { wisp, home: wisp.position.x }
  })
  const grey = new THREE.SpriteMaterial({ ...airy, color: '#727d7b', opacity: 0.18 })
  // The sprites get their places in `move`; until its first call they all lie at the origin.
  const puffs = smoke.map((home) => {
    const sprite = new THREE.Sprite(grey)
    scene.add(sprite)
    return { sprite, home }
  })

  // Each seed holds an offset from the runner across 40 units, a height up to 9, a depth from -8
  // to 12 and a pace for its swaying.
  const seeds = Array.from({ length: low ? 90 : 200 }, () => [
    40 * draw() - 20,
    9 * draw(),
    20 * draw() - 8,
    0.2 + 0.5 * draw(),
  ]) as [number, number, number, number][]
  const dust = particles(seeds.length)
  const dustLook = {
    size: 0.035,
    color: isMoon ? '#a2bca3' : '#d9c994',
    opacity: 0.5,
    transparent: true,
    depthWrite: false,
  }
  addTo(scene, new THREE.Points(dust.geometry, new THREE.PointsMaterial(dustLook)))

  const isRaining = trail.theme === 'mist' || trail.theme === 'cloud'
  const streaks = low ? 65 : 150
  // A streak needs two points, because LineSegments joins them in pairs.
  const rain = particles(isRaining ? 2 * streaks : 0)
  const rainLook = { color: '#d4e5e7', opacity: 0.25, transparent: true, depthWrite: false }
  if (isRaining) addTo(scene, new THREE.LineSegments(rain.geometry, new THREE.LineBasicMaterial(rainLook)))

  return {
    move(run: Run) {
      // Standing still stops the clock, not the following: dust and rain still go along with
      // run.x.
      const t = still ? 0 : run.t
      river?.map?.offset.set(0.03 * t, 0.006 * Math.sin(0.7 * t))
      // The home place also shifts the phase, so that the wisps do not sway in step.
      for (const { wisp, home } of wisps) wisp.position.x = home + 2 * Math.sin(0.06 * t + home)
      for (const { geometry } of flags) wave(geometry, t)
      for (const [i, { sprite, home }] of puffs.entries()) {
        // The age runs from 0 to 3.2 and starts over. At t = 4 the puff with i = 3 has 4.3 % 3.2 =
        // 1.1: it is 1.1 above its home and 1.77 times as large.
        const age = (0.55 * t + 0.7 * i) % 3.2
        sprite.position.set(home[0] + 0.45 * Math.sin(age), home[1] + age, home[2])
        sprite.scale.setScalar(1 + 0.7 * age)
      }
      for (const [i, [x, y, z, speed]] of seeds.entries()) {
        dust.set(i, run.x + x + 1.2 * Math.sin(t * speed), y + 0.3 * Math.sin(0.3 * t + i), z)
      }
      dust.changed()
      if (!isRaining) return
      for (let i = 0; i < streaks; i++) {
        const [x, , z] = seeds[i % seeds.length]!
        // Drops fall from 10 to -2 and begin again at the top. At t = 1, streak 10 has come down
        // 13.7 % 12 = 1.7 and is at 8.3.
        const y = 10 - ((8 * t + 0.57 * i) % 12)
        rain.set(2 * i, run.x + x, y, z)
        rain.set(2 * i + 1, run.x + x + 0.07, y + 0.55, z)
      }
      rain.changed()
    },
  }
}

/** They follow the runner, so the card need not ask whether they are in the picture. */
function addTo(scene: THREE.Scene, object: THREE.Object3D) {
  // three.js keeps the bounds it first worked out for a geometry, so points that move on would be
  // judged by an old place and vanish.
  object.frustumCulled = false
  scene.add(object)
}

function particles(count: number) {
  const places = new THREE.BufferAttribute(new Float32Array(count * 3), 3).setUsage(THREE.DynamicDrawUsage)
  const geometry = new THREE.BufferGeometry().setAttribute('position', places)
  return {
    geometry,
    set: (i: number, x: number, y: number, z: number) => places.setXYZ(i, x, y, z),
    // Must follow a round of `set`, which only writes to the array; without it the graphics card
    // keeps the old places.
    changed() {
      places.needsUpdate = true
    },
  }
}

/** The cloth swings more the further it is from its pole. */
function wave(geometry: THREE.BufferGeometry, t: number) {
  const corners = geometry.attributes.position!
  for (let i = 0; i < corners.count; i++) {
    const x = corners.getX(i)
    // At x = -0.65 the factor is zero, so the edge at the pole stays fixed; at 0.65 the swing
    // reaches 0.091. Only z is written, so nothing adds up from frame to frame.
    corners.setZ(i, 0.07 * (x + 0.65) * Math.sin(5 * x + 3 * t))
  }
  corners.needsUpdate = true
  geometry.computeVertexNormals()
}

/** Golden sparks that fly from the runner when a pod is taken or a sprite stomped. */
export function makeSparks(scene: THREE.Scene, run: Run, gold: THREE.Material, draw: Random) {
  const mesh = new THREE.InstancedMesh(new THREE.SphereGeometry(0.045, 6, 4), gold, 32)
  addTo(scene, mesh)
  const sparks = Array.from({ length: 32 }, () => ({
    life: 0,
    at: new THREE.Vector3(),
    speed: new THREE.Vector3(),
  }))
  const place = new THREE.Matrix4()
  const taken = ({ collected, defeated }: Run) => collected.size + defeated.size
  // Starts from what the run already holds, so a continued run does not open with a burst.
  let seen = taken(run)
  return {
    fly(run: Run, dt: number) {
      const isBurst = taken(run) > seen
      seen = taken(run)
      mesh.count = 0
      for (const one of sparks) {
        // Sparks still in flight are left alone, so a second burst soon after the first sends out
        // only those that are spent.
        if (isBurst && one.life <= 0) {
          one.at.set(run.x, run.y + 1, 0)
          one.life = 0.45 + 0.35 * draw()
          one.speed.set((draw() - 0.5) * 4, 2 + 3 * draw(), (draw() - 0.5) * 3)
        }
        one.life -= dt
        if (one.life <= 0) continue
        one.speed.y -= 6 * dt
        one.at.addScaledVector(one.speed, dt)
        const size = Math.max(0.1, 2 * one.life)
        // Living sparks are packed into the first slots, since only `count` instances are drawn.
        // One matrix serves for all, as its values are copied into the mesh.
        mesh.setMatrixAt(mesh.count++, place.makeScale(size, size, size).setPosition(one.at))
      }
      mesh.visible = mesh.count > 0
      mesh.instanceMatrix.needsUpdate = mesh.visible
    },
  }
}
