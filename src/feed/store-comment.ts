import { errMsg, wasUnreached } from '../core/backend'
import type { Database } from '../core/database.types'
import { dropPhotos } from '../core/files'
import { uid } from '../core/people'
import { state } from '../core/state'

type Comments = Database['public']['Tables']['replies']

export const whyNot = (error: { message?: string; code?: string }) =>
  errMsg(error, 'Check your connection and try again.')

/**
 * Gives a comment as it was stored, or the reason why it was not. On a weak line only the answer may get lost: then the
 * comment is looked for, so that nobody is told to post it a second time.
 */
export async function storeComment(comment: Comments['Insert']): Promise<Comments['Row'] | string> {
  const known = new Set(state.replies.map((one) => one.id))
  const { data, error } = await state.sb!.from('replies').insert(comment).select().single()
  if (!error) return data
  if (!wasUnreached(error)) {
    dropPhotos(comment.images ?? [])
    return whyNot(error)
  }

  await new Promise((done) => setTimeout(done, 1500))
  const { data: latest } = await state
    .sb!.from('replies')
    .select('*')
    .eq('thread_id', comment.thread_id)
    .eq('author_id', uid() ?? '')
    .order('created_at', { ascending: false })
    .limit(5)
  return latest?.find((one) => !known.has(one.id) && one.body === comment.body) ?? whyNot(error)
}
