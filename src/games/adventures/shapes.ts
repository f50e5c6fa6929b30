import * as THREE from 'three'

export type Triple = [x: number, y: number, z: number]
type Material = THREE.MeshStandardMaterial

/** Puts shapes at their places below one object. Everything casts and takes shadows. */
export function shapesIn(parent: THREE.Object3D, { low = true } = {}) {
  const place = (geometry: THREE.BufferGeometry, material: Material, at: Triple) => {
    const mesh = new THREE.Mesh(geometry, material)
    mesh.position.set(...at)
    mesh.castShadow = mesh.receiveShadow = true
    parent.add(mesh)
    return mesh
  }
  return {
    place,
    box: (size: Triple, material: Material, at: Triple) =>
      place(new THREE.BoxGeometry(...size), material, at),
    ball(radius: number, material: Material, at: Triple, scale: Triple = [1, 1, 1]) {
      // Nobody counts the corners of something small.
      const fine = (low ? 16 : 24) * (radius < 0.2 ? 0.5 : 1)
      const ball = place(new THREE.SphereGeometry(radius, fine, fine * 0.75), material, at)
      ball.scale.set(...scale)
      return ball
    },
    /** A cylinder, or a cone where one radius is 0. */
    pillar: (top: number, bottom: number, height: number, material: Material, at: Triple, sides = 12) =>
      place(new THREE.CylinderGeometry(top, bottom, height, sides), material, at),
    group(at: Triple) {
      const group = new THREE.Group()
      group.position.set(...at)
      parent.add(group)
      return group
    },
  }
}

/** Gentle unevenness, the same wherever it is asked for: between about -1 and 1. */
export const uneven = (x: number, y: number, z = 0) =>
  0.5 * Math.sin(1.7 * x + 3 * y + z) +
  0.3 * Math.cos(0.7 * x - 1.3 * z + 5 * y) +
  0.2 * Math.sin(3.1 * z + 2.3 * x)

/** Moves every corner of a shape; `move` changes the point that it gets. */
export function reshape(geometry: THREE.BufferGeometry, move: (corner: THREE.Vector3) => void) {
  const corners = geometry.attributes.position!
  const corner = new THREE.Vector3()
  for (let i = 0; i < corners.count; i++) {
    move(corner.fromBufferAttribute(corners, i))
    corners.setXYZ(i, corner.x, corner.y, corner.z)
  }
  geometry.computeVertexNormals()
  return geometry
}

/** Gives every corner its colour; `mix` changes the one that it gets. */
export function tint(
  geometry: THREE.BufferGeometry,
  mix: (colour: THREE.Color, corner: THREE.Vector3, normal: THREE.Vector3) => void,
) {
  const { position, normal } = geometry.attributes
  const colours = new Float32Array(position!.count * 3)
  const [colour, corner, direction] = [new THREE.Color(), new THREE.Vector3(), new THREE.Vector3()]
  for (let i = 0; i < position!.count; i++) {
    mix(colour, corner.fromBufferAttribute(position!, i), direction.fromBufferAttribute(normal!, i))
    colour.toArray(colours, i * 3)
  }
  geometry.setAttribute('color', new THREE.BufferAttribute(colours, 3))
  return geometry
}

/**
 * Lays a picture over a shape at its true size: `size` is the length that the picture covers. It is thrown on from in front
 * and above; `aside` turns it so that a face at the side gets its share too.
 */
export function cover(geometry: THREE.BufferGeometry, size: number, { x, y, z }: THREE.Vector3, aside = 0.7) {
  const { position, uv } = geometry.attributes
  for (let i = 0; i < position!.count; i++) {
    const depth = position!.getZ(i) + z
    uv!.setXY(i, (position!.getX(i) + x + aside * depth) / size, (position!.getY(i) + y - 0.6 * depth) / size)
  }
  return geometry
}
