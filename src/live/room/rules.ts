import { isAppleDevice } from '../../lib/device'
import type { Source, Track } from '../../ui/room/room'

/** Somebody in the room, or the member alone before it. */
export interface Seen {
  id: string
  tracks: readonly Pick<Track, 'source' | 'muted'>[]
}

const find = <Who extends Seen>(person: Who | undefined, source: Source) =>
  person?.tracks.find((track) => track.source === source && !track.muted) as Who['tracks'][number] | undefined

/**
 * What the stage shows. A shared screen comes first, the host's before anybody else's, with the host's camera in the
 * corner. Without one, the host's camera fills the stage, until somebody else turns theirs on: then all stand side by side.
 */
export function onStage<Who extends Seen>(people: readonly Who[], hostId: string) {
  const host = people.find(({ id }) => id === hostId)
  const camera = find(host, 'camera')
  const screen = find(whoPresents(people, hostId), 'screen_share')
  const cameras = people.filter((person) => find(person, 'camera'))
  if (screen) return { main: screen, corner: camera, isScreen: true, cameras: [] }
  if (cameras.some(({ id }) => id !== hostId)) return { isScreen: false, cameras }
  return { main: camera, isScreen: false, cameras: [] }
}

/** There is something to see on it. */
export const hasPicture = ({ main, cameras }: { main?: unknown; cameras: readonly unknown[] }) =>
  main !== undefined || cameras.length > 0

/** Whose shared screen shows. */
export function whoPresents<Who extends Seen>(people: readonly Who[], hostId: string): Who | undefined {
  const shares = people.filter((person) => find(person, 'screen_share'))
  return shares.find(({ id }) => id === hostId) ?? shares[0]
}

/** 1st, 2nd, 3rd, 4th, 11th, 21st. */
export function ordinal(n: number): string {
  const isTeen = Math.floor(n / 10) % 10 === 1
  return n + ((!isTeen && ['st', 'nd', 'rd'][(n % 10) - 1]) || 'th')
}

// ---- Devices that do not do as asked

/** Why a device did not start, in a sentence for the member. */
export function deviceProblem({ name, message }: Error, device: 'microphone' | 'camera'): string {
  switch (name) {
    case 'NotAllowedError':
    case 'SecurityError':
      return 'Tavro isn’t allowed to use your camera or microphone. Allow them in your browser or phone settings, then try again.'
    case 'NotFoundError':
    case 'OverconstrainedError':
      return 'No camera or microphone was found on this device.'
    case 'NotReadableError':
      return `Another app is using your ${device}. Close it and try again.`
    default:
      return message || `${device === 'camera' ? 'Your camera' : 'The microphone'} could not start.`
  }
}

const CANCELLED = 'Screen sharing was cancelled. Your meeting is still connected.'

/** The same for a screen. Apple's browsers call a cancelled question a refusal. */
export function screenProblem({ name, message }: Error, isApple: boolean): string {
  if (name === 'AbortError' || (isApple && name === 'NotAllowedError')) return CANCELLED
  if (isApple) {
    return `Safari could not connect your screen share. Stop Sharing in the system panel, return to Tavro and try again. You can also use Show photo / PDF. ${message}`
  }
  if (name === 'NotAllowedError') {
    return 'Screen sharing was cancelled or blocked. Try again and choose Entire Screen. If that option is missing, check your browser or computer screen-recording permissions.'
  }
  if (name === 'NotReadableError') {
    return 'Your computer could not capture that screen. Check screen-recording permissions or try another screen.'
  }
  return 'Screen sharing could not start. Try Chrome or Edge on a computer and choose Entire Screen in the sharing window.'
}

/** Safari, and every browser of phones and tablets that is Safari underneath. */
export const isApple = (device: Navigator) =>
  isAppleDevice(device) ||
  (/Safari/.test(device.userAgent) && !/Chrome|Chromium|Edg|OPR|Android/.test(device.userAgent))

// ---- Recording

export function recordingName(title: string, type: string, now: Date): string {
  const name = title
    .replace(/[^A-Za-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 40)
  return `Tavro-Live-${name || 'class'}-${now.toISOString().slice(0, 10)}.${type.includes('mp4') ? 'mp4' : 'webm'}`
}

/** What travels and is recorded as one picture: sheets, the board, a whole class. */
export const FRAME = { width: 1280, height: 720 }

/** Where a picture lies that is shown whole, in the middle of the frame. */
export function fitted(width: number, height: number) {
  const scale = Math.min(FRAME.width / width, FRAME.height / height)
  const [w, h] = [width * scale, height * scale]
  return { x: (FRAME.width - w) / 2, y: (FRAME.height - h) / 2, width: w, height: h }
}
