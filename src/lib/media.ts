const MEDIA_PATH = /^[0-9a-f-]{36}\/[A-Za-z0-9_-]{6,64}\.(jpg|png|webp|gif|mp4|webm|mov)$/

/** The storage paths of a post's or comment's photos and videos: at most four, anything else is dropped. */
export const imgPaths = (value: unknown): string[] =>
  Array.isArray(value)
    ? value.filter((path): path is string => typeof path === 'string' && MEDIA_PATH.test(path)).slice(0, 4)
    : []

/** How a photo is shaped, and how long the smaller one is that lies beside it, for cards and lists. */
export interface Shape {
  width: number
  height: number
  side: 800 | 144
}

/**
 * An uploaded photo tells this in its name, 32 digits long: last come its height for each 1,000 of its width, and the
 * side of the smaller one. So cards keep the right room, and nobody asks in vain for what others lack.
 */
const TOLD = /(\d{4})(0(800|144))(\.[a-z]+)$/

export function fileName(random: string, shape?: Shape): string {
  if (!shape) return `${random.slice(0, 31)}f`
  const height = Math.min(9999, Math.round((1000 * shape.height) / shape.width))
  return `${random.slice(0, 24)}${`${height}`.padStart(4, '0')}0${shape.side}`
}

/** The smaller photo; the photo itself where it has none. */
export const smallerOf = (path: string) => path.replace(TOLD, '$1$2-$3$4')

/** A photo's width by its height, where the name tells it. */
export const ratioOf = (path: string) => 1000 / Number(TOLD.exec(path)?.[1]) || undefined

export const isVideo = (path: string) => /\.(mp4|webm|mov)$/.test(path)

/** The clips that members may add, by the ending of their file. */
export const CLIP_TYPES: Record<string, string | undefined> = {
  mp4: 'video/mp4',
  webm: 'video/webm',
  mov: 'video/quicktime',
}

/** Every phone plays H.264 with AAC. */
const MP4 = [
  'video/mp4;codecs=avc1.42E01E,mp4a.40.2',
  'video/mp4;codecs=avc1,mp4a.40.2',
  'video/mp4;codecs=avc1,opus',
  'video/mp4',
]
const WEBM = ['video/webm;codecs=vp9,opus', 'video/webm;codecs=vp8,opus', 'video/webm']

/** A browser may wait for ever for the sound that a type names. */
const SILENT = WEBM.map((type) => type.replace(',opus', ''))

/** The first type that the browser can write. An MP4 file takes its time from the sound: without it, WebM is safer. */
export const recordingType = (hasSound: boolean, isSupported: (type: string) => boolean) =>
  (hasSound ? [...MP4, ...WEBM] : [...SILENT, ...MP4]).find(isSupported) ?? ''

// ---- Videos of the town's teachers lie at YouTube

const VIDEO_ID = /^[A-Za-z0-9_-]{11}$/
export const isVideoId = (text: string) => VIDEO_ID.test(text)

const SHORT = 'youtu.be'
const PLAYERS = [SHORT, 'youtube.com', 'youtube-nocookie.com']

/** The parts of a link to YouTube; null for anything else. */
function youtubeLink(text: string): URL | null {
  const link = text.trim()
  try {
    const url = new URL(/^[a-z]+:/i.test(link) ? link : `https://${link}`)
    return PLAYERS.includes(hostOf(url)) ? url : null
  } catch {
    return null
  }
}
const hostOf = ({ hostname }: URL) => hostname.replace(/^(www|m|music)\./, '')

export const isYoutube = (link: string) => youtubeLink(link) !== null

/** The id of the video behind a YouTube link, or a bare id; empty for anything else. Whoever stores it tests its form. */
export function youtubeId(text: string): string {
  const link = text.trim()
  if (isVideoId(link)) return link
  const url = youtubeLink(link)
  if (!url) return ''
  if (hostOf(url) === SHORT) return url.pathname.slice(1, 12)
  return (
    url.searchParams.get('v') ||
    (/^\/(?:live|embed|shorts)\/([A-Za-z0-9_-]{11})(?:\/|$)/.exec(url.pathname)?.[1] ?? '')
  )
}
