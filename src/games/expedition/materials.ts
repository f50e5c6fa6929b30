import * as THREE from 'three'
import { plainMaterial } from '../adventures/join'
import granite from './assets/granite.webp'
import graniteRelief from './assets/granite-relief.webp'
import meadow from './assets/meadow.webp'
import meadowRelief from './assets/meadow-relief.webp'
import path from './assets/path.webp'
import pathRelief from './assets/path-relief.webp'

/** How many metres of ground a picture shows. */
const TILE = 5

export type Materials = ReturnType<typeof makeMaterials>
type Pictures = Awaited<ReturnType<typeof loadGrounds>>

/** The pictures of the three grounds, each as colour and as relief. */
export async function loadGrounds(sharpness: number) {
  const loader = new THREE.TextureLoader()
  const load = async (address: string, isColour: boolean) => {
    const picture = await loader.loadAsync(address)
    picture.wrapS = picture.wrapT = THREE.RepeatWrapping
    picture.anisotropy = Math.min(4, sharpness)
    if (isColour) picture.colorSpace = THREE.SRGBColorSpace
    return picture
  }
  const [meadowColour, meadowSlopes, pathColour, pathSlopes, rockColour, rockSlopes] = await Promise.all([
    load(meadow, true),
    load(meadowRelief, false),
    load(path, true),
    load(pathRelief, false),
    load(granite, true),
    load(graniteRelief, false),
  ])
  return { meadowColour, meadowSlopes, pathColour, pathSlopes, rockColour, rockSlopes }
}

/** Everything that the farm is made of. */
export function makeMaterials(pictures: Pictures, low: boolean) {
  const matt = (color: string, more: THREE.MeshStandardMaterialParameters = {}) =>
    new THREE.MeshStandardMaterial({ color, roughness: 0.88, ...more })
  return {
    matt,
    plain: plainMaterial(),
    rock: fromAllSides(
      matt('#c4beb0', {
        map: pictures.rockColour,
        // A cheap phone does without: it costs three more looks at a picture for each dot.
        normalMap: low ? null : pictures.rockSlopes,
        normalScale: new THREE.Vector2(0.85, 0.85),
      }),
    ),
    ground: blended(
      matt('#c3c6aa', {
        map: pictures.meadowColour,
        normalMap: pictures.meadowSlopes,
        normalScale: new THREE.Vector2(0.8, 0.8),
        vertexColors: true,
      }),
      pictures,
    ),
    wood: matt('#655039'),
    ochre: matt('#a9804d'),
    roof: matt('#4e554b', { metalness: low ? 0 : 0.25, roughness: 0.7 }),
    black: matt('#151d1b'),
    gold: matt('#ddbc77', {
      metalness: 0.45,
      roughness: 0.35,
      emissive: '#8c602a',
      emissiveIntensity: 0.2,
    }),
    sack: matt('#a99b78', { normalMap: pictures.pathSlopes, normalScale: new THREE.Vector2(0.35, 0.35) }),
  }
}

/** The meadow, with the trail and the bare rock mixed in as the corners' red and green say. */
function blended(material: THREE.MeshStandardMaterial, { pathColour, rockColour }: Pictures) {
  material.onBeforeCompile = (shader) => {
    shader.uniforms.uTrailMap = { value: pathColour }
    shader.uniforms.uStoneMap = { value: rockColour }
    shader.fragmentShader =
      `uniform sampler2D uTrailMap;\nuniform sampler2D uStoneMap;\n${shader.fragmentShader}`
        .replace(
          '#include <map_fragment>',
          `vec4 texel = texture2D(map, vMapUv);
        // Seen from far away the same stones would stand in rows.
        texel.rgb *= 0.7 + 0.85 * texture2D(map, vMapUv * 0.173).g;
        texel = mix(texel, texture2D(uStoneMap, vMapUv), vColor.g);
        texel = mix(texel, texture2D(uTrailMap, vMapUv), vColor.r);
        diffuseColor *= texel;`,
        )
        .replace('#include <color_fragment>', '')
  }
  return material
}

/** Lays a picture on from three sides at its true size: a rock has no side on which it could be drawn out. */
function fromAllSides(material: THREE.MeshStandardMaterial) {
  material.onBeforeCompile = (shader) => {
    shader.vertexShader = `varying vec3 vPlace;\nvarying vec3 vFacing;\n${shader.vertexShader}`.replace(
      '#include <project_vertex>',
      `#include <project_vertex>
      vPlace = (modelMatrix * vec4(transformed, 1.0)).xyz * 0.4;
      vFacing = mat3(modelMatrix) * objectNormal;`,
    )
    shader.fragmentShader = `varying vec3 vPlace;\nvarying vec3 vFacing;\n${shader.fragmentShader}`
      .replace(
        '#include <map_fragment>',
        `vec3 share = pow(abs(normalize(vFacing)), vec3(4.0));
        share /= share.x + share.y + share.z;
        diffuseColor *= texture2D(map, vPlace.zy) * share.x + texture2D(map, vPlace.xz) * share.y
          + texture2D(map, vPlace.xy) * share.z;
        diffuseColor.rgb *= 0.55 + 1.1 * texture2D(map, (vPlace.xy + vPlace.z) * 0.11).g;`,
      )
      .replace(
        '#include <normal_fragment_maps>',
        `#ifdef USE_NORMALMAP
          vec2 aside = texture2D(normalMap, vPlace.zy).xy * 2.0 - 1.0;
          vec2 above = texture2D(normalMap, vPlace.xz).xy * 2.0 - 1.0;
          vec2 ahead = texture2D(normalMap, vPlace.xy).xy * 2.0 - 1.0;
          vec3 slope = vec3(0.0, aside.y, aside.x) * share.x + vec3(above.x, 0.0, above.y) * share.y
            + vec3(ahead, 0.0) * share.z;
          normal = normalize(normal + mat3(viewMatrix) * slope * normalScale.x);
        #endif`,
      )
  }
  return material
}

/** Where a place on the ground lies in a ground's picture. */
export const groundUv = (x: number, z: number): [u: number, v: number] => [x / TILE, z / TILE]

/** Leaves and grass that move in the wind; `time` is in seconds. */
export function sway(material: THREE.MeshStandardMaterial, strength: number, time: { value: number }) {
  material.onBeforeCompile = (shader) => {
    Object.assign(shader.uniforms, { uWind: time, uSway: { value: strength } })
    shader.vertexShader = `uniform float uWind;\nuniform float uSway;\n${shader.vertexShader}`.replace(
      '#include <begin_vertex>',
      `#include <begin_vertex>
      #ifdef USE_INSTANCING
        transformed.x += sin(uWind * 1.4 + 0.35 * instanceMatrix[3].x + 0.2 * instanceMatrix[3].z)
          * uSway * max(0.0, position.y);
      #endif`,
    )
    // A leaf takes the light from above, as the whole crown does: each for itself would flicker between light and dark.
    shader.fragmentShader = shader.fragmentShader.replace(
      '#include <normal_fragment_begin>',
      `float faceDirection = 1.0;
      vec3 normal = normalize(mat3(viewMatrix) * vec3(0.0, 1.0, 0.0) + 0.35 * normalize(vNormal));
      vec3 nonPerturbedNormal = normal;`,
    )
  }
  return material
}
