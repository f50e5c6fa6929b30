/*
 * Merges the meshes below one object into a few larger ones, so that fewer draw calls are needed.
 * The shapes are first sorted into heaps by material, shadow flags and stretch of x, then taken
 * out of the tree, and at last each heap becomes one mesh directly below the root. Corners and
 * normals are rewritten into the root's own space, so the root can still be moved as a whole
 * afterwards, but a joined shape can't be moved by itself any more.
 */
import * as THREE from 'three'

/**
 * Joins the shapes below `root` that share a material: each single one would cost the phone a call of its own. Plain
 * colours become one, `plain`, and live on in the corners. With `stretch` what stands along x is joined in pieces
 * of that length, so that what lies far outside the picture is left out.
 */
export function joinShapes(
  root: THREE.Object3D,
  plain: THREE.Material,
  stretch = Number.POSITIVE_INFINITY,
): void {
  const heaps = new Map<string, Heap>()
  const joined: THREE.Mesh[] = []
  // Positions set since the last picture are not in the matrices yet. What lies above `root`
  // cancels out, because `home` undoes it.
  root.updateMatrixWorld(true)
  const home = root.matrixWorld.clone().invert()
  root.traverse((shape) => {
    if (!isJoinable(shape)) return
    const { geometry, material } = shape
    const place = home.clone().multiply(shape.matrixWorld)
    // With a stretch of 20, x = 45 falls into piece 2 and x = -5 into piece -1. Without one the
    // quotient is zero, so all land in piece 0. The shape's origin decides, not its extent.
    const piece = Math.floor(middle.setFromMatrixPosition(place).x / stretch) || 0
    const shared = isPlain(material) ? plain : material
    const key = [shared.uuid, shape.castShadow, shape.receiveShadow, piece].join()
    const heap = heaps.get(key) ?? { parts: [], material: shared, like: shape }
    heaps.set(key, heap)
    heap.parts.push({ geometry, place, colour: shared === plain ? material.color : WHITE })
    joined.push(shape)
  })
  // Taken out after the walk, since `traverse` must not lose children under its feet. Whatever
  // hangs below a removed shape leaves with it. Disposing frees the card's buffers; the arrays are
  // still there to be joined below.
  for (const shape of joined) {
    shape.removeFromParent()
    shape.geometry.dispose()
  }
  for (const { parts, material, like } of heaps.values()) {
    const mesh = new THREE.Mesh(joinedGeometry(parts, material), material)
    mesh.castShadow = like.castShadow
    mesh.receiveShadow = like.receiveShadow
    // The corners already stand in the root's space, so the mesh's own matrix stays the identity.
    mesh.matrixAutoUpdate = false
    root.add(mesh)
  }
}

interface Part {
  geometry: THREE.BufferGeometry
  place: THREE.Matrix4
  colour: THREE.Color
}
/**
 * `like` is the first shape of the heap; its shadow flags hold for the others because they are
 * part of the key.
 */
interface Heap {
  parts: Part[]
  material: THREE.Material
  like: THREE.Object3D
}
type Shape = THREE.Mesh<THREE.BufferGeometry, THREE.MeshStandardMaterial>

const WHITE = new THREE.Color(1, 1, 1)
const middle = new THREE.Vector3()

const isJoinable = (object: THREE.Object3D): object is Shape =>
  object instanceof THREE.Mesh && !(object instanceof THREE.InstancedMesh) && !object.userData.moves

/**
 * Whatever this lets through loses its own material and keeps just its colour. Roughness is not
 * compared.
 */
const isPlain = (material: THREE.MeshStandardMaterial) =>
  !material.map &&
  !material.normalMap &&
  !material.metalness &&
  !material.emissive.getHex() &&
  !material.vertexColors

/** A material that plain colours share; the rougher, the less it shines. */
export const plainMaterial = (roughness = 0.85) =>
  new THREE.MeshStandardMaterial({ vertexColors: true, roughness })

/**
 * Counts first, then fills arrays of the exact size. Parts need positions, normals and uv. A box
 * of 24 corners and 36 indices, followed by a bare triangle, gives 27 corners and 39 indices, the
 * last three being 24, 25 and 26.
 */
function joinedGeometry(parts: Part[], material: THREE.Material): THREE.BufferGeometry {
  const corners = parts.reduce((sum, { geometry }) => sum + geometry.attributes.position!.count, 0)
  const edges = parts.reduce(
    (sum, { geometry }) => sum + (geometry.index ?? geometry.attributes.position!).count,
    0,
  )
  const position = new Float32Array(corners * 3)
  const normal = new Float32Array(corners * 3)
  const uv = new Float32Array(corners * 2)
  const color = new Float32Array(material.vertexColors ? corners * 3 : 0)
  const index = new Uint32Array(edges)
  const turn = new THREE.Matrix3()
  let corner = 0
  let edge = 0
  for (const { geometry, place, colour } of parts) {
    const own = geometry.attributes
    const count = own.position!.count
    copy(own.position!.array, position, corner, count, place.elements, 4, true)
    // The normal matrix keeps normals upright on their faces even under uneven scaling.
    copy(own.normal!.array, normal, corner, count, turn.getNormalMatrix(place).elements, 3, false)
    uv.set(own.uv!.array, corner * 2)
    if (own.color && color.length) color.set(own.color.array, corner * 3)
    else for (let i = 0; i < count && color.length; i++) color.set(colour.toArray(), (corner + i) * 3)
    const order = geometry.index?.array
    const length = order?.length ?? count
    for (let i = 0; i < length; i++) index[edge + i] = corner + (order?.[i] ?? i)
    corner += count
    edge += length
  }
  const geometry = new THREE.BufferGeometry()
  geometry.setAttribute('position', new THREE.BufferAttribute(position, 3))
  geometry.setAttribute('normal', new THREE.BufferAttribute(normal, 3))
  geometry.setAttribute('uv', new THREE.BufferAttribute(uv, 2))
  if (color.length) geometry.setAttribute('color', new THREE.BufferAttribute(color, 3))
  geometry.setIndex(new THREE.BufferAttribute(index, 1))
  return geometry
}

/** Places corners, or turns normals and gives them the length of 1 again. `m` is written column by column. */
function copy(
  from: ArrayLike<number>,
  to: Float32Array,
  start: number,
  count: number,
  m: number[],
  rows: 3 | 4,
  places: boolean,
) {
  const [a, b, c, d, e, f, g, h, i] = [
    0,
    1,
    2,
    rows,
    rows + 1,
    rows + 2,
    2 * rows,
    2 * rows + 1,
    2 * rows + 2,
  ].map((at) => m[at]!) as [number, number, number, number, number, number, number, number, number]
  const [right, up, near] = places ? [m[12]!, m[13]!, m[14]!] : [0, 0, 0]
  for (let n = 0; n < count; n++) {
    const [x, y, z] = [from[n * 3]!, from[n * 3 + 1]!, from[n * 3 + 2]!]
    const at = (start + n) * 3
    const newX = a * x + d * y + g * z + right
    const newY = b * x + e * y + h * z + up
    const newZ = c * x + f * y + i * z + near
    // A normal of length 0 stays 0 instead of turning into NaN.
    const length = places ? 1 : Math.hypot(newX, newY, newZ) || 1
    to[at] = newX / length
    to[at + 1] = newY / length
    to[at + 2] = newZ / length
  }
}
