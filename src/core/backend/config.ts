/** What `site/public/config.js` sets for a deployment. Everything is optional: without an address the page stays unconfigured. */
export interface ForumConfig {
  supabaseUrl?: string
  supabaseAnonKey?: string
  /** Where large files go, around the backend's common door; empty: the backend itself. The security policy names it too. */
  storageUrl?: string
  /** Where calls and classes lie, which the page's security policy has to name. */
  roomUrl?: string
  /** Contact for data requests; empty: members are sent to a moderator. */
  privacyEmail?: string
  /** Site key of the sign-in form's CAPTCHA; empty: no CAPTCHA. */
  turnstileSiteKey?: string
  /** Public half of the web-push key pair; empty: the switch for notifications stays hidden. */
  vapidPublicKey?: string
  /** The public site address used in shared links; empty: the address the page was opened from. */
  publicUrl?: string
  /** The map service that a post's place opens. */
  mapUrl?: string
  /** Where WhatsApp takes a number, a text for it, or both. */
  whatsAppUrl?: string
  /** What stands in an empty e-mail field. */
  exampleEmail?: string
  /** Where YouTube videos play; the id of the video follows. The page's security policy names it too. */
  playerUrl?: string
  /** The Android app offered for download; no link while its address is empty. */
  androidApp?: { url?: string; version?: string; size?: string }
  adRates?: { banner?: string; sidebar?: string }
  payments?: {
    enabled?: boolean
    currency?: string
    presets?: number[]
    sponsorPresets?: number[]
    minNaira?: number
    maxNaira?: number
  }
  /** Where the owner looks after hosting and database. */
  dashboards?: { hosting?: string; database?: string }
  examPracticeEnabled?: boolean
}

declare global {
  interface Window {
    FORUM_CONFIG?: ForumConfig
    /** Set by the Android wrapper before the page's scripts run. */
    TAVRO_NATIVE?: boolean
    TAVRO_PUBLIC_URL?: string
  }
}

/** Plain rules that make an address are also tried without a page. */
export const config = (): ForumConfig => (globalThis as { FORUM_CONFIG?: ForumConfig }).FORUM_CONFIG ?? {}

export const exampleEmail = () => config().exampleEmail || 'you@example.com'

/** The player for a YouTube video, to be framed. */
export const playerOf = (videoId: string) =>
  (config().playerUrl || 'https://www.youtube-nocookie.com/embed/') + videoId

/** The public site address without a slash at the end, for links that leave the page. */
export const publicUrl = () =>
  (window.TAVRO_PUBLIC_URL || config().publicUrl || location.origin).replace(/\/+$/, '')
