import { isAppleDevice } from '../../lib/device'
import { now, own, redraw, say } from './visit'

let cameras = 0
/** Some phones name one camera, which looks to either side. */
const isHandheld = isAppleDevice(navigator) || /Android|Mobile/.test(navigator.userAgent)
/** There is another side to turn to. */
export const canFlip = () => cameras > 1 || isHandheld

/** Browsers name a device's cameras only after one was allowed. */
export async function countCameras(): Promise<void> {
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => [])
  cameras = devices.filter(({ kind }) => kind === 'videoinput').length
  redraw()
}
navigator.mediaDevices?.addEventListener('devicechange', countCameras)

/** Turns to the camera on the other side, and says which one that is. */
export async function flipCamera(): Promise<void> {
  const camera = own('camera')
  if (!camera || isTurning) return
  isTurning = true
  redraw()
  try {
    await camera.flip()
    say(camera.facing === 'user' ? 'Front camera' : 'Back camera')
  } catch {
    say('This device has only one camera.')
  }
  now.facing = camera.facing
  isTurning = false
  redraw()
}
let isTurning = false
export const isFlipping = () => isTurning
