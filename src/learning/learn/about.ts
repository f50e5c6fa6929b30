import type { About } from '../../core/features/feature'

export default {
  places: {
    learn: {
      address: '#learn',
      menu: [80, 'Learn'],
      preview: [
        'Learn',
        'Learning, exam practice and opportunities in one place.',
        'Sign in to explore the available study resources, practice questions and Digital Classroom.',
      ],
      search: [
        '🎓',
        'Learn',
        'Scholarships, jobs, exam practice and CV writing',
        'learn scholarship jobs work exam waec jamb study opportunities school university training course teacher classroom homework',
        60,
      ],
    },
  },
  offers: { TavroExams: ['render', 'pause', 'reset'], TavroStudy: ['render', 'pause', 'reset'] },
  load: () => import('./learn'),
} satisfies About
