import type { Source } from './tracks'

// What a page and the stand-in's room server say to each other, as JSON over one socket.

export interface Sent {
  id: string
  source: Source
  muted: boolean
  music?: boolean
}

export interface Present {
  id: string
  name: string
  tracks: Sent[]
}

/** What two pages arrange: one link between them for all that they send each other. One of the two always offers. */
export interface Signal {
  /** Each try has its own, so that nothing late disturbs the next one. */
  link?: string
  offer?: RTCSessionDescriptionInit
  /** Which line of the offer carries which track. */
  lines?: Record<string, string>
  answer?: RTCSessionDescriptionInit
  candidate?: RTCIceCandidateInit
  /** Asks the other one for a new link. */
  again?: true
  /** Asks for another size of a picture. */
  size?: { track: string; is: 'small' | 'large' }
}

export type FromPage =
  /** `place` takes up the seat again that was lost with the line; the tracks are all that the page sends. */
  | { say: 'enter'; token: string; place?: string; tracks: Sent[] }
  | { say: 'publish'; track: Sent }
  | { say: 'unpublish'; track: string }
  | { say: 'mute'; track: string; muted: boolean }
  | { say: 'speaking'; on: boolean }
  | { say: 'signal'; to: string; signal: Signal }
  | { say: 'leave' }

export type FromServer =
  | {
      say: 'welcome'
      place: string
      me: { id: string; name: string }
      rights: Source[]
      people: Present[]
      speakers: string[]
    }
  | { say: 'refused'; why: string }
  | { say: 'joined'; person: Present }
  | { say: 'left'; id: string }
  | { say: 'published'; id: string; track: Sent }
  | { say: 'unpublished'; id: string; track: string }
  | { say: 'not-granted'; track: string }
  | { say: 'muted'; id: string; track: string; muted: boolean }
  | { say: 'speaking'; ids: string[] }
  | { say: 'signal'; from: string; signal: Signal }
  | { say: 'rights'; rights: Source[] }
  | { say: 'ended'; reason: 'closed' | 'elsewhere' | 'removed' }

/** How long a place is kept for somebody whose line broke, in milliseconds. */
export const PLACE_KEPT = 15_000
