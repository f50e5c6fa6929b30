import { ms, SECOND, stopwatch } from '../../lib/time'

export type Kind = 'debate' | 'spelling'
export type Status = 'waiting' | 'running' | 'finished' | 'cancelled'
export type Team = 'For' | 'Against' | 'Speller'

/** A competition as the list shows it. */
export interface Summary {
  id: string
  kind: Kind
  status: Status
  title: string
  host: string
  players: number
}

export interface Player {
  user_id: string
  name: string
  team: Team
  turns: number
  score: number
}

export interface Competition {
  session: {
    id: string
    kind: Kind
    status: Status
    title: string
    host_id: string
    /** Whose turn it is. */
    current_id: string | null
    deadline: string | null
    /** What was left when the host stopped the clock. */
    paused_seconds: number | null
    winners: string[]
  }
  players: Player[]
  can_manage: boolean
}

interface KindFacts {
  name: string
  sign: string
  line: string
  /** How often each student has their turn, what that is called, and how many points there are. */
  turns: number
  turn: string
  most: number
  joining: [team: Team, label: string][]
  rules: string[]
}

export const KINDS: Record<Kind, KindFacts> = {
  debate: {
    name: 'Debate',
    sign: '🎙',
    line: 'Two teams. One topic. Take turns speaking.',
    turns: 1,
    turn: 'speech',
    most: 30,
    joining: [
      ['For', 'Join For team'],
      ['Against', 'Join Against team'],
    ],
    rules: [
      'The host chooses a topic. Students join For or Against. Teams must have the same number of speakers.',
      'Each student speaks once for two minutes. Listen quietly and wait for the host to call your name.',
      'The host records 0–10 for ideas, 0–10 for evidence and 0–10 for clear, respectful speaking (30 maximum).',
      'Team scores are added. The highest total wins; equal totals are a draw.',
    ],
  },
  spelling: {
    name: 'Spelling Bee',
    sign: '🔤',
    line: 'Hear a word. Spell it aloud. Earn points.',
    turns: 5,
    turn: 'words',
    most: 5,
    joining: [['Speller', 'Join as a speller']],
    rules: [
      'Each student receives five words, one at a time, with 30 seconds per word.',
      'The host says the word aloud. Ask for it to be repeated, its meaning or an example sentence before spelling.',
      'Spell aloud without help, searching or typing. The host awards one point for a correct answer; an incorrect or unanswered word earns zero.',
      'Everyone gets five turns. Highest score wins; equal scores share the winner badge.',
    ],
  },
}

export const totalOf = (players: Player[], team: Team) =>
  players.filter((one) => one.team === team).reduce((sum, { score }) => sum + score, 0)

const winnersOf = ({ session, players }: Competition) =>
  players.filter(({ user_id }) => session.winners.includes(user_id))

/** The teams that won a debate, or the names of the best spellers. */
export function whoWon(competition: Competition): string {
  const winners = winnersOf(competition)
  return competition.session.kind === 'debate'
    ? [...new Set(winners.map(({ team }) => team))].join(' & ')
    : winners.map(({ name }) => name).join(', ')
}

/** The whole seconds of the running turn that are left, by the backend's clock; null while there is none. */
export function secondsLeft({ session }: Competition, now: number): number | null {
  if (session.paused_seconds !== null) return session.paused_seconds
  return session.deadline ? Math.max(0, Math.ceil((ms(session.deadline) - now) / SECOND)) : null
}

export const clockOf = (seconds: number | null) => (seconds === null ? '—' : stopwatch(seconds))

export function clockLine({ session }: Competition, seconds: number | null): string {
  if (seconds === 0) return 'Time is up · host records the score'
  return session.paused_seconds === null ? 'Time remaining' : 'Timer paused'
}

/** The results as a post, for the host to complete. */
export function resultsPost(competition: Competition, link: string) {
  const { session, players } = competition
  const { name } = KINDS[session.kind]
  const winners = winnersOf(competition).map((one) => one.name)
  return {
    title: `[Student Arena] ${name}: ${session.title}`,
    body: [
      `Host-confirmed ${name} results`,
      session.title,
      `Winners: ${winners.join(', ')}`,
      '',
      ...players.map((one) => `${one.name} (${one.team}): ${one.score} points`),
      '',
      `View the competition: ${link}`,
    ].join('\n'),
  }
}

/** Nobody tells a page of a turn, so it looks by itself. */
export const LOOK_EVERY = 6 * SECOND
