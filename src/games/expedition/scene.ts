/*
 * Builds the 3D picture of one mission on a canvas and returns a view that redraws it from the
 * run. Light and ground textures come first, then land, people, pickups, sky and dust, with pauses
 * in between so that the page stays alive. Several builders add their objects to the scene once
 * and return a function that moves them; `render` calls these for each picture, places the camera
 * and then draws. Textures and materials that need freeing gather in one set, which goes with
 * scene and renderer to `freeScene`, both on `dispose` and when building fails.
 */
import * as THREE from 'three'
import { type Random, seeded } from '../../lib/random'
import { expose } from '../../ui/expose'
import { prefersStill } from '../../ui/motion'
import { freeScene } from '../adventures/free'
import { joinShapes } from '../adventures/join'
import { painted } from '../adventures/painted'
import { isSpared, type Quality } from '../adventures/stage'
import { addMarker, addOthers, addPickups, addPlayer } from './actors'
import { hillside, makeChase } from './camera'
import { buildLand, type Site } from './land'
import { loadGrounds, makeMaterials } from './materials'
import type { Run } from './mission'
import { AIR, type Air } from './palette'
import { type Hero, TavroHumans } from './people'
import { addShots } from './shots'
import { height, type Point } from './trail'

export interface Options {
  quality: Quality
  hero: Hero
  /** Red where a shot hits; else sparks. */
  blood: boolean
}

export type View = Awaited<ReturnType<typeof create>>

/** A mission in 3D. It only shows the run and never changes it; another run must be of the same mission and difficulty. */
export const TavroExpeditionView = { create }
expose('TavroExpeditionView', TavroExpeditionView)

async function create(canvas: HTMLCanvasElement, run: Run, { quality, hero, blood }: Options) {
  // One switch for all the savings: fewer pixels, a smaller shadow map, less dust, and simpler
  // people and land. It is settled here once, so another quality needs a new view.
  const low = isSpared(quality, 979)
  const still = prefersStill()
  const air = AIR[run.world.theme]
  const renderer = new THREE.WebGLRenderer({ canvas, antialias: true, powerPreference: 'high-performance' })
  // A screen of ratio 3 is drawn at 1.75, or at 1.25 when `low`; a ratio of 1 stays 1.
  renderer.setPixelRatio(Math.min(devicePixelRatio || 1, low ? 1.25 : 1.75))
  renderer.shadowMap.enabled = true
  // Shadows are redrawn only after `render` sets `needsUpdate`; without that they would stand
  // still.
  renderer.shadowMap.autoUpdate = false
  renderer.toneMapping = THREE.ACESFilmicToneMapping
  renderer.toneMappingExposure = air.exposure
  // Asking for them would stop the page until every program is ready.
  renderer.debug.checkShaderErrors = false

  const scene = new THREE.Scene()
  // The same haze colours background and fog, so that distant land melts into the horizon instead
  // of ending at an edge.
  scene.background = new THREE.Color(air.haze)
  scene.fog = new THREE.Fog(air.haze, ...air.fades)
  const sun = lightUp(scene, air, low)
  const made = new Set<{ dispose(): void }>()
  const free = () => freeScene(renderer, scene, made)

  try {
    const pictures = await loadGrounds(renderer.capabilities.getMaxAnisotropy()).catch(() => {
      throw new Error('Landscape textures could not load. Check your connection and retry.')
    })
    const materials = makeMaterials(pictures, low)
    for (const picture of Object.values(pictures)) {
      made.add(picture)
      // Sends each picture to the graphics card now, with a pause after it; otherwise the first
      // drawing would have to upload them in one go.
      renderer.initTexture(picture)
      await breathe()
    }
    const wind = { value: 0 }
    // The same chapter gives the same row of numbers, chapter 2 from seed 14379. Land and dust
    // draw from this one row in turn, so one more draw in the land also shifts the dust.
    const draw = seeded(14093 + 143 * run.chapter)
    const site: Site = { farm: run.world, low, draw, materials, wind }
    const { stretches, obstacles } = await buildLand(scene, site, breathe)
    for (const stretch of stretches) {
      joinShapes(stretch, materials.plain)
      await breathe()
    }

    const people = await TavroHumans.build(THREE, made, low)
    const stage = { scene, materials, people, low, still }
    const player = addPlayer(stage, hero)
    const poseOthers = addOthers(stage, run)
    await breathe()
    const posePickups = addPickups(stage, run)
    const poseMarker = addMarker(stage)
    const showShots = addShots(scene, player.weapon, { low, blood })
    scene.add(makeSky(air))
    const castShade = addShade(scene)
    const drift = addDust(scene, draw, low, still)
    const chase = makeChase(run, [hillside(run.chapter), ...obstacles])
    // The card prepares what it needs for the drawing while the page goes on.
    if (renderer.extensions.has('KHR_parallel_shader_compile'))
      await renderer.compileAsync(scene, chase.camera)
    let [width, tall] = [0, 0]
    let shown = 0

    const { getYaw, getPitch, look, resetLook, aimRay, aimScreen } = chase
    const view = {
      chase,
      getYaw,
      getPitch,
      look,
      resetLook,
      aimRay,
      aimScreen,

      /** Shows the run as it is now; `dt` seconds have gone by since the last picture. */
      render(run: Run, dt = 0.016) {
        view.resize()
        castShade(run)
        player.pose(run, chase)
        poseOthers(run, getYaw())
        posePickups(run)
        showShots(run)
        poseMarker(run)
        chase.place(run, dt)
        if (chase.isAtPlayer(run)) player.hide()
        // Sun and target move with the player by the same steps: the light keeps its direction
        // while the small shadow box stays around the player.
        sun.position.set(run.x - 30, run.y + 50, run.z + 22)
        sun.target.position.set(run.x, run.y, run.z)
        drift(run)
        wind.value = still ? 0 : run.t
        // On a cheap phone the shadows follow at half the pace.
        renderer.shadowMap.needsUpdate = !low || shown++ % 2 === 0
        renderer.render(scene, chase.camera)
        chase.shown(run)
      },

      resize() {
        const { clientWidth, clientHeight } = canvas
        // A hidden canvas measures 0 and keeps its last size, which also spares the aspect a
        // division by zero. An unchanged size stops here too, since setting it would renew the
        // drawing buffer.
        if (!clientWidth || !clientHeight || (clientWidth === width && clientHeight === tall)) return
        ;[width, tall] = [clientWidth, clientHeight]
        // `false` leaves the canvas' style to the page. At ratio 1.75, 800 × 400 becomes a buffer
        // of 1400 × 700.
        renderer.setSize(width, tall, false)
        chase.camera.aspect = width / tall
      },

      dispose: free,
    }
    return view
  } catch (error) {
    // The caller gets no view to dispose of after a failure, so what was built so far is given
    // back here.
    free()
    throw error
  }
}

/** Lets the page answer a finger while a farm is built. */
const breathe = () => new Promise((goOn) => setTimeout(goOn))

function lightUp(scene: THREE.Scene, { soft, sun: [colour, strength] }: Air, low: boolean) {
  const sun = new THREE.DirectionalLight(colour, strength)
  sun.castShadow = true
  sun.shadow.mapSize.setScalar(low ? 1024 : 2048)
  // In metres around the target: 46 across, so one shadow pixel covers about 2 cm at 2048 and 4 cm
  // at 1024. The sun stands some 62 from its target, well between `near` and `far`.
  Object.assign(sun.shadow.camera, { left: -23, right: 23, top: 25, bottom: -25, near: 1, far: 160 })
  Object.assign(sun.shadow, { normalBias: 0.025, bias: -0.0001 })
  // The target must be in the scene too, or its moved position would not reach the light's
  // direction.
  scene.add(new THREE.HemisphereLight(soft[0], '#5c553c', soft[1]), sun, sun.target)
  return sun
}

function makeSky({ haze, sky }: Air) {
  const material = new THREE.ShaderMaterial({
    side: THREE.BackSide,
    depthWrite: false,
    uniforms: { uLow: { value: new THREE.Color(haze) }, uHigh: { value: new THREE.Color(sky) } },
    vertexShader: `varying vec3 vWay;
      void main() {
        vWay = position;
        gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
      }`,
    fragmentShader: `uniform vec3 uLow;
      uniform vec3 uHigh;
      varying vec3 vWay;
      void main() {
        gl_FragColor = vec4(mix(uLow, uHigh, smoothstep(-0.04, 0.8, normalize(vWay).y)), 1.0);
        #include <tonemapping_fragment>
        #include <colorspace_fragment>
      }`,
  })
  const dome = new THREE.Mesh(new THREE.SphereGeometry(300, 32, 20), material)
  // Drawn ahead of the usual order 0 and without writing depth, so that whatever follows covers
  // it.
  dome.renderOrder = -100
  return dome
}

/** The dark spot under the player's feet, which fades in a jump. */
function addShade(scene: THREE.Scene) {
  const map = painted(64, 64, (pen) => {
    // The gradient ends at 31, just inside the picture's half width of 32, so no square edge
    // shows.
    const dark = pen.createRadialGradient(32, 32, 0, 32, 32, 31)
    dark.addColorStop(0, 'rgb(0 0 0 / 0.6)')
    dark.addColorStop(1, 'rgb(0 0 0 / 0)')
    pen.fillStyle = dark
    pen.fillRect(0, 0, 64, 64)
  })
  const material = new THREE.MeshBasicMaterial({ map, transparent: true, depthWrite: false })
  const shade = new THREE.Mesh(new THREE.PlaneGeometry(1.2, 1.2).rotateX(-Math.PI / 2), material)
  scene.add(shade)
  return ({ x, y, z, chapter }: Run) => {
    const ground = height(x, z, chapter)
    // Slightly above the ground, as two surfaces at one height would flicker.
    shade.position.set(x, ground + 0.035, z)
    // 0.65 on the ground, 0.4 at one metre up, and nothing from 2.6 metres on.
    material.opacity = Math.max(0, 0.65 - 0.25 * (y - ground))
  }
}

function addDust(scene: THREE.Scene, draw: Random, low: boolean, still: boolean) {
  const motes = Array.from(
    { length: low ? 80 : 180 },
    (): Point => ({ x: (draw() - 0.5) * 28, y: draw() * 10, z: (draw() - 0.5) * 28 }),
  )
  const places = new THREE.BufferAttribute(new Float32Array(motes.length * 3), 3)
  const dust = new THREE.Points(
    new THREE.BufferGeometry().setAttribute('position', places),
    new THREE.PointsMaterial({
      size: 0.035,
      color: '#e5d5a4',
      transparent: true,
      opacity: 0.5,
      depthWrite: false,
    }),
  )
  // The positions are rewritten for each picture, but the bounds used for culling are not, so the
  // dust could vanish while in sight.
  dust.frustumCulled = false
  scene.add(dust)
  return ({ x, y, z, t }: Run) => {
    motes.forEach((mote, i) => {
      // The index shifts the phase, so that neighbours sway apart, up to a metre either way.
      const aside = still ? 0 : Math.sin(0.2 * t + i)
      places.setXYZ(i, x + mote.x + aside, y + mote.y, z + mote.z)
    })
    places.needsUpdate = true
  }
}

declare global {
  interface Window {
    TavroExpeditionView?: typeof TavroExpeditionView
  }
}
