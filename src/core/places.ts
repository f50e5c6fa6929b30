import { parts } from './parts'
import { state } from './state'

export type ViewName =
  | 'list'
  | 'thread'
  | 'rules'
  | 'privacy'
  | 'site-page'
  | 'members'
  | 'chat'
  | 'live'
  | 'session'
  | 'challenge'
  | 'prize-rules'
  | 'prizes'
  | 'review'
  | 'sponsors'
  | 'activity'
  | 'advertise'
  | 'staff'
  | 'ground'
  | 'talent'
  | 'home-abroad'
  | 'calendar'
  | 'family'
  | 'heritage'
  | 'professional'
  | 'learn'
  | 'market'
  | 'vantu'
  | 'viveverove'
  | 'voice'
  | 'voting'
  | 'arena'
  | 'artisans'
  | 'pos'

/**
 * A place that members go to: a view, or one category of the list view. The routes, the visitor gate, the menus
 * and the site search all read this table.
 */
export interface Place {
  view: ViewName
  /** The category, for places inside the list view. */
  cat?: string
  /** The page's section that shows it. */
  section: string
  /** Visitors may see it without signing in. */
  open?: true
  /** Only moderators have a way here. */
  forModerators?: true
  /** The address while the place shows; it also leads here. */
  address?: string
  /** Other addresses that lead here. */
  also?: string[]
  /** How the address of one thing inside begins: `#event-` and an id. */
  item?: string
  /** The form of that id, where the address alone decides what opens. */
  itemForm?: RegExp
  /** The id of the thing that is open, where the core or a feature knows it. */
  openItem?: () => string | null | undefined
  /** What a visitor is told of it: heading, description, hint. */
  preview?: [string, string, string]
  /** The row of the site search: sign, title, line below, and more words that find it. */
  search?: [string, string, string, string]
}

const UUID_FORM = /^[0-9a-f-]{36}$/

const list = (cat: string, more: Partial<Place> = {}): Place => ({
  view: 'list',
  cat,
  section: 'listView',
  ...more,
})

export const PLACES = {
  home: list('home', { open: true, search: ['🏠', 'Home', 'The front page', 'home start welcome'] }),
  posts: list('all'),
  discussion: list('discussion', {
    address: '#daily-update',
    search: ['📝', 'Daily Update', 'News, moments, photos and videos', 'posts daily news photos videos feed'],
  }),
  shoutouts: list('shoutouts', {
    search: ['🙌', 'Shout-outs', 'Thank someone or celebrate a win', 'shoutouts thanks celebrate'],
  }),
  challenges: list('challenges', {
    search: ['⭐', 'Challenges', 'Activities and prompts for everyone', 'challenge weekly activities'],
  }),
  games: list('events', {
    search: ['🎮', 'Games', 'Word search, Ludo and Whot', 'games ludo whot word search play'],
  }),
  thread: {
    view: 'thread',
    section: 'threadView',
    open: true,
    item: '#post-',
    itemForm: UUID_FORM,
    openItem: () => state.open,
  },
  rules: { view: 'rules', section: 'privacyView', open: true, address: '#rules' },
  privacy: {
    view: 'privacy',
    section: 'privacyView',
    open: true,
    address: '#privacy',
    search: [
      '🔒',
      'Privacy & community rules',
      'Your information and our community standards',
      'privacy data policy',
    ],
  },
  'site-page': {
    view: 'site-page',
    section: 'sitePageView',
    open: true,
    item: '#page-',
    itemForm: /^[\w-]{1,80}$/,
    openItem: () => state.pageId,
  },
  live: {
    view: 'live',
    section: 'liveView',
    address: '#live',
    preview: [
      'Tavro Live',
      'Meet your community in live video meetings.',
      'Sign in to request hosting approval, join a meeting, share your screen or take part in the conversation.',
    ],
    search: ['🔴', 'Tavro Live', 'Live classes and talks', 'live class video stream teach'],
  },
  session: {
    view: 'session',
    section: 'sessionView',
    item: '#live-',
    itemForm: UUID_FORM,
    openItem: () => parts.openSessionId?.(),
  },
  chat: {
    view: 'chat',
    section: 'chatView',
    preview: [
      'Chatroom',
      'Private conversations and member-created groups.',
      'Sign in to send a chat request, message a member or use audio and video calling. Private conversations are never shown in this preview.',
    ],
    search: ['💬', 'Chatroom', 'Talk with members in your area', 'chat messages rooms groups talk'],
  },
  family: {
    view: 'family',
    section: 'familyView',
    preview: [
      'Vedor Family',
      'Stay connected with your family and Arkelo roots.',
      'Sign in to explore the family features and take part.',
    ],
  },
  vantu: {
    view: 'vantu',
    section: 'vantuView',
    address: '#creators',
    also: ['#vantu'],
    item: '#vantu=',
    preview: [
      'Arkelo Creators',
      'Meet Arkelo content creators and discover their published work.',
      'Sign in to explore the creator feed, follow creators and share your own videos.',
    ],
  },
  heritage: {
    view: 'heritage',
    section: 'heritageView',
    address: '#heritage',
    item: '#heritage=',
    preview: [
      'Arkelo History & Heroes',
      'Explore Arkelo history, past political leaders and notable lives.',
      'Sign in to explore sourced records, save stories and contribute a memory for editorial review.',
    ],
  },
  viveverove: {
    view: 'viveverove',
    section: 'viveveroveView',
    address: '#viveverove',
    preview: [
      'Arkelo Viveverove',
      'Music, playlists and recordings from our community.',
      'Sign in to listen and build playlists. Artists apply for moderator approval before uploading.',
    ],
  },
  learn: {
    view: 'learn',
    section: 'learnView',
    address: '#learn',
    preview: [
      'Learn',
      'Learning, exam practice and opportunities in one place.',
      'Sign in to explore the available study resources, practice questions and Digital Classroom.',
    ],
    search: [
      '🎓',
      'Learn',
      'Scholarships, jobs, exam practice and CV writing',
      'learn scholarship jobs exam study opportunities school',
    ],
  },
  professional: {
    view: 'professional',
    section: 'professionalView',
    address: '#professional-network',
    also: ['#arkelo-radio'],
  },
  market: {
    view: 'market',
    section: 'marketView',
    address: '#buy-sell',
    also: ['#artisans'],
    preview: [
      'Buy&Sell',
      'Buy, sell and discover goods in your community.',
      'Sign in to view listings, contact sellers and list your goods. Check product details and sellers before paying.',
    ],
  },
  calendar: {
    view: 'calendar',
    section: 'calendarView',
    address: '#calendar',
    item: '#event-',
    search: [
      '📅',
      'Festivals & events',
      'Dates, countdowns and homecomings',
      'calendar festival events homecoming meeting dates',
    ],
  },
  'home-abroad': {
    view: 'home-abroad',
    section: 'homeAbroadView',
    address: '#home-abroad',
    search: [
      '🌍',
      'Home & Abroad',
      'Connect members at home and abroad',
      'abroad diaspora connect mentor skills',
    ],
  },
  ground: { view: 'ground', section: 'commonGroundView', address: '#common-ground' },
  talent: { view: 'talent', section: 'arkeloTalentView', address: '#arkelo-talent' },
  challenge: { view: 'challenge', section: 'challengeView', address: '#challenge' },
  'prize-rules': {
    view: 'prize-rules',
    section: 'prizeRulesView',
    address: '#prize-rules',
    search: [
      '🏆',
      'Voice of the Month prizes',
      'How to win the monthly cash prizes',
      'prizes win money points voice of the month rules',
    ],
  },
  advertise: {
    view: 'advertise',
    section: 'advertiseView',
    search: [
      '📢',
      'Advertise your business',
      'Put your business in front of the community',
      'advert advertise business sponsor',
    ],
  },
  staff: { view: 'staff', section: 'staffView', address: '#staff' },
  members: { view: 'members', section: 'membersView', forModerators: true },
  review: { view: 'review', section: 'reviewView', forModerators: true },
  activity: { view: 'activity', section: 'activityView', forModerators: true },
  sponsors: { view: 'sponsors', section: 'sponsorsView', forModerators: true },
  prizes: { view: 'prizes', section: 'prizesView', address: '#prizes', forModerators: true },
} satisfies Record<string, Place>

export type PlaceName = keyof typeof PLACES
const places = Object.values(PLACES) as Place[]

/** Where the member is. */
export const placeNow = (): Place =>
  places.find((place) => place.view === state.view && (!place.cat || place.cat === state.cat)) ?? PLACES.home

export const isOpenToVisitors = () => placeNow().open === true

/** The address that belongs to what is shown, given the one that stands there now. */
export function addressNow(current: string): string {
  const place = placeNow()
  if (place.openItem) {
    const id = place.openItem()
    return id ? place.item + id : ''
  }
  if (place.item && current.startsWith(place.item)) return current
  return place.address ?? ''
}

const OWN_ADDRESSES = [
  ...places.flatMap((place) => [place.address, place.item, ...(place.also ?? [])]),
  '#shop-counter',
  '#games',
].filter((address) => address !== undefined)

/** Whether the core wrote this address and may take it away; other features keep theirs. */
export const isOwnAddress = (address: string) => OWN_ADDRESSES.some((own) => address.startsWith(own))

/** The place that an address names, and the id in it. */
export function placeAt(address: string): { place: Place; id?: string } | null {
  if (address === '#posts') return { place: PLACES.posts }
  const exact = places.find((place) => place.address === address || place.also?.includes(address))
  if (exact) return { place: exact }
  const outer = places.find((place) => place.item && address.startsWith(place.item))
  if (!outer?.item) return null
  const id = address.slice(outer.item.length)
  return !outer.itemForm || outer.itemForm.test(id) ? { place: outer, id } : null
}
