import { LONGEST, MOST_BYTES, MOST_MEDIA } from '../../core/backend/limits'
import { CLIP_TYPES } from '../../lib/media'
import { megabytes } from '../../lib/text'
import { pointLink } from '../place'

// ---- Clips

export const TOO_HEAVY = `Choose a video up to ${megabytes(MOST_BYTES.clip)}.`
const TOO_MANY = `Add up to ${MOST_MEDIA.post} photos and videos together.`

/** What kind of clip a file is, by its ending and the type that the phone gives it; null when it is none we take. */
export function clipType(file: { name: string; type: string }): string | null {
  const expected = CLIP_TYPES[file.name.split('.').pop()!.toLowerCase()]
  const told = file.type.split(';')[0]!.trim().toLowerCase()
  return expected && (!told || told === expected) ? expected : null
}

/** Why a clip cannot join a draft that holds so many photos and videos; null when it can. */
export function clipProblem(file: { name: string; type: string; size: number }, chosen: number) {
  if (!clipType(file)) return 'Choose an MP4, WebM or MOV video.'
  if (!fitsClip(file.size)) return TOO_HEAVY
  return chosen >= MOST_MEDIA.post ? TOO_MANY : null
}

export const fitsClip = (bytes: number) => bytes > 0 && bytes <= MOST_BYTES.clip

/** Some phones give a clip no type; then its name tells. */
export const looksLikeClip = (file: { name: string; type: string }) =>
  file.type.startsWith('video/') || /\.(mp4|webm|mov)$/i.test(file.name)

// ---- Text

/** Why a post cannot be published as it stands; null when it can. */
export function postProblem(body: string, media: number): string | null {
  if (body.length > LONGEST.post)
    return `Your details and location together must be under ${LONGEST.post.toLocaleString('en')} characters.`
  if (media > MOST_MEDIA.post) return TOO_MANY
  return body || media ? null : 'Add some details, a photo or a video.'
}

// ---- Place

export interface Point {
  latitude: number
  longitude: number
  /** In metres. */
  accuracy: number
}

export interface Place {
  street: string
  area: string
  town: string
  state: string
  point: Point | null
}

/** The lines at the end of a post that say where it happened; `splitPlace` finds them again. */
export function placeLines({ street, area, town, state, point }: Place): string {
  const given = [street, area, town, state].map((part) => part.trim()).filter(Boolean)
  if (!given.length && !point) return ''
  if (given.length && !state.trim()) {
    throw new Error('Choose the state for your location, or remove the location.')
  }
  const place = given.length ? [...given, 'Nigeria'].join(', ') : 'Selected map location'
  return `\n\n📍 ${place}${point ? `\n${pointLink(pointText(point, 6))}` : ''}`
}

export const pointText = ({ latitude, longitude }: Point, decimals: number, between = ',') =>
  latitude.toFixed(decimals) + between + longitude.toFixed(decimals)
