interface Category {
  id: 'challenges' | 'discussion' | 'shoutouts'
  name: string
  blurb: string
}

export const CATS: Category[] = [
  { id: 'challenges', name: 'Challenges', blurb: 'Activities and prompts for everyone to take part in.' },
  {
    id: 'discussion',
    name: 'Daily Update',
    blurb: 'Share today’s news, moments, photos and videos with the community.',
  },
  { id: 'shoutouts', name: 'Shout-outs', blurb: 'Thank someone or celebrate a win.' },
]

export const CAT: Record<string, Category | undefined> = Object.fromEntries(CATS.map((cat) => [cat.id, cat]))

export const INTERESTS = [
  'Sports',
  'Tech & digital skills',
  'Arts & culture',
  'Business & jobs',
  'Volunteering',
  'Education',
  'Faith & youth fellowship',
  'Agriculture',
]

/** The public bucket of post and comment media, profile photos and logos. */
export const BUCKET = 'photos'

/** The colours that the database accepts for a chat group, with their shown names. */
export const COLOUR_NAMES = {
  navy: 'Navy',
  forest: 'Forest green',
  cocoa: 'Cocoa',
  gold: 'Gold',
  terracotta: 'Terracotta',
  teal: 'Teal',
  plum: 'Plum',
  indigo: 'Indigo',
  wine: 'Wine',
  olive: 'Olive',
  slate: 'Slate',
  sand: 'Sand',
}
export const GROUP_COLOURS = Object.keys(COLOUR_NAMES) as (keyof typeof COLOUR_NAMES)[]

/** What a site without a backend says. */
export const NOT_SET_UP = 'This site is being set up. Please check back soon.'
/** What a button leads to and is not there. */
export const PART_SET_UP = 'This part of Tavro is being set up. Please check back soon.'

/** Who approves something sends along which version they have read. */
export const CHANGED_MEANWHILE = 'This was changed a moment ago. Read it again before you approve it.'

/** What members report, in the moderators' lists. */
export const REPORTED: Record<string, string | undefined> = {
  thread: 'Post',
  reply: 'Comment',
  member: 'Member',
  live: 'Live class',
  challenge_entry: 'Challenge entry',
}

/** Shown beside a post or comment that not everybody sees. */
export const STATUS_TAG: Record<string, string | undefined> = {
  held: 'Waiting for review',
  hidden: 'Hidden by a moderator',
}

/** Why something is reported: what the report stores, and how it reads. */
export const REASONS: Record<string, string> = {
  insult: 'Bad language / bullying',
  sexual_content: 'Sexual content / explicit video',
  threat: 'Threat or violence',
  scam: 'Scam or fraud',
  private_info: 'Shares someone’s private details',
  spam: 'Spam or advert',
  other: 'Something else',
}
