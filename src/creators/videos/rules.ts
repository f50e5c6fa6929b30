import { naira } from '../../lib/money'
import { megabytes } from '../../lib/text'
import { fmtDate, ms, stopwatch } from '../../lib/time'
import { STILLS } from '../../ui/pictures'

/** A video as the database hands it over. */
export interface Video {
  id: string
  caption: string
  hashtags: string[]
  category: string
  storage_path: string
  thumb_path: string | null
  width: number
  height: number
  duration_secs: number
  created_at: string
  status: string
  creator_id: string
  creator_name: string
  creator_verified: boolean
  views_count: number
  likes_count: number
  comments_count: number
  liked: boolean
  bookmarked: boolean
  following: boolean
  promoted: boolean
}

export const CATEGORIES = [
  ['comedy', 'Comedy'],
  ['entertainment', 'Entertainment'],
  ['culture', 'Culture'],
  ['lifestyle', 'Lifestyle'],
  ['documentary', 'Documentary'],
  ['education', 'Education'],
  ['tourism', 'Tourism'],
  ['food', 'Food'],
  ['diaspora', 'Diaspora'],
] as const

export const categoryName = (key: string, otherwise: string) =>
  CATEGORIES.find(([known]) => known === key)?.[1] ?? otherwise

/** The first line of a caption is the title, the others describe. */
export const titleOf = (caption: string) => caption.split('\n')[0] || 'Untitled video'
export const descriptionOf = (caption: string) => caption.split('\n').slice(1).join('\n').trim()

export const hashtagLine = (hashtags: readonly string[]) => hashtags.map((tag) => `#${tag}`).join(' ')

/** "1:15" */
export const lengthOf = (seconds: number) => stopwatch(Math.max(0, Math.round(seconds || 0)))

export const postedOn = (created: string) => fmtDate(ms(created), undefined, 'en-GB')

/** 999, "1k", "12.3k", "15.5M" */
export function shortCount(n: number | null | undefined): string {
  if (!n || n < 1000) return String(n || 0)
  const [size, sign] = n < 1_000_000 ? [1000, 'k'] : [1_000_000, 'M']
  return (n / size).toFixed(1).replace(/\.0$/, '') + sign
}

export const kobo = (amount: number) => naira(Math.round(amount / 100))

/** What is paid for the top of the feed, and for how many days. */
export const PACKAGES = [
  { price: 50_000, days: 3 },
  { price: 150_000, days: 7 },
  { price: 300_000, days: 14 },
]

// ---- A new video

export const MOST = { seconds: 1200, megabytes: 500, caption: 400, hashtags: 15 }
export const MOST_MINUTES = MOST.seconds / 60
const MB = 1024 * 1024

/** Why a file cannot be a video here, before it is read. */
export function problemWithFile({ type, size }: Blob): string | undefined {
  if (!type.startsWith('video/')) return 'Choose a supported video file.'
  if (size > MOST.megabytes * MB)
    return `This file is larger than ${MOST.megabytes} MB. Choose a smaller video.`
}

/** The same once a player has read it. */
export function problemWithFilm(film: { duration: number; width: number }): string | undefined {
  const { duration, width } = film
  if (!Number.isFinite(duration) || duration <= 0) return 'The video duration could not be read. Try an MP4.'
  if (duration > MOST.seconds + 0.5) {
    return `This video is ${Math.round(duration)} seconds. The current limit is ${MOST_MINUTES} minutes.`
  }
  if (!width) return 'The video format is not supported on this device.'
}

export const problemWithPicture = ({ type, size }: Blob) =>
  STILLS.includes(type) && size <= 5 * MB ? undefined : 'Choose a JPG, PNG or WebP thumbnail up to 5 MB.'

export const captionOf = (title: string, description: string) =>
  [title.trim(), description.trim()].filter(Boolean).join('\n\n')

/** "#Dance, fun  #Arkelo" holds three. */
export const hashtagsOf = (typed: string) =>
  typed
    .split(/[\s,]+/)
    .map((tag) => tag.replace(/^#/, '').toLowerCase())
    .filter(Boolean)
    .slice(0, MOST.hashtags)

/** The hashtag of a challenge stands beside the member's own, and goes again with the next video. */
export function enterChallenge({ tags, challenge }: { tags: string; challenge: string }, hashtag = '') {
  const words = tags.split(/[\s,]+/).filter((word) => hashtagsOf(word)[0] !== challenge)
  const own = challenge ? words.join(' ') : tags
  const [entered = ''] = hashtagsOf(hashtag)
  if (!entered || hashtagsOf(own).includes(entered)) return { tags: own, challenge: '' }
  return { tags: `${entered} ${own}`.trim(), challenge: entered }
}

export const endingOf = (name: string) =>
  (name.split('.').pop() ?? '').toLowerCase().replace(/[^a-z0-9]/g, '') || 'mp4'

/** "40% · 80.0 / 200.0 MB · 0.45 MB/s · about 5 min left" */
export function travelled(share: number, total: number, seconds: number): string {
  const sent = total * share
  const rate = seconds > 0 ? sent / seconds : 0
  const parts = [
    `${Math.min(100, Math.floor(share * 100))}%`,
    `${(sent / MB).toFixed(1)} / ${megabytes(total, 1)}`,
  ]
  if (rate > 0) {
    parts.push(`${(rate / MB).toFixed(2)} MB/s`)
    parts.push(`about ${Math.ceil(Math.ceil((total - sent) / rate) / 60)} min left`)
  }
  return parts.join(' · ')
}
