/*
 * Builds the 3D picture of one trail and returns a handle that draws the run, fits the size,
 * changes the view and gives everything back. One generator, seeded by the level, serves the
 * builders in turn, so a trail looks alike on every visit and a changed building order changes its
 * look. Each render first fits the size and poses the moving parts, then leads camera and lights
 * after the runner, and draws last.
 */
import * as THREE from 'three'
import { seeded } from '../../lib/random'
import { expose } from '../../ui/expose'
import { prefersStill } from '../../ui/motion'
import { freeScene } from '../adventures/free'
import { joinShapes } from '../adventures/join'
import { isSpared, type Quality } from '../adventures/stage'
import { buildCamps, buildThemeProps } from './buildings'
import { type Run, TavroHillsEngine } from './engine'
import { makeFinds } from './finds'
import { buildLand, type Site } from './land'
import { makeMaterials } from './materials'
import { AIR } from './palette'
import { type Hero, makeRunner } from './runner'
import { hangOrb, hangSky } from './sky'
import { makeSparks, makeWeather } from './weather'

export type View = 'cinematic' | 'classic'

interface Options {
  quality: Quality
  hero: Hero
  camera: View
}

export type Scene = ReturnType<typeof create>

/** The trail of a run in 3D. It only shows the run and never changes it. */
export const TavroHills3D = { create }
expose('TavroHills3D', TavroHills3D)

function create(canvas: HTMLCanvasElement, run: Run, { quality, hero, camera: view }: Options) {
  const trail = TavroHillsEngine.level(run.level)
  const air = AIR[trail.theme]
  const isMoon = trail.theme === 'moon'
  const low = isSpared(quality)
  const still = prefersStill()
  const draw = seeded(81337 + 607 * run.level)

  const renderer = new THREE.WebGLRenderer({ canvas, antialias: true, powerPreference: 'high-performance' })
  // Caps the pixels: a screen with ratio 3 is drawn at 1.75, or at 1.25 when low, which is about a
  // sixth of its pixels.
  renderer.setPixelRatio(Math.min(devicePixelRatio || 1, low ? 1.25 : 1.75))
  renderer.shadowMap.enabled = true
  // When this is off, shadows are renewed only in pictures where render sets needsUpdate.
  renderer.shadowMap.autoUpdate = !low
  renderer.toneMapping = THREE.ACESFilmicToneMapping
  renderer.toneMappingExposure = isMoon ? 1.08 : 0.98

  const scene = new THREE.Scene()
  scene.fog = new THREE.FogExp2(air.haze, trail.theme === 'mist' ? 0.023 : 0.012)
  const forgetSky = hangSky(scene, trail, air, draw)
  const orb = hangOrb(scene, trail)
  const camera = new THREE.PerspectiveCamera(53, 1, 0.1, 180)
  const sun = lightUp(scene, air.sun, isMoon, low)

  const materials = makeMaterials(draw)
  const site: Site = { trail, air, low, draw, materials, leaves: new THREE.Color(air.leaves) }
  const world = new THREE.Group()
  scene.add(world)
  const river = buildLand(world, site)
  buildThemeProps(world, site)
  // The banner is kept apart because render swaps its material at the checkpoint.
  const { banner, ...moving } = buildCamps(world, site)
  // Comes after the last builder that fills world. The runner, finds and sparks are handed the
  // scene instead and stay out of the joining.
  joinShapes(world, materials.plain, 64)

  const runner = makeRunner(scene, run, hero, site)
  const finds = makeFinds(scene, site)
  const weather = makeWeather(scene, { ...moving, river }, site, still)
  const sparks = makeSparks(scene, run, materials.golden, draw)

  let [width, height] = [1, 1]
  // Starts at the runner, so a run that is taken up midway does not begin with a sweep along the
  // trail.
  let lookX = run.x
  // Holds copies of the figures; the run object itself would only be compared with itself.
  let seen = { health: run.health, ground: run.ground }
  let impact = 0
  let hasShadows = false

  const handle = {
    /** Shows the run as it is now; `dt` seconds have gone by since the last picture. */
    render(run: Run, dt = 1 / 60) {
      handle.resize()
      runner.pose(run, dt)
      finds.pose(run)
      sparks.fly(run, dt)
      weather.move(run)
      banner.material = run.checkpoint ? materials.reached : materials.gold
      follow(run, dt)
      // Every second picture's shadows do where the phone has little to spare, but for a still picture.
      hasShadows = dt > 0 && !hasShadows
      renderer.shadowMap.needsUpdate = hasShadows || dt === 0
      renderer.render(scene, camera)
    },

    resize() {
      const { clientWidth, clientHeight } = canvas
      // A canvas that is not laid out measures 0; keeping the last size avoids a division by zero
      // in the aspect.
      if (clientWidth < 1 || clientHeight < 1 || (clientWidth === width && clientHeight === height)) return
      ;[width, height] = [clientWidth, clientHeight]
      // With false the canvas keeps its CSS size, which is what is measured here.
      renderer.setSize(width, height, false)
      // Takes effect in follow, which updates the projection later in the same picture.
      camera.aspect = width / height
    },

    setCamera(style: View) {
      view = style
    },

    dispose() {
      forgetSky()
      // The materials also hold makers such as matt, which are no materials and have to be left
      // out.
      freeScene(
        renderer,
        scene,
        Object.values(materials).filter((one) => one instanceof THREE.Material),
      )
    },

    /** What the last picture cost. */
    cost: () => ({ calls: renderer.info.render.calls, triangles: renderer.info.render.triangles }),
  }

  function follow(run: Run, dt: number) {
    // A lost heart or a landing, when ground changes from null to something, shakes the camera.
    const isHit = run.health < seen.health || (seen.ground === null && run.ground !== null)
    // A hit sets 0.075, which fades by 0.3 a second and is gone after a quarter of a second.
    impact = Math.max(0, (isHit ? 0.075 : impact) - 0.3 * dt)
    seen = { health: run.health, ground: run.ground }
    const shake = still ? 0 : Math.sin(35 * run.t) * impact

    lookX += (run.x - lookX) * Math.min(1, 7 * dt)
    // The view rises by less than half of a jump: at height 2 it is 2.15, and up to about 0.33 it
    // stays at 1.4.
    const up = Math.max(1.4, 0.45 * run.y + 1.25)
    if (view === 'classic') {
      camera.fov = 46
      // The field of view is measured vertically, so a narrow picture shows less to the sides and
      // needs more distance.
      camera.position.set(lookX + 1, up + 5.3 + shake, camera.aspect < 0.85 ? 24 : 17)
      camera.lookAt(lookX + 2.5, up + 0.25, 0)
    } else {
      camera.fov = 53
      camera.position.set(lookX - 2.8, up + 3.6 + shake, camera.aspect > 1.5 ? 12.8 : 16.5)
      camera.lookAt(lookX + 3, up + 0.25, 0)
    }
    camera.updateProjectionMatrix()
    // The sun travels along, because its shadows reach only 22 to either side of its target.
    sun.position.set(lookX - 9, 19, 11)
    sun.target.position.set(lookX, 0, 0)
    orb.position.set(lookX + 44, 31, -150)
  }

  return handle
}

function lightUp(scene: THREE.Scene, colour: string, isMoon: boolean, low: boolean) {
  const sky = new THREE.HemisphereLight(isMoon ? '#91b9ee' : '#dff5ff', '#51462d', isMoon ? 1.1 : 1.45)
  const rim = new THREE.DirectionalLight('#c6f1ff', 1)
  rim.position.set(10, 8, -10)
  const sun = new THREE.DirectionalLight(colour, isMoon ? 2.6 : 4.2)
  sun.castShadow = true
  const { shadow } = sun
  shadow.mapSize.setScalar(low ? 1024 : 2048)
  Object.assign(shadow.camera, { left: -22, right: 22, top: 17, bottom: -14, near: 0.5, far: 70 })
  Object.assign(shadow, { bias: -0.00035, normalBias: 0.018 })
  // The target must be in the scene too, or moving it would not turn the light.
  scene.add(sky, rim, sun, sun.target)
  return sun
}

declare global {
  interface Window {
    TavroHills3D?: typeof TavroHills3D
  }
}
