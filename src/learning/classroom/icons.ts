import { icon, type Sign } from '../../ui/icon'

/** Drawings for 24 × 24, by the name that a class keeps; two are on the page's sheet. */
const DRAWN: Record<string, Sign> = {
  book: 'M12 6c-2-1.6-5-2-8-2v14c3 0 6 .4 8 2 2-1.6 5-2 8-2V4c-3 0-6 .4-8 2zm0 0v14',
  maths: 'M4 7h6M7 4v6M14 7h6M5 15l4 4M9 15l-4 4M14 15.5h6M14 19h6',
  science: 'M9 3h6M10 3v6l-5.4 9A2 2 0 0 0 6.300 21h11.400a2 2 0 0 0 1.700-3L14 9V3M7.500 15h9',
  english: 'M3 18L8 5l5 13M4.900 13.500h6.200M20.500 11v7M20.500 14.500a3 3.300 0 1 1-6 0 3 3.300 0 0 1 6 0z',
  art: 'M12 3a9 9 0 1 0 0 18c1.700 0 2-1.200 1.500-2.300-.7-1.700.4-3.200 2-3.200H18a3 3 0 0 0 3-3C21 7 17 3 12 3zM7.500 12h.01M9.500 7.800h.01M14.500 7.800h.01',
  music:
    'M9 18V5l11-2v13M9 18a2.500 2.500 0 1 1-5 0 2.500 2.500 0 0 1 5 0zM20 16a2.500 2.500 0 1 1-5 0 2.500 2.500 0 0 1 5 0z',
  computer: 'M4 5h16v11H4zM2 20h20M10 16v4M14 16v4',
  farm: 'M12 21V10M12 14c-5 0-7-3-7-7 5 0 7 3 7 7zM12 10c0-4 2-6 7-6 0 4-2 7-7 7',
  faith: 'M12 3v3M12 6c-3 2-5 4-5 7v8h10v-8c0-3-2-5-5-7zM3 21h18M10.500 21v-4h3v4',
  money: 'M3 6h18v12H3zM15 12a3 3 0 1 1-6 0 3 3 0 0 1 6 0zM6 9.500v.01M18 14.500v.01',
  health:
    'M12 20S4 15 4 9.500A4.300 4.300 0 0 1 12 7a4.300 4.300 0 0 1 8 2.500C20 15 12 20 12 20zM12 10v5M9.500 12.500h5',
  star: 'M12 3.500l2.600 5.400 5.900.8-4.300 4.100 1 5.900-5.200-2.800-5.200 2.800 1-5.900L3.500 9.700l5.900-.8z',
  homework: 'M6 3h9l4 4v14H6zM14 3v5h5M9 13l2 2 4-4M9 18h6',
  quizzes:
    'M21 12a9 9 0 1 1-18 0 9 9 0 0 1 18 0zM9.500 9.500a2.500 2.500 0 1 1 3.700 2.200c-.8.5-1.200 1-1.200 1.800M12 17v.01',
  discussion: 'M4 5h13v9H9l-4 3v-3H4zM20 9v10l-3-2h-6',
  schedule: 'M4 6h16v14H4zM4 10h16M8 3v5M16 3v5M12 15h4',
  progress: 'M4 20h16M7 20v-6M12 20V9M17 20V4',
}

/** An unknown name is a book. */
export const classIcon = (name: string) =>
  icon(name === 'classroom' || name === 'search' ? name : (DRAWN[name] ?? DRAWN.book!))
