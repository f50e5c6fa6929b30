import { create } from '../../src/games/expedition/mission'
import { TavroExpeditionView } from '../../src/games/expedition/scene'
import { height, pathX } from '../../src/games/expedition/trail'

/** The guardian brings two workers home in the evening. */
export async function takePicture() {
  const canvas = document.querySelector('canvas')!
  const run = create(4)
  const view = await TavroExpeditionView.create(canvas, run, { quality: 'high', hero: 'Akin', blood: false })

  const stand = (who: object, x: number, z: number, yaw: number) =>
    Object.assign(who, { x, y: height(x, z, 4), z, yaw })
  const [x, z] = [pathX(47, 4), -47]
  stand(run, x, z, 0.15)
  Object.assign(run, { t: 2.1, vz: 1.6 })
  run.taken = new Set(run.world.pickups.map(({ id }) => id))
  run.progress = 3
  for (const guard of run.enemies) Object.assign(guard, { hp: 0, deadAt: -10 })
  for (const [i, farmer] of run.farmers.entries()) {
    stand(farmer, x + [-0.85, 0.95, 0.1][i]!, z - [0.5, 0.7, 2.2][i]!, [0.25, -0.15, 0.1][i]!)
    Object.assign(farmer, { rescued: true, moving: true })
  }
  view.chase.place = () => {
    const { camera } = view.chase
    camera.fov = 40
    camera.position.set(x + 0.5, height(x, z, 4) + 1.0, z + 3.6)
    camera.lookAt(x + 0.15, height(x, z, 4) + 1.25, z)
    camera.updateProjectionMatrix()
    camera.updateMatrixWorld()
  }
  view.render(run, 0)
  view.render(run, 0.016)
  return canvas.toDataURL('image/webp', 0.78)
}
