import type { MemberId } from './state'

/** A live class or meeting, as the live feature keeps it. */
export interface LiveSession {
  id: string
  hostId: MemberId
  title: string
  description: string
  startsAt: number
  startedAt: number
  status: 'scheduled' | 'live' | 'ended' | 'cancelled'
  stream: 'livekit' | 'youtube'
  mode: 'class' | 'meeting'
}

/** A card of an in-page community chat room. */
export interface RoomCard {
  slug: string
  name: string
  blurb: string
  joined: boolean
  archived: boolean
}

type Row = Record<string, unknown>

/**
 * What the core calls and other folders bring. Each owner fills its slots when it loads
 * (`Object.assign(parts, { renderList })`); until then the core calls `parts.renderList?.()` and nothing happens,
 * so the page runs without any feature. The core never imports one.
 */
export interface Parts {
  // ---- Panels of the core that load after the first drawing
  /** `linkFailed`: the member came by a used or expired link and is told so. */
  openSignIn(options?: { linkFailed?: boolean }): void
  closeSignIn(): void
  /** Back to the e-mail step of the sign-in panel. */
  codeBack(): void
  signOut(): Promise<void>
  /** Opens registration, which is also the member's own account page. `required` when a write waits for it. */
  openRegister(options?: { required?: boolean }): void
  renderRegister(): void
  /** Closes it and keeps the unsaved draft. */
  closeRegister(): void
  /** Another member is here: the draft is gone, whatever it held. */
  forgetRegistration(): void
  openMfa(): void
  closeMfa(): void
  renderNotice(): void
  renderMembers(): void
  copyMembers(): void
  /** "📲 Install the app", where the device offers it. */
  installButton(): unknown
  renderInstall(): void
  installAction(action: string, control: HTMLElement): void

  // ---- Feed
  renderList(): void
  renderThread(): void
  renderBento(): void
  /** Only the like, repost and comment bars of the posts on show. */
  refreshFeedInteractions(): void
  likeOpenPost(): void
  shareOpenPost(anchor: HTMLElement): void
  openLightbox(path: string, control: HTMLElement): void
  closeLightbox(): void
  /** "Your follows", into `yourFollows` at the end of the member's own account page. */
  renderFollows(): void
  openComposer(): void
  /** Hides the composer and stops a story being filmed; text, photos and the clip stay. */
  hideComposer(): void
  /** What the composer holds now. */
  draft(): { title: string; body: string; media: boolean }
  fillDraft(draft: { title?: string; body?: string }): void

  // ---- Moderation and programme
  loadReview(): Promise<void>
  renderReview(): void
  /** Open reports and held items that wait for a moderator. */
  reviewCount(): number
  /** The report form of this post, comment, class or entry as a template; nothing unless it is the one being reported. */
  reportBox(type: string, id: string): unknown
  /** Every action that begins `report-`, `mod-`, `rev-`, `word-`, `warn-ack` or `delete-me`. */
  safetyAction(action: string, control: HTMLElement): void
  loadSponsors(): Promise<void>
  renderSponsors(): void
  sponsorCounts(): { waiting: number; live: number }
  /** The current sponsor's card, and the list of supporters, for the column beside the feed. */
  sponsorCard(): unknown
  supporters(): unknown
  sponsorAction(action: string, control: HTMLElement): void
  openAdvertise(): void
  renderAdvertise(): void
  renderActivity(): void
  activityAction(action: string, control: HTMLElement): void
  loadChallenges(): Promise<void>
  loadChEntries(): Promise<void>
  renderChallenge(): void
  openChallenge(id?: string): void
  challengeAction(action: string, control: HTMLElement): void
  /** The time left as a template. */
  countdown(until: number): unknown
  loadPrizes(): Promise<void>
  renderPrizes(): void
  renderRegPrizes(): void
  openPrizes(): void
  prizeAction(action: string, control: HTMLElement): void
  /** The first prize notice that the member has not put away. */
  prizeNotice(): { id: string; title: string; body: string } | undefined
  monthlyPrizes(): [number, number, number] | null
  renderSitePage(): void
  /** The town's own notice, under the greeting of the home page. */
  communityNotice(): unknown
  /** The member's tokens of the week, above the latest posts. */
  referralCard(): unknown
  /** Opens the referral challenge. */
  openReferrals(): void

  // ---- Messaging
  openChat(): void
  renderChat(): void
  resetChat(): void
  openChatRoomFromAlert(slug?: string): void
  chatAction(action: string, control: HTMLElement): void
  chatMessageAdded(row: Row): void
  chatMessageGone(id: string): void
  refreshGroups(): void
  loadChatMeta(): Promise<void>
  setChatMutes(mutes: Map<MemberId, number>): void
  /** Until when a member's chat is paused, as moderators know it. */
  chatMutes(): Map<MemberId, number>
  chatRooms(): { room: string | null; groups: RoomCard[] }
  dailyAlert(row: Row): void

  // ---- Live sessions
  loadExtras(): Promise<void>
  renderLive(): void
  openSession(id: string): void
  openSessionId(): string | null
  liveAction(action: string, control: HTMLElement): void
  liveSessions(): LiveSession[]
  liveHosts(): Set<MemberId>
  /** A class-chat or mute row of this session changed; without an id any session may be meant. */
  sessionChatChanged(sessionId?: string): void
  isHostMe(): boolean
  canCreateLive(): boolean
  liveStartAccess(): unknown
  refreshHostAccess(): Promise<boolean>

  // ---- Games, drawn inside the list view
  renderGames(show: boolean): void
}

export const parts: Partial<Parts> = {}

/**
 * Fills slots whose code has not arrived yet: the first call fetches it and is then carried out by the real owner,
 * so a tap made while the code travels is not lost.
 */
export function bringLater(load: () => Promise<unknown>, ...names: (keyof Parts)[]): void {
  for (const name of names) {
    const waiting = (...args: unknown[]) =>
      load().then(() => {
        const owner = parts[name] as ((...args: unknown[]) => unknown) | undefined
        if (owner !== waiting) return owner?.(...args)
      })
    ;(parts as Record<string, unknown>)[name] = waiting
  }
}

/** The `sync()` hooks of feature objects, called at every drawing in this order; each is called only when present. */
export const SYNCED = [
  'TavroLearn',
  'TavroHomeAbroad',
  'TavroArena',
  'TavroVoting',
  'TavroVoice',
  'TavroTalent',
  'TavroGround',
  'TavroStaff',
  'TavroAdminControl',
  'TavroArtisans',
  'TavroCalendar',
  'TavroFamily',
  'TavroVantu',
  'TavroProfessional',
  'TavroPOS',
] as const
