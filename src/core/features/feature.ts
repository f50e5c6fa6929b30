import type { Sign } from '../../ui/icon'
import type { MemberId } from '../state'

// How a feature and the core meet. A feature is a folder with an `about.ts`: facts that everybody loads. Its code comes
// when somebody needs it, and hands over one record. `docs/features.md` shows both with examples.

export type Who = 'everybody' | 'members' | 'moderators' | 'admins' | 'staff'

/** What menus and search lead to, by `data-action` with its name: a place, or something that a tap opens over one. */
export interface Entry {
  /** Who has a way here; members unless set. */
  who?: Who
  /** Who sees it in the menus; those who have a way here unless set. */
  shownTo?: Who
  /** The sign with the entry's name unless set. */
  icon?: Sign
  /** Its line in the site's menu: where, and what it says. They stand ten apart, from 130 on what is about the member. */
  menu?: [order: number, label: string]
  /** The same under "Moderator tools", and what the site's owner reads there instead. */
  tool?: [order: number, label: string, forOwner?: string]
  /** The same for a button of the header. */
  header?: [order: number, label: string]
  /** Ids by which others find its button in the header's menu, and among the tools on the member's own page. */
  ids?: { menu?: string; me?: string }
  /** What a visitor is told who taps it in the menu: heading, description, hint. Without it visitors do not see it there. */
  preview?: [title: string, description: string, hint: string]
  /** Its row in the site search: sign, title, line below, more words that find it, and where it stands among the others. */
  search?: [sign: string, title: string, line: string, words: string, order?: number]
}

/** Its group in the overview of the site's owner, where it stands there, and what it says. */
export type OwnerButton = [
  group: 'media' | 'people' | 'website' | 'community',
  order: number,
  label: string,
  /** The place to which it leads first, unless it has the button's name, and what is called there: `TavroDJs.open`. */
  place?: string,
  call?: `${string}.${string}`,
]

/** A view of its own, with its section on the page. */
export interface Place extends Entry {
  /** What the address shows while the member is here; it also leads here. */
  address?: string
  /** Other addresses (`#artisans`) and actions (`artisans`) that lead here. */
  also?: string[]
  /** How the address of one thing inside begins: `#event-` and its id. */
  item?: string
  /** The form of that id; a UUID unless set. */
  itemForm?: RegExp
  /** Not open yet: the addresses above show only that somebody is here, and lead nowhere. */
  closed?: true
  /** Set for a category of the list view: `state.view` is `list` there, and `state.cat` says which. */
  cat?: string
  /** The id of its section; for `home-abroad` that is `homeAbroadView` unless set. */
  section?: string
  /** What the section is called for screen readers. */
  label?: string
  /** The function of `window.TavroCommunity` that leads here, with the id of a thing inside if one is meant: `openStaff`. */
  opener?: keyof Community & string
  /** It draws its parts once: unlike other places for members it stays in the page after the sign-out. */
  stays?: true
  /** Posts are opened from it, and lead back here. */
  showsPosts?: true
  /** As wide as lines are read well. */
  narrow?: true
  /** It scrolls inside itself: `--panel-room` tells its styles how much of the screen is left. */
  tall?: true
}

/**
 * The facts of a feature, `about.ts`. It imports nothing but types. Each list names what needs the feature's code: that
 * is fetched then, and finds the function of the same name in the feature's record. Nothing that came sooner is lost.
 */
export interface About {
  /** Everybody needs its code soon: it follows the first sight of the page, and is kept for pages without a network. */
  ahead?: true
  places?: Record<string, Place>
  /** What a tap opens over the place where the member is. */
  entries?: Record<string, Entry>
  /** Buttons for the site's owner, by the place or action to which they lead. */
  owner?: Record<string, OwnerButton>
  /**
   * Taps, by the action of the control (`cal-ics` for `data-action="cal-ics"`), by a family of actions (`cal-*`) or by an
   * attribute (`data-cal`).
   */
  taps?: string[]
  /** The same; a visitor is asked to sign in. */
  memberTaps?: string[]
  /** Beginnings of addresses that lead to no place of their own, also those of tapped notices: `#groups`. */
  links?: string[]
  /** Window events. */
  events?: string[]
  /** Spots of other places; the code comes when one of them shows. What `watch` adds is not named here. */
  adds?: (keyof Spots)[]
  /** What others may call: `{ TavroChat: ['contact'] }` lets `TavroChat.contact(…)` fetch its code by itself. */
  offers?: Record<string, string[]>
  /** What `window.TavroCommunity` answers from this feature until its code has come, for which a first question is enough. */
  answers?: Partial<Community>
  /** Whose question is enough; a member's unless set. */
  answersFor?: Who
  load?: () => Promise<{ default: Feature }>
  /** The small part that is awake on every page. It comes after the first sight, for members unless `watchFor` says else. */
  watch?: () => Promise<{ default: Feature }>
  watchFor?: Who
  /** It waits for neither: what the address asks for is done before it is known who is here. */
  watchAtOnce?: true
  /**
   * The tables whose changes its records hear of (`news`), by the channel that brings them. Visitors' pages hear of them
   * when `watchFor` says everybody.
   */
  hears?: Partial<Record<Channel, string[]>>
  /** Those of them that visitors may not read: their pages do not ask, or would be told of each change without its words. */
  hearsAsMember?: string[]
  /** What the site search finds of it; it comes when the search opens. */
  finds?: () => Promise<{ default: Finder[] }>
}

/** A page joins these six and no more: the hosted service counts the joins of a second. */
export type Channel = 'forum' | 'challenges' | 'chat' | 'ads' | 'live' | 'safety'

/** What a feature hands over when its code has come. Everything is optional; `watch` hands over one of the same kind. */
export interface Feature {
  /** Draws a place into its section, at every drawing of the page while the member is there. */
  draw?: Record<string, (section: HTMLElement) => void>
  /** The member has come to a place, or to another thing inside: its id. What is read only there is read here. */
  enter?: Record<string, (id: string | null) => unknown>
  leave?: Record<string, () => void>
  /** Called at every drawing, wherever the member is: for what it shows outside its own places. */
  everywhere?: () => void
  taps?: Record<string, Tap>
  /** Told what follows the beginning. */
  links?: Record<string, (rest: string) => unknown>
  events?: Record<string, (event: Event) => unknown>
  /** What it shows in places that are not its own. */
  adds?: { [Spot in keyof Spots]?: Addition<Spots[Spot]> }
  /** The number behind an entry of the menus and the header; nothing hides it. */
  counts?: Record<string, () => string | number | undefined>
  /** How much waits for a moderator here: the sum stands on the fold of their tools. */
  waits?: () => number
  /** What a button of the header says to screen readers, and its tooltip, where a bare number says too little. */
  words?: Record<string, () => { label: string; title: string }>
  /** Rows that changed, by table; `about.ts` names the table too. The change is a hint: read what it names again, under the member's own rights. */
  news?: Record<string, (change: Change) => unknown>
  /** News begin to come. What has changed since the page asked, on a slow line seconds ago, was told to nobody. */
  newsBegin?: () => unknown
  /** Reads its record anew: when the code has come, for another member, and when the line was down. */
  refresh?: () => unknown
  /** Another member is here, or nobody: forgets what the last one could read or had begun. */
  signedOut?: () => void
  /** The member signs out of this device, and the session still holds. */
  signingOut?: () => Promise<unknown>
  /** The Back button, while the member is in its place: goes back one step inside it. Says whether there was one. */
  back?: () => boolean
  /**
   * Closes a panel that it has open over the page, for a change of place and for the Back button, which may go back one
   * step inside the panel first. Says whether one was open.
   */
  close?: (byBack?: boolean) => boolean
  /** Something is under way that a reload would lose. */
  busy?: () => boolean
  /** What `window.TavroCommunity` answers from this feature; declare it on `Community`. */
  community?: Partial<Community>
}

/** Told the id that the control carries (the attribute's value, or `data-id` beside an action), and the control. */
export type Tap = (id: string, control: HTMLElement) => unknown

export interface Change {
  eventType: 'INSERT' | 'UPDATE' | 'DELETE'
  // biome-ignore lint/suspicious/noExplicitAny: rows of every table pass through here
  new: any
  // biome-ignore lint/suspicious/noExplicitAny: a delete tells the key alone
  old: any
}

/** A function, with its order among others when that matters: those without one come last. */
type Addition<Show> = Show | [order: number, show: Show]

/**
 * Where places show what other features add. The place writes `added('profile', member)` among its markup; each feature
 * answers with markup or nothing. A spot for features that are built on another is declared here from that one's folder.
 */
export interface Spots {
  /** Between the header and whatever place shows. One that can be open carries `data-panel`. */
  panels(): unknown
  /** The bar there shows one thing at a time: the first of these. */
  notice(): Notice | null | undefined
  /** More places in the site's menu, drawn with its class. */
  menu(className: string): unknown
  /** The home page, under its greeting and under its posts. */
  'home-top'(): unknown
  'home-end'(): unknown
  /** The column beside the feed on wide screens, and the businesses that it shows below. */
  column(): unknown
  adverts(): unknown
  supporters(): unknown
  /** Over the posts of a list, and below the third of them. */
  'list-top'(): unknown
  'list-among'(): unknown
  /** The member's own account page, "Me". */
  me(): unknown
  /** Behind a member's name, wherever it stands. `words` asks for more than a sign. */
  name(member: MemberId, words: boolean): unknown
  /** Buttons of a member's public profile. */
  profile(member: MemberId): unknown
  /** Under something that can be reported: the form, while it is open. */
  report(type: string, id: string): unknown
  /**
   * What a report of this type is about, for the moderators who read it. Without an answer it counts as deleted: what the
   * page has yet to read has an empty text.
   */
  reported(type: string, id: string): Reported | undefined
  /** The settings under the list of notifications, or in another place: then in a box with this id. */
  'notice-settings'(id?: string): unknown
}

export interface Reported {
  authorId?: MemberId
  at?: number
  text?: string
  /** Where it opens, and what the way there carries, so that others find it. */
  address?: string
  control?: Record<string, string>
}

export interface Notice {
  style?: 'err' | 'profile-reminder'
  text: unknown
  buttons?: unknown
}

/** What features answer through `window.TavroCommunity`, declared from their folders. */
// biome-ignore lint/suspicious/noEmptyInterface: features fill it
export interface Community {}

/** One kind of thing that the search finds. */
export interface Finder {
  /** The heading over its rows. */
  name: string
  /** Where they stand below what members wrote; last unless set. */
  order?: number
  /** How many fit all the words, and the rows of the first of them. */
  find(words: string[], most: number): Found | Promise<Found>
}

export interface Found {
  count: number
  rows: FoundRow[]
}

export interface FoundRow {
  icon: unknown
  title: string
  line: unknown
  /** Text below, of which the part around the first word is shown. */
  body?: string
  /** Where a tap leads: an address of the site. */
  address: string
}
