import type { About } from '../../core/features/feature'

export default {
  places: {
    heritage: {
      address: '#heritage',
      label: 'Arkelo History and Heroes',
      item: '#heritage=',
      // Whatever stands there leads to the archive.
      itemForm: /./,
      menu: [50, 'Arkelo History & Heroes'],
      preview: [
        'Arkelo History & Heroes',
        'Explore Arkelo history, past political leaders and notable lives.',
        'Sign in to explore sourced records, save stories and contribute a memory for editorial review.',
      ],
      search: [
        '📜',
        'Arkelo History & Heroes',
        'Explore Arkelo history, past political leaders and notable lives.',
        'heritage archive quiz memory stories king oba culture tradition old photos proverbs',
        160,
      ],
    },
  },
  owner: { heritage: ['community', 50, 'Arkelo history'] },
  taps: ['data-ht'],
  load: () => import('./heritage'),
} satisfies About
