import { isMine, uid } from '../../core/people'
import { dailyLocked } from '../../core/rights'
import { TavroNotify } from '../notify'
import { findName } from './data'

const seen = new Set<string>()

interface Post {
  id: string
  title: string
  category: string
  status: string
  author_id: string
}

/** Tells the member of another's new Daily Update. */
export function dailyAlert(post: Post): void {
  const isNews = post.category === 'discussion' && post.status === 'visible' && !isMine(post.author_id)
  if (dailyLocked() || !isNews || seen.has(post.id)) return
  seen.add(post.id)
  const me = uid()
  // By then the feed shows the post.
  setTimeout(async () => {
    const author = await findName(post.author_id)
    if (me !== uid()) return
    TavroNotify.show({
      key: `daily-${post.id}`,
      icon: '📸',
      title: `${author} shared a Daily Update`,
      text: post.title,
      action: { label: 'View', attrs: { 'data-open': post.id } },
      system: true,
      onSystemClick: () => location.assign(`#post-${post.id}`),
    })
  }, 1500)
}
