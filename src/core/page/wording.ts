import { keep, recallJson } from '../../ui/storage'

/** What the town's editors have written in the place of the usual words; an empty text leaves those. */
export interface Wording {
  welcome_title?: string
  welcome_text?: string
  tagline?: string
  notice_enabled?: boolean
  notice_title?: string
  notice_body?: string
}

export interface SitePage {
  id: string
  title: string
  body: string
  link: string
  link_label: string
  in_menu: boolean
}

export interface SiteContent {
  settings: Wording
  pages: SitePage[]
  /** Names this edition to the backend. */
  mark?: string
}

const KEY = 'tavro-site-words'

/** As last published, or as this device last knew it: the first drawing greets with the right words. */
let content = (recallJson(KEY) ?? { settings: {}, pages: [] }) as SiteContent
export const siteContent = () => content

/** Says whether anything is new. */
export function holdSiteContent(now: SiteContent): boolean {
  if (JSON.stringify(now) === JSON.stringify(content)) return false
  content = now
  keep(KEY, JSON.stringify(now))
  return true
}
