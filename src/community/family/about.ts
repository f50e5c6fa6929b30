import type { About } from '../../core/features/feature'

export default {
  places: {
    family: {
      menu: [30, 'Vedor Family'],
      preview: [
        'Vedor Family',
        'Stay connected with your family and Arkelo roots.',
        'Sign in to explore the family features and take part.',
      ],
      search: [
        '👪',
        'Vedor Family',
        'Stay connected with your family and Arkelo roots.',
        'nerila relatives ancestry surname oriki cousin uncle grandfather grandmother tree compound lineage',
        150,
      ],
    },
  },
  taps: ['fam-*'],
  load: () => import('./family'),
} satisfies About
