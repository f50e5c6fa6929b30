// Decisions of the DJ Booth as plain functions.

export interface Show {
  id: string
  title: string
  description: string
  /** `pending`, `approved`, `live`, then `declined`, `cancelled` or `ended`. */
  status: string
  host_id: string
  /** Live, and its DJ gave a sign of life a moment ago. */
  on_air: boolean
  /** How to reach the DJ, for whoever approves the show. */
  contact: { name: string; phone: string; email: string } | null
}

export type Tab = 'live' | 'host' | 'mine'

/** What is on the air, and for site admins what waits for their yes; or the member's own shows, in any state. */
export const listed = (shows: Show[], tab: Tab, me: string | null, isAdmin: boolean) =>
  shows.filter(({ host_id, on_air, status }) =>
    tab === 'mine' ? host_id === me : on_air || (isAdmin && status === 'pending'),
  )

/** How loud each deck is in the mix. Halfway over, both sound at 0.7, so that a crossfade keeps its loudness. */
export const shares = (crossfade: number, [left, right]: readonly [number, number]) =>
  [Math.cos((crossfade * Math.PI) / 2) * left, Math.sin((crossfade * Math.PI) / 2) * right] as const

export const isAudioFile = (name: string) => /\.(mp3|m4a|aac|wav|ogg|flac|opus)$/i.test(name)

/** Music apps let nobody else play their songs: a link to one opens the app. */
const APPS: [name: string, ...hosts: string[]][] = [
  ['Spotify', 'spotify.com', 'spotify.link'],
  ['Audiomack', 'audiomack.com'],
  ['SoundCloud', 'soundcloud.com', 'on.soundcloud.com'],
  ['Apple Music', 'music.apple.com'],
  ['YouTube', 'youtube.com', 'youtu.be'],
  ['Deezer', 'deezer.com'],
  ['Boomplay', 'boomplay.com'],
  ['Bandcamp', 'bandcamp.com'],
]

/** Names that mean this device or its own network, where a link of somebody else has no business. */
const isPrivate = (host: string) =>
  host === 'localhost' ||
  host.endsWith('.local') ||
  !host.includes('.') ||
  host.includes(':') ||
  /^(127|10|0|169\.254|192\.168|172\.(1[6-9]|2\d|3[01]))\./.test(host)

/** What a pasted link leads to: an audio file, or a music app. Fails with the reason against it. */
export function musicSource(link: string): { url: string; app?: string } {
  const { protocol, username, password, hostname, pathname, href } = addressOf(link.trim())
  const host = hostname.toLowerCase()
  if (protocol !== 'https:' || username || password || isPrivate(host)) {
    throw new Error('Use a public HTTPS music link without login details.')
  }
  const app = APPS.find(([, ...hosts]) => hosts.some((own) => host === own || host.endsWith(`.${own}`)))
  if (app) return { url: href, app: app[0] }
  if (!isAudioFile(pathname)) {
    throw new Error(
      'This is not a direct audio-file link. Download a permitted audio file from the artist, then choose it from your device.',
    )
  }
  return { url: href }
}

function addressOf(link: string): URL {
  try {
    return new URL(link)
  } catch {
    throw new Error('Paste a complete HTTPS music link.')
  }
}

/** The file's own name, as its address has it. */
export function nameIn(url: string): string {
  const last = new URL(url).pathname.split('/').pop()!
  try {
    return decodeURIComponent(last)
  } catch {
    return last
  }
}
