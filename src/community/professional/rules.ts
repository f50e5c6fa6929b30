/*
 * Turns an introduction into a tagged post and back, then sifts what was read. `postOf` writes
 * labelled lines that `introductionOf` looks for under the same labels, so labels, role names and
 * professions live on in published posts. Changing one of them makes older posts unreadable to the
 * network.
 */
import type { MemberId, Thread } from '../../core/state'
import { mentions } from '../../lib/text'
import { behind, type Draft, labelled, oneOf } from '../tagged'

export const TAG = '[Professional Network]'

export const PROFESSIONS = [
  'Doctor',
  'Engineer',
  'Lawyer',
  'IT professional',
  'Teacher',
  'Entrepreneur',
  'Other professional',
]
/**
 * Posts carry the label, not the key; `introductionOf` finds the key again by comparing labels.
 */
export const ROLES = { mentor: 'Professional / mentor', graduate: 'Graduate / seeking guidance' }
export type Role = keyof typeof ROLES

export interface Introduction {
  /** The post that tells it. */
  id: string
  authorId: MemberId
  role: Role
  profession: string
  location: string
  experience: string
  about: string
}

/**
 * The pattern that splits the body in `introductionOf` repeats these words and must change with
 * them.
 */
const ABOUT = 'About me:'

/** What a post tells of its author; nothing without a role and a profession that the network knows. */
export function introductionOf({ id, authorId, title, body }: Thread): Introduction | null {
  const role = (Object.keys(ROLES) as Role[]).find((one) => ROLES[one] === behind(body, 'I am joining as'))
  const profession = oneOf(PROFESSIONS, behind(body, 'Field'), '')
  if (!title.startsWith(TAG) || !role || !profession) return null
  const [, about = ''] = body.split(/About me:\r?\n/)
  return {
    id,
    authorId,
    role,
    profession,
    location: behind(body, 'Location'),
    experience: behind(body, 'Experience'),
    about: about.trim(),
  }
}

/** Everybody once, with what they said last. */
export function newestOfEach(all: Introduction[]): Introduction[] {
  const heard = new Set<MemberId>()
  // The first entry of an author wins, so the list must come newest first. `add` returns the set,
  // which is truthy, and so lets that first one pass.
  return all.filter(({ authorId }) => !heard.has(authorId) && heard.add(authorId))
}

/**
 * The role is the label here, as the form offers labels and `postOf` writes them unchanged.
 */
export const NEW = {
  role: ROLES.mentor,
  profession: PROFESSIONS[0]!,
  location: '',
  experience: '',
  intro: '',
}

export const postOf = ({ role, profession, location, experience, intro }: typeof NEW): Draft => ({
  title: `${TAG} ${profession}`,
  body: [
    'ARKELO PROFESSIONAL NETWORK',
    labelled({
      'I am joining as': role,
      Field: profession,
      Location: location.trim(),
      Experience: experience.trim(),
    }),
    '',
    ABOUT,
    intro.trim(),
  ].join('\n'),
})

export interface Search {
  role: Role
  profession: string
  text: string
}

/**
 * The role must match in any case, while an empty profession lets all of them through.
 */
export const fits = (one: Introduction, author: string, { role, profession, text }: Search) =>
  one.role === role &&
  (!profession || one.profession === profession) &&
  mentions([author, one.profession, one.location, one.about], text)
