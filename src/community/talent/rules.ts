import type { MemberId, Thread } from '../../core/state'
import { mentions } from '../../lib/text'
import { behind, type Draft, labelled, oneOf } from '../tagged'

export const TAG = '[Arkelo Talent]'

export const TALENTS = [
  ...['Music & singing', 'Dance', 'Acting & comedy', 'Art & drawing', 'Fashion & design'],
  ...['Photography & video', 'Writing & poetry', 'Technology & digital skills', 'Crafts & handwork'],
  ...['Food & baking', 'Farming & innovation', 'Sports & performance', 'Other talent'],
]
export const PLACES = ['Arkelo', 'Elsewhere in Nigeria', 'Abroad']
export const NOWHERE = 'Not stated'
export const OFFERS = [
  'Show my work',
  'Open to collaboration',
  'Available for paid work',
  'I can teach this skill',
  'Looking to learn & grow',
]

/** What a member can do, as their post tells it. */
export interface Showcase {
  id: string
  authorId: MemberId
  headline: string
  category: string
  place: string
  offer: string
  description: string
  media: string[]
}

const LABELS = { category: 'Talent', place: 'Based in', offer: 'Available for' }
const LINES = new RegExp(`^(?:${Object.values(LABELS).join('|')}): .+$\\r?\\n?`, 'gm')

export function showcaseOf({ id, authorId, title, body, images }: Thread): Showcase | null {
  const [, headline] = title.match(/^\[Arkelo Talent\]\s+(\S.*)$/s) ?? []
  if (!headline) return null
  return {
    id,
    authorId,
    headline,
    category: oneOf(TALENTS, behind(body, LABELS.category), 'Other talent'),
    place: oneOf(PLACES, behind(body, LABELS.place), NOWHERE),
    offer: oneOf(OFFERS, behind(body, LABELS.offer), OFFERS[0]!),
    description: body.replace(LINES, '').trim(),
    media: images.slice(0, 4),
  }
}

export const NEW = { headline: '', category: '', place: '', offer: OFFERS[0]!, details: '' }

export const postOf = ({ headline, category, place, offer, details }: typeof NEW): Draft => ({
  title: `${TAG} ${headline.trim()}`,
  body: `${labelled({ [LABELS.category]: category, [LABELS.place]: place, [LABELS.offer]: offer })}\n\n${details.trim()}`,
})

export const ANY = 'all'
export const EVERYTHING = { text: '', category: ANY, place: ANY, offer: ANY }
export type Search = typeof EVERYTHING

export const fits = (one: Showcase, author: string, { text, ...chosen }: Search) =>
  (['category', 'place', 'offer'] as const).every(
    (which) => chosen[which] === ANY || chosen[which] === one[which],
  ) && mentions([one.headline, one.description, author, one.category], text)
