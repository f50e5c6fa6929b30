import { keptForm } from '../../core/forms/kept-form'
import { renderPlace } from '../../core/page/frame'
import { remembered } from '../../lib/remembered'
import { taggedPosts } from '../tagged-posts'
import { introductionOf, NEW, newestOfEach, type Search, TAG } from './rules'

const introductions = taggedPosts(TAG, introductionOf)
const newest = remembered(newestOfEach)
/** All of them: who has introduced themselves twice counts once. */
export const people = () => newest(introductions(true))

export const network = {
  search: { role: 'mentor', profession: '', text: '' } as Search,
  /** The member is writing an introduction. */
  joining: false,
  status: '',
}

/** It stays while others post, and through a reload. */
export const written = keptForm('professional introduction', () => NEW)

export function change(more: Partial<typeof network>): void {
  Object.assign(network, more)
  renderPlace()
}

export const searchFor = (more: Partial<Search>) => change({ search: { ...network.search, ...more } })
