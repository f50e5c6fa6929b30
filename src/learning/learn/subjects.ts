export const BOARDS = [
  ['jamb', 'JAMB / UTME'],
  ['waec', 'WAEC / WASSCE'],
  ['neco', 'NECO'],
] as const
export type Board = (typeof BOARDS)[number][0]

export interface Subject {
  name: string
  label: string
  /** The boards that offer it. */
  exams: Board[]
}

const SPECIAL: Record<string, string> = {
  English: 'english-language',
  'Islamic Religious Studies': 'islamic-studies',
}

/** Shown until the question service has told what it has. */
export const BUILT_IN: Subject[] = [
  'English',
  'Mathematics',
  'Biology',
  'Chemistry',
  'Physics',
  'Agricultural Science',
  'Economics',
  'Government',
  'Commerce',
  'Accounting',
  'Geography',
  'Literature in English',
  'Christian Religious Studies',
  'Islamic Religious Studies',
  'Civic Education',
  'History',
  'Insurance',
].map((label) => ({
  name: SPECIAL[label] ?? label.toLowerCase().replaceAll(' ', '-'),
  label,
  exams: BOARDS.map(([board]) => board),
}))

export const subjectsOf = (subjects: Subject[], board: Board) =>
  subjects.filter(({ exams }) => exams.includes(board))

export const labelOf = (subjects: Subject[], code: string) =>
  subjects.find(({ name }) => name === code)?.label ?? code.replaceAll('-', ' ')
