import { CAT } from '../backend/vocabulary'
import { added } from '../features/features'
import { nameOf, person } from '../people/people'
import { canModerate, dailyLocked } from '../people/rights'
import { state, type Thread } from '../state'

declare module '../features/feature' {
  interface Community {
    readonly searchData: SearchData
  }
  interface Spots {
    /** What a feature holds of things that can be searched for. */
    'search-data'(): Partial<SearchData>
  }
}

interface SearchData {
  threads: (Pick<Thread, 'id' | 'title' | 'body' | 'authorId' | 'createdAt'> & {
    category: string
    author: string
  })[]
  replies: { threadId: string; threadTitle: string; body: string; author: string; createdAt: number }[]
  people: { id: string; name: string; area: string; avatar: string; posts: number }[]
  sessions: {
    id: string
    title: string
    description: string
    status: string
    startsAt: number
    host: string
  }[]
  rooms: { slug: string; name: string; blurb: string }[]
}

/** Whatever the page holds that this member may find. The site's own search asks the database, which holds the rest. */
export function searchData(): SearchData {
  const seen = state.threads.filter(isSeen)
  const open = new Map(
    seen.filter(({ category }) => category !== 'discussion' || !dailyLocked()).map((post) => [post.id, post]),
  )
  return Object.assign(
    {
      threads: [...open.values()].map(({ id, title, body, category, authorId, createdAt }) => ({
        id,
        title,
        body,
        authorId,
        createdAt,
        category: CAT[category]!.name,
        author: nameOf(authorId),
      })),
      replies: state.replies
        .filter((reply) => isSeen(reply) && open.has(reply.threadId))
        .map(({ threadId, body, authorId, createdAt }) => ({
          threadId,
          body,
          createdAt,
          threadTitle: open.get(threadId)!.title,
          author: nameOf(authorId),
        })),
      people: [...state.people].map(([id, { displayName, area }]) => ({
        id,
        area,
        name: displayName,
        avatar: person(id).avatarUrl,
        posts: seen.filter(({ authorId }) => authorId === id).length,
      })),
      sessions: [],
      rooms: [],
    },
    ...added('search-data'),
  )
}

const isSeen = ({ status, authorId }: Pick<Thread, 'status' | 'authorId'>) =>
  status === 'visible' || canModerate(authorId)
