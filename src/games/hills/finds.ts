/*
 * Builds the pods, coins, mushrooms, patrols and the heart of a trail, and sets them for each
 * picture to fit a run. Pods and coins are many, so each kind is one instanced mesh that is filled
 * anew with those near the runner; the others are figures of their own that are moved or hidden.
 * `pose` works everything out from the run's time and its Sets and changes nothing in the run.
 */
import * as THREE from 'three'
import { joinShapes } from '../adventures/join'
import { reshape, shapesIn, type Triple } from '../adventures/shapes'
import { type Run, TavroHillsEngine } from './engine'
import type { Site } from './land'
import type { Item } from './levels'

/** What a runner finds and meets on the trail. */
export function makeFinds(scene: THREE.Scene, site: Site) {
  const { trail, materials, low } = site
  const { golden, ochre, coin, cream, black, red, matt } = materials

  const pod = new THREE.SphereGeometry(0.19, 16, 8)
  // Eight ribs run from end to end, between 0.84 and 1 of the radius. The sphere has 16 corners
  // around, just enough for one on each ridge and one in each groove.
  reshape(pod, (corner) => {
    const rib = 0.92 + 0.08 * Math.cos(8 * Math.atan2(corner.z, corner.x))
    corner.set(corner.x * rib, corner.y * 1.7, corner.z * rib)
  })
  const pods = crowd(scene, pod, golden, trail.pods.length)
  const coins = crowd(scene, coinShape(site), coin, trail.coins.length)

  const [cap, sprite] = [matt('#db2838', 0.4), matt('#bb1425', 0.38)]
  // Gathers the parts in a group of their own, placed around its origin, so `pose` can move or
  // hide the whole figure at once.
  const figure = (at: Triple, build: (shapes: ReturnType<typeof shapesIn>) => void) => {
    const group = shapesIn(scene).group(at)
    build(shapesIn(group, { low }))
    joinShapes(group, materials.shiny)
    return group
  }
  const mushrooms = trail.mushrooms.map(({ x, y }) =>
    figure([x, y - 0.3, 0], ({ pillar, ball }) => {
      pillar(0.13, 0.17, 0.33, cream, [0, 0.17, 0])
      ball(0.35, cap, [0, 0.4, 0], [1, 0.6, 1])
      for (const angle of [0, 1.8, 3.6, 5.2]) {
        ball(0.065, cream, [0.2 * Math.cos(angle), 0.52, 0.2 * Math.sin(angle)], [1, 0.45, 1])
      }
    }),
  )
  const enemies = trail.enemies.map(({ x, y }) =>
    figure([x, y, 0], ({ ball, box }) => {
      ball(0.36, sprite, [0, 0.32, 0], [1.2, 0.9, 0.95])
      for (const side of [-1, 1]) {
        ball(0.09, cream, [0.15 * side, 0.46, 0.26], [1, 1, 0.5])
        ball(0.07, black, [0.15 * side, 0.48, 0.29], [0.8, 0.75, 0.6])
        // The turn changes its sign with the side, so the two bars mirror each other and slope
        // down towards the middle.
        box([0.13, 0.03, 0.03], black, [0.15 * side, 0.57, 0.3]).rotation.z = 0.35 * side
        box([0.055, 0.018, 0.025], ochre, [0.15 * side, 0.49, 0.335])
        for (const near of [-0.18, 0.18]) ball(0.09, black, [0.25 * side, 0.08, near], [1.2, 0.55, 1])
        ball(0.09, black, [0.17 * side, 0.57, -0.03], [1, 0.25, 1])
      }
    }),
  )
  // Two balls side by side and a pillar that narrows to nothing, turned upside down, make the
  // shape.
  const heart = figure([trail.heart.x, trail.heart.y, 0], ({ ball, pillar }) => {
    for (const side of [-1, 1]) ball(0.15, red, [0.09 * side, 0.07, 0])
    pillar(0, 0.2, 0.3, red, [0, -0.08, 0], 16).rotation.z = Math.PI
  })

  return {
    pose(run: Run) {
      const { t } = run
      // Leaves out what is 45 units or more away from the runner, to keep the number drawn small.
      const isSeen = ({ x }: Item) => Math.abs(x - run.x) < 45
      coins.show(
        trail.coins.filter((item) => isSeen(item) && !run.coinsCollected.has(item.id)),
        ({ id }) => [0.06 * Math.sin(3 * t + id), 2.7 * t + id],
      )
      pods.show(
        trail.pods.filter((item) => isSeen(item) && !run.collected.has(item.id)),
        ({ id }) => [0.1 * Math.sin(2 * t + id), 1.7 * t + id],
      )
      // The index serves as id here and for the patrols below, so the items' ids must follow their
      // order in the list.
      for (const [id, mushroom] of mushrooms.entries()) mushroom.visible = !run.mushroomsTaken.has(id)
      for (const [id, enemy] of enemies.entries()) {
        const patrol = trail.enemies[id]!
        enemy.visible = !run.defeated.has(id)
        // The same function as in the engine's hit test, so a patrol is seen where it is met.
        enemy.position.x = TavroHillsEngine.enemyPosition(patrol, t)
        enemy.position.y = patrol.y + 0.025 * Math.sin(6 * t + id)
        // The cosine follows the speed of the sine that moves it, so it turns towards where it is
        // going and faces front at the ends of its way.
        enemy.rotation.y = 0.5 * Math.cos(t * patrol.speed + id)
      }
      heart.visible = !run.heartTaken
      // Reckoned from the trail's own height each time, so the floating never drifts.
      heart.position.y = trail.heart.y + 0.12 * Math.sin(2 * t)
      heart.rotation.y = t
    },
  }
}

/** A disc that faces us, its rim and its mark a little lighter. */
function coinShape({ materials }: Site): THREE.BufferGeometry {
  const group = new THREE.Group()
  const { place, box } = shapesIn(group)
  const [face, edge] = [materials.matt('#e9a92c'), materials.matt('#ffdf7a')]
  // A cylinder stands upright when made; the quarter turn brings its flat side to the front.
  place(new THREE.CylinderGeometry(0.24, 0.24, 0.07, 20), face, [0, 0, 0]).rotation.x = Math.PI / 2
  place(new THREE.TorusGeometry(0.205, 0.024, 4, 16), edge, [0, 0, 0.045])
  box([0.045, 0.24, 0.02], edge, [0, 0, 0.05])
  joinShapes(group, materials.coin)
  // Counts on `joinShapes` leaving the joined mesh as the group's first child.
  return (group.children[0] as THREE.Mesh).geometry
}

/** Many of one kind, drawn at once. */
function crowd(scene: THREE.Scene, shape: THREE.BufferGeometry, material: THREE.Material, most: number) {
  // `most` fixes the room for places, so `show` must not be given more items than that.
  const mesh = new THREE.InstancedMesh(shape, material, most)
  mesh.castShadow = true
  // Shared with single shapes, the shadows' material would change its program several times a picture.
  mesh.customDepthMaterial = new THREE.MeshDepthMaterial()
  // Its places change with every picture.
  mesh.frustumCulled = false
  scene.add(mesh)
  const place = new THREE.Matrix4()
  return {
    /** `move` says how far each has risen, and its turn. */
    show(items: Item[], move: (item: Item) => [up: number, turn: number]) {
      for (const [i, item] of items.entries()) {
        const [up, turn] = move(item)
        // `makeRotationY` overwrites the whole matrix, so the position has to follow it. The mesh
        // copies the numbers, which lets one matrix serve all items.
        mesh.setMatrixAt(i, place.makeRotationY(turn).setPosition(item.x, item.y + up, 0))
      }
      // Only the first places are drawn: with 5 of 37 coins near, the other 32 keep old values
      // that nobody sees.
      mesh.count = items.length
      // Without this the graphics card would go on using the earlier places.
      mesh.instanceMatrix.needsUpdate = true
    },
  }
}
