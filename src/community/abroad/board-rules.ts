import type { Thread } from '../../core/state'
import { type Draft, labelled } from '../tagged'

// ---- The message board: posts whose title names their kind

export const TAG = '[Home & Abroad]'

export const KINDS = {
  school: { tag: 'School', name: 'School connections', about: 'School or learning help' },
  meet: { tag: 'Gathering', name: 'Monthly gathering', about: 'A community talk' },
  visit: { tag: 'Visit', name: 'Coming home', about: 'A visit to Arkelo' },
  story: { tag: 'Story', name: 'Arkelo stories', about: 'An Arkelo story' },
}
export type Kind = keyof typeof KINDS
export const kinds = Object.keys(KINDS) as Kind[]

export interface Message extends Thread {
  kind: Kind
  headline: string
}

export function messageOf(post: Thread): Message | null {
  const kind = kinds.find((one) => post.title.startsWith(`${TAG} ${KINDS[one].tag}:`))
  return kind ? { ...post, kind, headline: post.title.replace(/^.*?: /, '') } : null
}

export const monthOf = (time: number) => new Date(time).toISOString().slice(0, 7)

/** A visit leaves the board when its month is over. */
export function isCurrent({ kind, title }: Message, now: number): boolean {
  const month = kind === 'visit' && title.match(/Visit: (\d{4}-\d{2})/)?.[1]
  return !month || month >= monthOf(now)
}

const NEW_MESSAGE = {
  school: '',
  way: 'Offer a career talk',
  topic: '',
  time: '',
  month: '',
  help: '',
  title: '',
  type: 'History or memory',
  credit: '',
  details: '',
}
export type Answers = typeof NEW_MESSAGE
export const newMessage = () => NEW_MESSAGE

const POSTS: Record<Kind, (answers: Answers, details: string) => Draft> = {
  school: ({ school, way }, details) => ({
    title: `${school} · ${way}`,
    body: `${labelled({ School: school, Connection: way })}\n\n${details}`,
  }),
  meet: ({ topic, time }, details) => ({
    title: topic,
    body: [
      'Gathering suggestion (not yet confirmed)',
      labelled({ Topic: topic, 'Proposed time': `${time.replace('T', ' at ')} (Nigeria time)` }),
      `\n${details}`,
      '\nAn approved host must confirm the time before this goes live.',
    ].join('\n'),
  }),
  visit: ({ month, help }, details) => ({
    title: `${month} · ${help}`,
    body: `${labelled({ 'Coming home in': month, 'I can help with': help })}\n\n${details}`,
  }),
  story: ({ title, type, credit }, details) => ({
    title,
    body: `Arkelo story · ${type}\n${labelled({ 'Source / credit': credit })}\n\n${details}`,
  }),
}

export function postOf(kind: Kind, answers: Answers, now: number): Draft | string {
  // Some browsers take any text for a month.
  if (kind === 'visit' && !(/^\d{4}-(0[1-9]|1[0-2])$/.test(answers.month) && answers.month >= monthOf(now))) {
    return `Choose a month that is not over yet, such as ${monthOf(now)}.`
  }
  const trimmed = Object.fromEntries(
    Object.entries(answers).map(([name, answer]) => [name, answer.trim()]),
  ) as Answers
  const { title, body } = POSTS[kind](trimmed, trimmed.details)
  return { title: `${TAG} ${KINDS[kind].tag}: ${title}`, body }
}
