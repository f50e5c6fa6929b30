import type { About } from '../../core/features/feature'

export default {
  entries: {
    birthday: {
      search: ['🎂', 'My birthday', 'Optional shout-outs and birthday badge', 'birthday cake celebrate', 146],
    },
  },
  taps: ['birthday', 'data-birthday-open'],
  load: () => import('./birthdays'),
  watch: () => import('./today'),
  watchFor: 'everybody',
  hears: { challenges: ['tav_birthday_news'] },
} satisfies About
