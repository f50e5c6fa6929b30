/** What one of the two has written about the matter. */
export interface Side {
  account: string
  /** Three; an empty one was left out. */
  points: string[]
  wanted: string
}

export type Reading = 'agree' | 'different' | 'unsure'

/** A private room, as whoever is in it may see it. */
export interface Room {
  id: string
  kind: string
  status: 'open' | 'agreed' | 'withdrawn'
  role: 'a' | 'b' | 'mediator'
  confirmed: boolean
  person_a: string
  person_b: string
  mediator: string
  /** To A, until the right person has joined. */
  invite_code: string
  submitted_a: boolean
  submitted_b: boolean
  side_a: Side | null
  side_b: Side | null
  /** How A reads the points of B, by their index. */
  review_a: Record<string, Reading>
  review_b: Record<string, Reading>
  ask_a: boolean
  ask_b: boolean
  plan: string
  plan_version: number
  accept_a: boolean
  accept_b: boolean
}

export interface Listing {
  cases: { id: string; kind: string; status: string; created_at: string }[]
  /** Where this member could help. */
  requests: { id: string; kind: string }[]
}

export const KINDS: Record<string, { name: string; questions: [string, string] } | undefined> = {
  borrowed: {
    name: 'Borrowed item',
    questions: [
      'What was borrowed, and what did you both understand about returning it?',
      'What return, repair or replacement could you both accept?',
    ],
  },
  work: {
    name: 'Work or service',
    questions: [
      'What work did you each understand was promised?',
      'What small, practical step would help you move forward?',
    ],
  },
  neighbours: {
    name: 'Neighbours',
    questions: [
      'Which specific behaviour is causing difficulty, and when?',
      'What change could both neighbours reasonably try?',
    ],
  },
  misunderstanding: {
    name: 'Misunderstanding',
    questions: [
      'What did each person hear or understand?',
      'What could you clarify without deciding anyone intended harm?',
    ],
  },
  other: {
    name: 'Another everyday matter',
    questions: [
      'Which details can you both check together?',
      'What would a fair next step look like to each person?',
    ],
  },
}
export const kindName = (kind: string) => KINDS[kind]?.name ?? kind

/** What the reader of a point says, and what its writer then sees. */
export const READINGS: Record<Reading, { says: string; note: string }> = {
  agree: { says: 'I agree', note: 'Both participants agree on this statement' },
  different: { says: 'I see it differently', note: 'The other participant sees this differently' },
  unsure: { says: 'Not sure', note: 'The other participant is unsure' },
}

export const STEPS = ['Invite person', 'Tell your sides', 'Compare points', 'Agree a plan']

export const isOpen = ({ status }: Room) => status === 'open'
export const isParticipant = ({ role }: Room) => role !== 'mediator'
export const bothTold = ({ submitted_a, submitted_b }: Room) => submitted_a && submitted_b
/** The reader's own half of the room. */
export const ownSide = ({ role, side_a, side_b }: Room) => (role === 'a' ? side_a : side_b)
export const hasAsked = ({ role, ask_a, ask_b }: Room) => (role === 'a' ? ask_a : ask_b)
export const hasAccepted = ({ role, accept_a, accept_b }: Room) => (role === 'a' ? accept_a : accept_b)

export function stepOf(room: Room): 1 | 2 | 3 | 4 {
  if (!room.confirmed) return 1
  if (!bothTold(room)) return 2
  return room.plan ? 4 : 3
}

/** What the reader does next, and where on the page. */
export function nextStep(room: Room): { text: string; target?: string } {
  const { status, confirmed, role, person_b, plan } = room
  if (status === 'agreed') {
    return { text: 'Both people accepted the same plan. You can read the record below.' }
  }
  if (status !== 'open') return { text: 'This discussion is closed. You can return to My rooms.' }
  if (!confirmed) {
    if (role !== 'a') return { text: 'Wait for the person who invited you to confirm your name.' }
    return {
      text: person_b
        ? 'Check that the person joining is the person you invited.'
        : 'Copy the code below and share it privately with the other person.',
    }
  }
  if (isParticipant(room) && !ownSide(room)) {
    return { text: 'Tell your side and explain what you would like to happen.', target: 'groundStatement' }
  }
  if (!bothTold(room)) {
    return { text: 'Your side is saved. Wait for the other person to submit theirs, then refresh.' }
  }
  if (!plan) {
    return {
      text: 'Read both sides, compare the points and suggest a practical plan.',
      target: 'groundAccounts',
    }
  }
  return {
    text:
      isParticipant(room) && hasAccepted(room)
        ? 'You have accepted. The other person must accept the same wording.'
        : 'Read the latest plan. Accept it only if you agree freely.',
    target: 'groundPlanSection',
  }
}

/** On how many points both see the same. */
export const sharedGround = ({ review_a, review_b }: Room) =>
  [...Object.values(review_a), ...Object.values(review_b)].filter((reading) => reading === 'agree').length

/**
 * A pasted code may come in capitals, with blanks and hyphens. Whatever else stands in it is left, so that the member
 * sees what is wrong.
 */
export const cleanCode = (typed: string) =>
  /^[\da-f\s-]*$/i.test(typed) ? typed.replace(/[\s-]/g, '').toLowerCase() : typed

// ---- Reviewers

/** A reviewer from outside whom a moderator proposes. Without one only the last three are there. */
export interface Referral {
  id?: string
  email?: string
  reviewer?: string
  status?: 'pending' | 'ready' | 'accepted' | 'declined' | 'revoked'
  approve_a?: boolean
  approve_b?: boolean
  mail_state?: string
  expires_at?: string | null
  access_until?: string | null
  is_a: boolean
  is_b: boolean
  can_propose: boolean
}

export interface QueuedReferral {
  case_id: string
  reviewer_email: string
  status: string
  approve_a: boolean
  approve_b: boolean
  mail_state: string
}

export const isLive = ({ status }: Referral) => ['pending', 'ready', 'accepted'].includes(status ?? '')

export function isExpired({ status, expires_at, access_until }: Referral, now = Date.now()): boolean {
  const end = status === 'accepted' ? access_until : expires_at
  return Boolean(end) && Date.parse(end!) <= now
}

/** A letter that waits to be sent is not sent again, and neither is an invitation that has ended. */
export const mayResend = (referral: Referral) =>
  referral.status === 'ready' && referral.mail_state !== 'queued' && !isExpired(referral)

/** The invitation that the page was opened with. */
export function invitationIn(search: string): string {
  const id = new URLSearchParams(search).get('review') ?? ''
  return /^[\da-f-]{36}$/i.test(id) ? id : ''
}
