import type { About } from '../../core/features/feature'

export default {
  places: {
    talent: {
      address: '#arkelo-talent',
      section: 'arkeloTalentView',
      label: 'Arkelo Talent',
      showsPosts: true,
      search: [
        '✨',
        'Arkelo Talent',
        'Music, crafts, technology and more by members',
        'talent music dance art craft fashion skills showcase singer drummer poet actor painter',
        145,
      ],
    },
  },
  load: () => import('./talent'),
} satisfies About
