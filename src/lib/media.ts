const MEDIA_PATH = /^[0-9a-f-]{36}\/[A-Za-z0-9_-]{6,64}\.(jpg|png|webp|gif|mp4|webm|mov)$/

/** The storage paths of a post's or comment's photos and videos: at most four, anything else is dropped. */
export const imgPaths = (value: unknown): string[] =>
  Array.isArray(value)
    ? value.filter((path): path is string => typeof path === 'string' && MEDIA_PATH.test(path)).slice(0, 4)
    : []

/**
 * The smaller photo that lies beside a large one, for cards and lists; the photo itself where it has none. The name tells:
 * nobody asks in vain for what older photos lack.
 */
export const smallerOf = (path: string) =>
  HAS_SMALLER.test(path) ? path.replace(/(\.[a-z]+)$/, '-800$1') : path
const HAS_SMALLER = /\/[0-9a-f]{24}00000800\.[a-z]+$/

/** The name of a new photo or clip, 32 digits long. */
export const fileName = (random: string, hasSmaller: boolean) =>
  hasSmaller ? `${random.slice(0, 24)}00000800` : random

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

const PLAYERS = ['youtube.com', 'youtube-nocookie.com']

/** The id of the video behind a YouTube link, or a bare id; empty for anything else. Whoever stores it tests its form. */
export function youtubeId(text: string): string {
  const link = text.trim()
  if (isVideoId(link)) return link
  let url: URL
  try {
    url = new URL(/^[a-z]+:/i.test(link) ? link : `https://${link}`)
  } catch {
    return ''
  }
  const host = url.hostname.replace(/^(www|m|music)\./, '')
  if (host === 'youtu.be') return url.pathname.slice(1, 12)
  if (!PLAYERS.includes(host)) return ''
  return (
    url.searchParams.get('v') ||
    (/^\/(?:live|embed|shorts)\/([A-Za-z0-9_-]{11})(?:\/|$)/.exec(url.pathname)?.[1] ?? '')
  )
}
