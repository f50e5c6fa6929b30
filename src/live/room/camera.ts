import { openCamera } from '../../ui/room/room'
import { countCameras } from './flip'
import { reveal } from './full'
import { prepare } from './joining'
import { allow, checkRights, rights, tellProblem, whileAllowed } from './microphone'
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
    if (isHost()) await setHostCamera(!isOn('camera'))
    else if (isOn('camera')) switchOff(own('camera'))
    else await showGuest(visit)
  } catch (error) {
    if (!isHost()) switchOff(own('camera'))
    const isDeclined = (error as Error).name === 'NotAllowedError'
    tellProblem(visit, isDeclined ? DECLINED : deviceProblem(error as Error, 'camera'))
  }
  isBusy = false
  redraw()
  void countCameras()
}

const DECLINED = 'Camera permission was declined. Allow camera access in your device settings to use video.'

/** It stays in the room while it is off, and comes back at once. */
export async function setHostCamera(on: boolean): Promise<void> {
  const { visit } = now
  const camera = own('camera')
  if (camera) await (on ? camera.unmute() : camera.mute())
  else if (on && visit.room) await send(visit, await openCamera(HOST))
  else if (on) {
    now.withCamera = true
    await prepare()
  }
  // After a lost connection it is as the host has left it.
  now.withCamera = isOn('camera')
  if (on && visit.room) reveal()
}

async function showGuest(visit: Visit): Promise<void> {
  await checkRights()
  if (!rights.canSpeak) throw new Error('Wait for the host to invite you. Your camera stays off.')
  await whileAllowed('Your speaking turn has ended. Your camera is off.', async () => {
    await allow('camera', 'Camera permission could not be refreshed. Please try again.')
    await send(visit, await openCamera(GUEST))
  })
}
