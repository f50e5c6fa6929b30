import * as THREE from 'three'
import hills from '../pictures/hills-behind.jpg'
import type { Trail } from './levels'
import type { Air } from './palette'

/** How much of the light of each hour falls on the painted hills. */
const TINTS: Partial<Record<Trail['theme'], string>> = { moon: '#34405d', sunset: '#dfb8a1', mist: '#9caca7' }

/** The sky behind everything: it stands still, as far away things do. The painted hills join it when they have come. */
export function hangSky(scene: THREE.Scene, { theme }: Trail, air: Air) {
  const canvas = document.createElement('canvas')
  canvas.width = 1024
  canvas.height = 512
  const pen = canvas.getContext('2d')!
  const { width, height } = canvas
  const sky = pen.createLinearGradient(0, 0, 0, height)
  sky.addColorStop(0, air.zenith)
  sky.addColorStop(0.32, air.haze)
  sky.addColorStop(1, air.haze)
  pen.fillStyle = sky
  pen.fillRect(0, 0, width, height)
  const texture = new THREE.CanvasTexture(canvas)
  texture.colorSpace = THREE.SRGBColorSpace
  scene.background = texture

  let gone = false
  const picture = new Image()
  picture.onload = () => {
    if (gone) return
    pen.globalCompositeOperation = 'soft-light'
    pen.globalAlpha = 0.35
    pen.drawImage(picture, 0, 100, picture.width, 480, 0, 0, width, height * 0.4)
    pen.globalCompositeOperation = 'multiply'
    pen.globalAlpha = 0.2
    pen.fillStyle = TINTS[theme] ?? '#c2c9bd'
    pen.fillRect(0, 0, width, height)
    texture.needsUpdate = true
  }
  picture.src = hills
  return () => {
    gone = true
  }
}
