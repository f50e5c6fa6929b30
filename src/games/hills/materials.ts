import * as THREE from 'three'
import type { Random } from '../../lib/random'
import { plainMaterial } from '../adventures/join'
import { painted } from '../adventures/painted'
import { cloth, cracks, foliage, frond, GRASS, leaf, ROCK, ripples, SOIL, surface } from './textures'

export type Materials = ReturnType<typeof makeMaterials>

/** Everything that the trail and its people are made of. */
export function makeMaterials(draw: Random) {
  const rock = painted(
    256,
    256,
    (pen) => {
      surface(ROCK, draw)(pen)
      cracks(pen, draw)
    },
    1,
  )
  const grass = painted(256, 256, surface(GRASS, draw), 1)
  const soil = painted(256, 256, surface(SOIL, draw), 1)
  const woven = painted(256, 256, cloth)
  const matt = (color: string, roughness = 0.8, more: THREE.MeshStandardMaterialParameters = {}) =>
    new THREE.MeshStandardMaterial({ color, roughness, ...more })
  const gold = () => matt('#edb94d', 0.3, { metalness: 0.35, emissive: '#a45c13', emissiveIntensity: 0.18 })
  const tinted = (map: THREE.Texture, bumpScale: number) =>
    matt('#ffffff', 0.97, { map, bumpMap: map, bumpScale, vertexColors: true })
  const cards = (map: THREE.Texture) =>
    lightFromCrown(matt('#ffffff', 0.9, { map, alphaTest: 0.45, side: THREE.DoubleSide, vertexColors: true }))
  return {
    plain: plainMaterial(),
    shiny: plainMaterial(0.4),
    matt,
    rock: tinted(rock, 0.3),
    /** The far hills: their own shape gives them light and shadow enough. */
    dome: matt('#ffffff', 1, { map: rock, vertexColors: true }),
    treetop: tinted(
      painted(256, 256, (pen) => foliage(pen, draw), 1),
      3,
    ),
    water: (color: string) => {
      const map = painted(256, 256, (pen) => ripples(pen, draw), 1)
      return matt(color, 0.25, { map, bumpMap: map, bumpScale: 0.7 })
    },
    grass: tinted(grass, 1),
    soil: tinted(soil, 1),
    leaf: cards(painted(128, 128, leaf)),
    frond: cards(painted(64, 256, frond)),
    blade: lightFromCrown(matt('#ffffff', 1, { side: THREE.DoubleSide, vertexColors: true })),
    cloth: matt('#ffffff', 0.85, {
      map: woven,
      emissiveMap: woven,
      emissive: '#ffffff',
      emissiveIntensity: 0.22,
      side: THREE.DoubleSide,
    }),
    gold: gold(),
    /** The same for what is drawn many at once: the card needs another program for that, and changing it takes time. */
    golden: gold(),
    coin: matt('#ffffff', 0.25, {
      metalness: 0.45,
      emissive: '#b8730f',
      emissiveIntensity: 0.45,
      vertexColors: true,
    }),
    /** Gold that need not shine. */
    ochre: matt('#edb94d'),
    wood: matt('#725034'),
    bark: matt('#6b5842', 1, { map: soil, bumpMap: rock, bumpScale: 0.2 }),
    skin: matt('#8a4c2f'),
    hair: matt('#211b20'),
    navy: matt('#253448'),
    cream: matt('#f4e5bc'),
    white: matt('#fff3dc'),
    black: matt('#1a1821'),
    red: matt('#e4473f', 0.4, { emissive: '#8c1410', emissiveIntensity: 0.4 }),
    stone: matt('#827c64'),
    crate: matt('#786044', 1, { map: soil }),
    thatch: matt('#887456', 1, { map: soil }),
    step: matt('#bca17a', 0.98, { map: soil }),
    reached: matt('#79a746'),
  }
}

/** Leaves take the light as the whole crown does, from either side: a single one would flicker between light and dark. */
function lightFromCrown(material: THREE.MeshStandardMaterial) {
  material.onBeforeCompile = (shader) => {
    shader.fragmentShader = shader.fragmentShader.replace(
      '#include <normal_fragment_begin>',
      `float faceDirection = 1.0;
      vec3 normal = normalize(vNormal);
      vec3 nonPerturbedNormal = normal;`,
    )
  }
  return material
}
