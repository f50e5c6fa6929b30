import { keptForm } from '../../core/forms/kept-form'
import { renderPlace } from '../../core/page/frame'
import { remembered } from '../../lib/remembered'
import { taggedPosts } from '../tagged-posts'
import { introductionOf, NEW, newestOfEach, type Search, TAG } from './rules'

const introductions = taggedPosts(TAG, introductionOf)
const newest = remembered(newestOfEach)
export const people = (all: boolean) => newest(introductions(all))

export const network = {
  search: { role: 'mentor', profession: '', text: '' } as Search,
  /** The member is writing an introduction. */
  joining: false,
  status: '',
  /** The member has looked for somebody, or read to the end of the newest. */
  wantsAll: false,
}

/** It stays while others post, and through a reload. */
export const written = keptForm('professional introduction', () => NEW)

export function change(more: Partial<typeof network>): void {
  Object.assign(network, more)
  renderPlace()
}

export const searchFor = (more: Partial<Search>) =>
  change({ search: { ...network.search, ...more }, wantsAll: true })
