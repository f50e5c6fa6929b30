/*
 * Runs a paint callback on a new canvas and wraps the result as a Three.js texture, tiled when
 * `repeat` is not 0.
 */
import * as THREE from 'three'

/** A picture painted on the spot, as a texture. */
export function painted(
  width: number,
  height: number,
  paint: (pen: CanvasRenderingContext2D) => void,
  repeat = 0,
): THREE.CanvasTexture {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  paint(canvas.getContext('2d')!)
  const texture = new THREE.CanvasTexture(canvas)
  // Canvas colours are sRGB; unmarked, they would be lit as linear values.
  texture.colorSpace = THREE.SRGBColorSpace
  texture.anisotropy = 4
  if (repeat) {
    texture.wrapS = texture.wrapT = THREE.RepeatWrapping
    texture.repeat.setScalar(repeat)
  }
  return texture
}
