import { openCamera } from '../../ui/room/room'
import { countCameras } from './flip'
import { allow, checkRights, rights, whileAllowed } from './microphone'
import { deviceProblem } from './rules'
import { isHost, isOn, now, own, redraw, send, switchOff, type Visit } from './visit'

/** A guest's camera is as large as its place beside the others. */
const GUEST = 540
const HOST = 720

let isBusy = false
export const isCameraBusy = () => isBusy
export const STARTING_CAMERA = 'Starting camera…'
export const isCameraStarting = () => isBusy && !isOn('camera')

export async function toggleCamera(): Promise<void> {
  const { visit } = now
  if (isBusy || !(visit.room || isHost())) return
  isBusy = true
  visit.problem = ''
  redraw()
  try {
    if (isHost()) await toggleHostCamera(visit)
    else if (isOn('camera')) switchOff(own('camera'))
    else await showGuest(visit)
  } catch (error) {
    if (!isHost()) switchOff(own('camera'))
    visit.problem =
      (error as Error).name === 'NotAllowedError'
        ? 'Camera permission was declined. Allow camera access in your device settings to use video.'
        : deviceProblem(error as Error)
  }
  isBusy = false
  redraw()
  void countCameras()
}

/** It stays in the room while it is off, and comes back at once. */
async function toggleHostCamera(visit: Visit): Promise<void> {
  const camera = own('camera')
  if (!camera) await send(visit, await openCamera(HOST))
  else await (camera.muted ? camera.unmute() : camera.mute())
  // After a lost connection it is as the host has left it.
  now.withCamera = isOn('camera')
}

async function showGuest(visit: Visit): Promise<void> {
  await checkRights()
  if (!rights.canSpeak) throw new Error('Wait for the host to invite you. Your camera stays off.')
  await whileAllowed('Your speaking turn has ended. Your camera is off.', async () => {
    await allow('camera')
    await send(visit, await openCamera(GUEST))
  })
}
