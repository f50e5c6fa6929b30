/*
 * Registers the moderators' network page with its addresses and menu entry; its code is imported
 * on demand.
 */
import type { About } from '../../core/features/feature'

export default {
  places: {
    professional: {
      who: 'moderators',
      address: '#professional-network',
      label: 'Arkelo Professional Network',
      also: ['#arkelo-radio'],
      tall: true,
      menu: [90, 'Arkelo Professional Network'],
    },
  },
  load: () => import('./professional'),
} satisfies About
