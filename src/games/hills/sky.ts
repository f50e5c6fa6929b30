import * as THREE from 'three'
import type { Random } from '../../lib/random'
import { painted } from '../adventures/painted'
import hills from '../pictures/hills-behind.webp'
import type { Trail } from './levels'
import type { Air } from './palette'
import { mistPuff } from './textures'

/** How much of the light of each hour falls on the painted hills. */
const TINTS: Partial<Record<Trail['theme'], string>> = { moon: '#34405d', sunset: '#dfb8a1', mist: '#9caca7' }

/**
 * The sky behind everything: it stands still, as far away things do. The painted hills give it their colours when they have
 * come.
 */
export function hangSky(scene: THREE.Scene, { theme }: Trail, air: Air, draw: Random) {
  const canvas = document.createElement('canvas')
  canvas.width = 1024
  canvas.height = 512
  const pen = canvas.getContext('2d')!
  const { width, height } = canvas
  const horizon = 0.3 * height
  const sky = pen.createLinearGradient(0, 0, 0, horizon)
  sky.addColorStop(0, air.zenith)
  sky.addColorStop(1, air.haze)
  pen.fillStyle = sky
  pen.fillRect(0, 0, width, height)
  if (theme !== 'moon') paintClouds(pen, air, draw)
  const texture = new THREE.CanvasTexture(canvas)
  texture.colorSpace = THREE.SRGBColorSpace
  scene.background = texture

  let gone = false
  const picture = new Image()
  picture.onload = () => {
    if (gone) return
    pen.globalCompositeOperation = 'soft-light'
    pen.globalAlpha = 0.3
    pen.drawImage(picture, 0, 0, picture.width, 0.3 * picture.height, 0, 0, width, horizon)
    pen.globalCompositeOperation = 'multiply'
    pen.globalAlpha = 0.12
    pen.fillStyle = TINTS[theme] ?? '#c2c9bd'
    pen.fillRect(0, 0, width, height)
    texture.needsUpdate = true
  }
  picture.src = hills
  return () => {
    gone = true
  }
}

/** Banks of soft puffs, lit from above. */
function paintClouds(pen: CanvasRenderingContext2D, air: Air, draw: Random) {
  for (let bank = 0; bank < 9; bank++) {
    const [left, top, size] = [1024 * draw(), 14 + 105 * draw(), 0.5 + draw()]
    for (let i = 0; i < 16; i++) {
      const along = i / 15
      const x = left + (along - 0.5) * 260 * size
      const radius = size * (12 + 26 * Math.sin(Math.PI * along) * (0.5 + draw()))
      const y = top - 0.35 * radius + 6 * draw()
      const puff = pen.createRadialGradient(x, y, 0, x, y, radius)
      puff.addColorStop(0, `${bank % 3 ? '#ffffff' : air.sun}3c`)
      puff.addColorStop(1, `${bank % 3 ? '#ffffff' : air.sun}00`)
      pen.fillStyle = puff
      pen.fillRect(x - radius, y - radius, 2 * radius, 2 * radius)
    }
  }
}

/** Sun or moon with its glow, as far off as the last hills: it goes along with the runner. */
export function hangOrb(scene: THREE.Scene, { theme }: Trail) {
  const isMoon = theme === 'moon'
  const disc = new THREE.MeshBasicMaterial({
    color: isMoon ? '#f3eccd' : '#fff6da',
    fog: false,
    toneMapped: false,
  })
  const orb = new THREE.Mesh(new THREE.SphereGeometry(isMoon ? 5 : 6.5, 24, 18), disc)
  const glow = new THREE.Sprite(
    new THREE.SpriteMaterial({
      map: painted(128, 128, mistPuff),
      color: isMoon ? '#cbd7ff' : '#ffd59a',
      blending: THREE.AdditiveBlending,
      depthWrite: false,
      fog: false,
      opacity: isMoon ? 0.5 : 0.75,
    }),
  )
  glow.scale.setScalar(isMoon ? 40 : 70)
  orb.add(glow)
  scene.add(orb)
  return orb
}
