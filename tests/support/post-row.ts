import type { Thread } from '../../src/core/state'

/** A post as the page holds it, for rules that read title and body. */
export const postWith = ({ title, body = '' }: { title: string; body?: string }) =>
  ({
    id: '1',
    authorId: 'ada',
    createdAt: 0,
    status: 'visible',
    images: [],
    title,
    body,
  }) as unknown as Thread
