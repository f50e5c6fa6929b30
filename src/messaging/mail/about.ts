import type { About } from '../../core/features/feature'

export default {
  adds: ['me'],
  load: () => import('./choices'),
  // Only a page that was opened by the link of an e-mail has something to do here.
  watch: () =>
    location.search.includes('email-off=') ? import('./stop-link') : Promise.resolve({ default: {} }),
  watchFor: 'everybody',
  watchAtOnce: true,
} satisfies About
