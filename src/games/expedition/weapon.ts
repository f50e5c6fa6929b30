/*
 * Builds one weapon from simple shapes and hands out copies of it. `weaponMaker` runs `build`
 * once, and the function it returns clones that group at each call and looks up the flash and the
 * muzzle inside the clone. Clones in three.js share geometries and materials, so a changed
 * material shows on all weapons, while position and visibility belong to each copy.
 */
import * as THREE from 'three'
import { joinShapes } from '../adventures/join'
import { shapesIn } from '../adventures/shapes'

export interface Weapon {
  /** The barrel leads along +z. */
  g: THREE.Object3D
  flash: THREE.Object3D
  muzzle: THREE.Object3D
}

/** The campaign's weapon. Every one is a copy of the same shapes. */
export function weaponMaker(plain: THREE.Material, low: boolean): () => Weapon {
  const model = build(plain, low)
  return () => {
    const g = model.clone()
    // Found by name, so the names set in `build` must stay the same as these.
    return { g, flash: g.getObjectByName('flash')!, muzzle: g.getObjectByName('muzzle')! }
  }
}

function build(plain: THREE.Material, low: boolean) {
  const weapon = new THREE.Group()
  const { box, pillar, place } = shapesIn(weapon)
  const metal = new THREE.MeshStandardMaterial({
    color: '#384345',
    metalness: low ? 0 : 0.8,
    roughness: 0.32,
  })
  const rubber = new THREE.MeshStandardMaterial({ color: '#242724', roughness: 0.8 })
  const canvas = new THREE.MeshStandardMaterial({ color: '#6f6552', roughness: 0.8 })
  const lens = new THREE.MeshStandardMaterial({
    color: '#325451',
    metalness: low ? 0 : 0.55,
    roughness: 0.12,
  })

  box([0.075, 0.09, 0.38], metal, [0, 0, 0.15])
  box([0.06, 0.19, 0.07], rubber, [0, -0.1, 0.015]).rotation.x = -0.24
  box([0.08, 0.15, 0.09], rubber, [0, -0.1, 0.15]).rotation.x = 0.13
  box([0.075, 0.1, 0.19], canvas, [0, 0.015, -0.15])
  for (const side of [-0.045, 0.045]) box([0.015, 0.065, 0.23], metal, [side, 0.01, 0.23])
  // A cylinder stands along y; the quarter turn lays it along z, from 0.30 to 0.56, just short of
  // the muzzle at 0.57.
  pillar(0.018, 0.022, 0.26, metal, [0, 0.018, 0.43], 12).rotation.x = Math.PI / 2
  box([0.026, 0.06, 0.035], metal, [0, 0.07, 0.46])
  box([0.035, 0.035, 0.1], metal, [0, 0.085, 0.13])
  pillar(0.034, 0.034, 0.115, rubber, [0, 0.135, 0.15], 14).rotation.x = Math.PI / 2
  // The sight ends at 0.15 + 0.0575 = 0.2075, so the lens lies just before it and is not hidden.
  place(new THREE.CircleGeometry(0.029, 14), lens, [0, 0.135, 0.209])
  for (let i = 0; i < 6; i++) box([0.095, 0.012, 0.02], metal, [0, 0.066, 0.06 + 0.035 * i])
  joinShapes(weapon, plain)

  const fire = new THREE.MeshBasicMaterial({
    color: '#ffe2a0',
    transparent: true,
    opacity: 0.9,
    depthWrite: false,
  })
  // Turned in the geometry itself, so the tip points along +z while the mesh keeps a rotation of
  // zero.
  const flash = new THREE.Mesh(new THREE.ConeGeometry(0.095, 0.28, 8).rotateX(Math.PI / 2), fire)
  flash.position.set(0, 0.02, 0.65)
  flash.name = 'flash'
  flash.visible = false
  const muzzle = new THREE.Object3D()
  muzzle.position.set(0, 0.02, 0.57)
  muzzle.name = 'muzzle'
  weapon.add(flash, muzzle)
  return weapon
}
