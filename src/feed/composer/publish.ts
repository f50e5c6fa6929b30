import type { Database } from '../../core/database.types'
import { dropPhotos, uploadFiles } from '../../core/files'
import { uid } from '../../core/people'
import { state } from '../../core/state'
import { clipWithoutNotes } from '../../lib/private-clip'

export type PostRow = Database['public']['Tables']['threads']['Row']

export interface Draft {
  title: string
  body: string
  photos: Blob[]
  clips: Blob[]
}

/** What went to the backend, and which posts were known before. */
interface Sent {
  title: string
  body: string
  images: string[]
  before: Set<string>
}

type Answer = { row: PostRow } | { refused: string } | 'none'

const CONNECTION = 'Check your connection and try again.'
const NOBODY_KNOWS =
  'The connection dropped before we heard whether your post was published. Press “Publish post” again: it will not be published twice.'

/** The last try whose answer never came. Its files stay until it is known whether a post shows them. */
let unanswered: { sent: Sent; draft: Draft } | null = null

/**
 * Uploads the media, stores the post and gives its row. Fails with a sentence for the member; then nothing is
 * published and nothing stays uploaded, unless the line broke so badly that nobody can tell.
 */
export async function publishPost(draft: Draft, inserting: () => void): Promise<PostRow> {
  const earlier = unanswered && (await settle(draft))
  if (earlier) return earlier

  const author = uid()
  const images = await uploadMedia(draft)
  // It would be signed by whoever is here now.
  if (author !== uid()) throw new Error('Your post was not published: you have signed out.')
  inserting()
  const { title, body } = draft
  const sent = { title, body, images, before: new Set(state.threads.map((post) => post.id)) }
  const answer = await insert(sent)
  if (answer === 'none') {
    unanswered = { sent, draft }
    throw new Error(NOBODY_KNOWS)
  }
  if ('row' in answer) return answer.row
  dropPhotos(images)
  throw new Error(`Your post was not published: ${answer.refused}`)
}

/** The member has thrown that draft away, or has seen its post. */
export function forgetUnanswered(): void {
  unanswered = null
}

/** What became of the last try: its post, when it is the same as this draft. */
async function settle(draft: Draft): Promise<PostRow | null> {
  const { sent, draft: before } = unanswered!
  const answer = await findPost(sent)
  if (answer === 'none') throw new Error(NOBODY_KNOWS)
  unanswered = null
  if ('refused' in answer) {
    dropPhotos(sent.images)
    return null
  }
  if (isSame(draft, before)) return answer.row
  throw new Error(
    'Your post was published the first time, without your latest changes. Press “Publish post” again to share this one too.',
  )
}

const isSame = (one: Draft, other: Draft) => {
  const media = ({ photos, clips }: Draft) => [...photos, ...clips]
  const others = media(other)
  return (
    one.body === other.body &&
    media(one).length === others.length &&
    media(one).every((file, index) => file === others[index])
  )
}

async function uploadMedia({ photos, clips }: Draft): Promise<string[]> {
  const lists = await Promise.allSettled([
    uploadFiles(photos),
    Promise.all(clips.map(clipWithoutNotes)).then(uploadFiles),
  ])
  const paths = lists.flatMap((list) => (list.status === 'fulfilled' ? list.value : []))
  const failed = lists.find((list) => list.status === 'rejected')
  if (!failed) return paths
  dropPhotos(paths)
  // Without a status there was no answer at all, and the browser's own words would tell a member nothing.
  const { status, message } = failed.reason as { status?: number; message: string }
  throw new Error(`Your media did not upload: ${status ? message : CONNECTION}`)
}

async function insert(sent: Sent): Promise<Answer> {
  const { title, body, images } = sent
  const { data, error } = await state
    .sb!.from('threads')
    .insert({ title, body, images, category: 'discussion' })
    .select()
    .single()
  if (!error) return { row: data }
  if (error.code) return { refused: error.message }
  // The answer got lost, the post perhaps did not. It may still be on its way through the backend.
  await new Promise((done) => setTimeout(done, 1500))
  return findPost(sent)
}

async function findPost({ title, body, images, before }: Sent): Promise<Answer> {
  const { data, error } = await state
    .sb!.from('threads')
    .select('*')
    .eq('author_id', uid()!)
    .order('created_at', { ascending: false })
    .limit(10)
  if (error) return 'none'
  const row = data.find(
    (post) =>
      !before.has(post.id) && post.title === title && post.body === body && `${post.images}` === `${images}`,
  )
  return row ? { row } : { refused: CONNECTION }
}
