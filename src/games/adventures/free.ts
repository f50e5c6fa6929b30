import * as THREE from 'three'

/**
 * Gives back all that a scene holds on the graphics card, and the drawing surface with it: browsers allow a page only a
 * few. `more` is what the scene made but does not show at the moment.
 */
export function freeScene(
  renderer: THREE.WebGLRenderer,
  scene: THREE.Scene,
  more: Iterable<{ dispose(): void }> = [],
): void {
  const held = new Set<{ dispose(): void }>(more)
  scene.traverse((object) => {
    if (object instanceof THREE.Light || object instanceof THREE.InstancedMesh) held.add(object)
    const { geometry, material, customDepthMaterial } = object as Partial<THREE.Mesh>
    for (const one of [geometry, material, customDepthMaterial].flat()) if (one) held.add(one)
  })
  for (const one of [...held, scene.background]) {
    for (const part of Object.values(one ?? {})) if (part instanceof THREE.Texture) held.add(part)
  }
  if (scene.background instanceof THREE.Texture) held.add(scene.background)
  for (const one of held) one.dispose()
  scene.clear()
  renderer.dispose()
  if (!renderer.getContext().isContextLost()) renderer.forceContextLoss()
}
