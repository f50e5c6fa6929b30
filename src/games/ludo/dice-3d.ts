import * as THREE from 'three'
import { RoomEnvironment } from 'three/addons/environments/RoomEnvironment.js'
import { RoundedBoxGeometry } from 'three/addons/geometries/RoundedBoxGeometry.js'
import { expose } from '../../ui/expose'
import { prefersStill } from '../../ui/motion'

const TUMBLE = 1100

type Triple = [x: number, y: number, z: number]

/** How the two dice lie when they are still. */
const REST: { at: Triple; turned: Triple; value: number }[] = [
  { at: [-0.92, 0, 0.08], turned: [-0.08, -0.23, -0.09], value: 1 },
  { at: [0.92, 0, -0.05], turned: [-0.08, 0.28, 0.1], value: 6 },
]

let stage: ReturnType<typeof build> | undefined
let box: HTMLElement | undefined
/** The values that were wanted last, also while the phone had taken the graphics away. */
let faces: readonly number[] = []
let rolling = false
let started = 0
let frame = 0
let failed = false
let lost = false

/** Two ivory dice that tumble and come to rest with the thrown values in front. Where they cannot be drawn, nothing happens. */
export const TavroLudoDice3D = {
  mount(place: HTMLElement | null, options: { faces?: readonly number[]; rolling?: boolean } = {}) {
    if (!place || failed) return
    try {
      stage ??= build()
      box = place
      TavroLudoDice3D.turnUp(options.faces ?? [])
      if (lost) return
      const { canvas, sizes, dice } = stage
      sizes.disconnect()
      box.append(canvas)
      sizes.observe(box)
      for (const [i, die] of dice.entries()) pose(die, i, 1)
      rolling = options.rolling === true
      started = performance.now()
      cancelAnimationFrame(frame)
      resize()
      box.classList.add('tl-webgl-ready')
      draw()
    } catch {
      failed = true
      place.classList.remove('tl-webgl-ready')
      stage?.renderer.dispose()
    }
  },

  /** Changes the values in front without disturbing a tumble: the throw is known only when the dice already turn. */
  turnUp(values: readonly number[]) {
    faces = values
    stage?.dice.forEach((die, i) => {
      const value = [1, 2, 3, 4, 5, 6].includes(faces[i]!) ? faces[i]! : REST[i]!.value
      die.material = sides(value).map((side) => stage!.materials[side - 1]!)
    })
  },
}

/** Right, left, top, bottom, front and back of a die that shows a value. Opposite faces add up to seven. */
function sides(value: number): number[] {
  const [right, top] = [1, 2, 3].filter((face) => face !== value && face !== 7 - value) as [number, number]
  return [right, 7 - right, top, 7 - top, value, 7 - value]
}

function draw() {
  if (!box?.isConnected || lost || !stage) return
  const progress = Math.min(1, (performance.now() - started) / TUMBLE)
  const moves = rolling && progress < 1 && !prefersStill()
  for (const [i, die] of stage.dice.entries()) pose(die, i, moves ? progress : 1)
  stage.renderer.render(stage.scene, stage.camera)
  if (moves) frame = requestAnimationFrame(draw)
}

/** Three whole turns forwards, the other die backwards, two about the upright, and one hop. */
function pose(die: THREE.Mesh, i: number, progress: number) {
  const { at, turned } = REST[i]!
  die.position.set(...at)
  die.rotation.set(...turned)
  if (progress === 1) return
  const eased = 1 - (1 - progress) ** 3
  die.position.y = Math.sin(progress * Math.PI) * (0.5 + 0.1 * i)
  die.rotation.x += (i ? -6 : 6) * Math.PI * eased
  die.rotation.y += 4 * Math.PI * eased
  die.rotation.z += 0.2 * Math.sin(2 * Math.PI * progress)
}

/** A tumble is drawn over the edges of the box, so that it is seen larger. */
function resize() {
  if (!stage || !box || box.clientWidth < 1 || box.clientHeight < 1) return
  const scale = rolling && !prefersStill() ? 2.6 : 1
  stage.renderer.setSize(box.clientWidth * scale, box.clientHeight * scale, false)
  stage.camera.aspect = box.clientWidth / box.clientHeight
  stage.camera.updateProjectionMatrix()
  stage.renderer.render(stage.scene, stage.camera)
}

function build() {
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('webgl2', { alpha: true, antialias: true, powerPreference: 'low-power' })
  if (!context) throw new Error('This device has no 3D drawing.')
  const renderer = new THREE.WebGLRenderer({ canvas, context, alpha: true, antialias: true })
  renderer.setClearColor(0, 0)
  renderer.setPixelRatio(Math.min(devicePixelRatio || 1, 2))
  renderer.toneMapping = THREE.ACESFilmicToneMapping
  renderer.toneMappingExposure = 1.12
  renderer.shadowMap.enabled = true
  // Asking for them would stop the page until every program is ready.
  renderer.debug.checkShaderErrors = false

  canvas.className = 'tl-real-dice-canvas'
  canvas.setAttribute('aria-hidden', 'true')
  canvas.addEventListener('webglcontextlost', (event) => {
    event.preventDefault()
    lost = true
    box?.classList.remove('tl-webgl-ready')
    cancelAnimationFrame(frame)
  })
  canvas.addEventListener('webglcontextrestored', () => {
    lost = false
    TavroLudoDice3D.mount(box ?? null, { faces })
  })

  const scene = new THREE.Scene()
  const studio = new THREE.PMREMGenerator(renderer)
  scene.environment = studio.fromScene(new RoomEnvironment(), 0.05).texture
  studio.dispose()
  const camera = new THREE.PerspectiveCamera(22, 1, 0.1, 40)
  camera.position.set(0, 3.4, 8.8)
  camera.lookAt(0, 0.15, 0)
  scene.add(new THREE.HemisphereLight('#FFFFFF', '#7C694D', 1.7), keyLight(), fillLight(), floor())

  const materials = [1, 2, 3, 4, 5, 6].map(faceMaterial)
  const shape = new RoundedBoxGeometry(1.32, 1.32, 1.32, 5, 0.19)
  const dice = REST.map(() => {
    const die = new THREE.Mesh<THREE.BufferGeometry, THREE.Material[]>(shape, materials)
    die.castShadow = die.receiveShadow = true
    scene.add(die)
    return die
  })
  renderer.compile(scene, camera)
  return { renderer, canvas, scene, camera, materials, dice, sizes: new ResizeObserver(resize) }
}

function keyLight() {
  const light = new THREE.DirectionalLight('#FFF9E9', 4)
  light.position.set(-3, 6, 5)
  light.castShadow = true
  const { shadow } = light
  shadow.mapSize.set(512, 512)
  Object.assign(shadow.camera, { left: -4, right: 4, top: 4, bottom: -4 })
  Object.assign(shadow, { normalBias: 0.03, bias: -0.0002, radius: 4 })
  return light
}

function fillLight() {
  const light = new THREE.DirectionalLight('#BCD5FF', 1)
  light.position.set(4, 2, -3)
  return light
}

function floor() {
  const plane = new THREE.Mesh(new THREE.PlaneGeometry(20, 20), new THREE.ShadowMaterial({ opacity: 0.28 }))
  plane.rotation.x = -Math.PI / 2
  plane.position.y = -0.74
  plane.receiveShadow = true
  return plane
}

const SIZE = 256
const PIPS: Record<number, [number, number][]> = {
  1: [[0.5, 0.5]],
  2: [
    [0.28, 0.28],
    [0.72, 0.72],
  ],
  3: [
    [0.28, 0.28],
    [0.5, 0.5],
    [0.72, 0.72],
  ],
  4: [
    [0.28, 0.28],
    [0.72, 0.28],
    [0.28, 0.72],
    [0.72, 0.72],
  ],
  5: [
    [0.28, 0.28],
    [0.72, 0.28],
    [0.28, 0.72],
    [0.72, 0.72],
    [0.5, 0.5],
  ],
  6: [
    [0.28, 0.25],
    [0.72, 0.25],
    [0.28, 0.5],
    [0.72, 0.5],
    [0.28, 0.75],
    [0.72, 0.75],
  ],
}

function faceMaterial(value: number) {
  const map = picture('#f4f0e3', value, (disc) => {
    disc(-3, -3, 12.6, 0, 0, 23, 23, {
      0: '#111418',
      0.78: '#090b0e',
      0.89: '#55534e',
      0.97: '#c2bba9',
      1: '#fdfaf1',
    })
    disc(-4, -5, 1, 0, 0, 18.9, 17.22, { 0: '#343a40', 0.5: '#151a20', 1: '#05070a' })
  })
  map.colorSpace = THREE.SRGBColorSpace
  // Darker is deeper: the pips are hollows.
  const bumpMap = picture('#ffffff', value, (disc) =>
    disc(0, 0, 0, 0, 0, 21, 21, { 0: '#171717', 0.65: '#222222', 1: '#ffffff' }),
  )
  return new THREE.MeshPhysicalMaterial({
    color: '#FFFDF7',
    map,
    bumpMap,
    bumpScale: 0.08,
    roughness: 0.23,
    metalness: 0,
    clearcoat: 0.8,
    clearcoatRoughness: 0.13,
    specularIntensity: 0.8,
  })
}

/** Draws a disc around the pip: the gradient from one circle to another, and the radius that it fills. */
type Disc = (
  x0: number,
  y0: number,
  r0: number,
  x1: number,
  y1: number,
  r1: number,
  radius: number,
  stops: Record<number, string>,
) => void

function picture(ground: string, value: number, pip: (disc: Disc) => void) {
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = SIZE
  const pen = canvas.getContext('2d')!
  pen.fillStyle = ground
  pen.fillRect(0, 0, SIZE, SIZE)
  for (const [across, down] of PIPS[value]!) {
    const [x, y] = [across * SIZE, down * SIZE]
    pip((x0, y0, r0, x1, y1, r1, radius, stops) => {
      const shade = pen.createRadialGradient(x + x0, y + y0, r0, x + x1, y + y1, r1)
      for (const [at, colour] of Object.entries(stops)) shade.addColorStop(Number(at), colour)
      pen.fillStyle = shade
      pen.beginPath()
      pen.arc(x, y, radius, 0, 2 * Math.PI)
      pen.fill()
    })
  }
  const texture = new THREE.CanvasTexture(canvas)
  texture.anisotropy = 4
  return texture
}

expose('TavroLudoDice3D', TavroLudoDice3D)

declare global {
  interface Window {
    TavroLudoDice3D?: typeof TavroLudoDice3D
  }
}
