import type { Question } from './questions'

export interface Course {
  id: string
  level: 'entrance' | 'university'
  name: string
  /** The rule to remember, in short. */
  note: string
  /** An open course or textbook outside, and what its link says. */
  url?: string
  source?: string
  questions: (Question & { why: string })[]
}

/** The site's own starter courses. */
export const COURSES: Course[] = [
  {
    id: 'ce-maths',
    level: 'entrance',
    name: 'Mathematics',
    note: 'To find a part of a number, divide by the bottom of the fraction and multiply by the top.',
    questions: [
      {
        text: 'A farmer sells 3/4 of her 24 yams. How many does she sell?',
        options: ['6', '16', '18', '20'],
        answer: 2,
        why: '24 ÷ 4 = 6, and 6 × 3 = 18.',
      },
      {
        text: 'Four children share 36 oranges equally. How many does each get?',
        options: ['8', '9', '12', '32'],
        answer: 1,
        why: '36 ÷ 4 = 9.',
      },
      {
        text: 'A school bag costs ₦5,000. The shop takes off 10%. What do you pay?',
        options: ['₦4,000', '₦4,500', '₦4,900', '₦5,500'],
        answer: 1,
        why: '10% of ₦5,000 is ₦500, and ₦5,000 − ₦500 = ₦4,500.',
      },
    ],
  },
  {
    id: 'ce-english',
    level: 'entrance',
    name: 'English language',
    note: 'One person or thing takes a verb with -s: she reads. More than one takes it without: they read.',
    questions: [
      {
        text: 'Choose the right word: "Each of the boys ___ a book."',
        options: ['have', 'has', 'are having', 'having'],
        answer: 1,
        why: '"Each" speaks of one boy at a time, so the verb is "has".',
      },
      {
        text: 'Which word means the opposite of "generous"?',
        options: ['kind', 'rich', 'selfish', 'quiet'],
        answer: 2,
        why: 'A generous person gives gladly; a selfish one keeps everything.',
      },
      {
        text: 'Pen is to write as knife is to ___.',
        options: ['cut', 'sharp', 'kitchen', 'metal'],
        answer: 0,
        why: 'The second word says what the first is used for.',
      },
    ],
  },
  {
    id: 'ce-reasoning',
    level: 'entrance',
    name: 'Quantitative reasoning',
    note: 'Look at what happens from one number to the next, then do the same once more.',
    questions: [
      {
        text: 'What comes next? 3, 6, 12, 24, ___',
        options: ['27', '30', '36', '48'],
        answer: 3,
        why: 'Each number is twice the one before it.',
      },
      {
        text: 'What comes next? 40, 36, 32, 28, ___',
        options: ['24', '25', '26', '20'],
        answer: 0,
        why: 'Each number is 4 less than the one before it.',
      },
      {
        text: 'Three pencils cost ₦150. What do five cost?',
        options: ['₦200', '₦250', '₦300', '₦750'],
        answer: 1,
        why: 'One costs ₦150 ÷ 3 = ₦50, so five cost ₦250.',
      },
    ],
  },
  {
    id: 'ce-science',
    level: 'entrance',
    name: 'Basic science & national values',
    note: 'Plants make food from light, water and air. Clean hands and honest words keep people safe.',
    questions: [
      {
        text: 'Which part of a plant takes up water from the soil?',
        options: ['The leaf', 'The flower', 'The root', 'The fruit'],
        answer: 2,
        why: 'Roots take up water, which the stem carries to the leaves.',
      },
      {
        text: 'What should you do before you eat?',
        options: ['Wash your hands with soap', 'Wipe your hands on your clothes', 'Run around', 'Drink tea'],
        answer: 0,
        why: 'Soap and water take away germs that could make you ill.',
      },
      {
        text: 'You find a purse on the road to school. What is the honest thing to do?',
        options: ['Keep it', 'Share the money', 'Leave it open', 'Give it to a teacher or your parents'],
        answer: 3,
        why: 'It belongs to somebody, and an adult you trust can help to find them.',
      },
    ],
  },
  {
    id: 'uni-calculus',
    level: 'university',
    name: 'Introductory calculus',
    note: 'The derivative of xⁿ is n·xⁿ⁻¹; an integral undoes it.',
    url: 'https://openstax.org/details/books/calculus-volume-1',
    source: 'OpenStax · free textbook',
    questions: [
      {
        text: 'What is the derivative of x³ + 2x?',
        options: ['3x² + 2', 'x² + 2', '3x + 2', 'x⁴/4 + x²'],
        answer: 0,
        why: 'The derivative of x³ is 3x², and that of 2x is 2.',
      },
      {
        text: 'What is the integral of 2x from 0 to 3?',
        options: ['3', '6', '9', '18'],
        answer: 2,
        why: 'x² is an antiderivative of 2x, and 3² − 0² = 9.',
      },
      {
        text: 'What does (x² − 4) / (x − 2) approach as x approaches 2?',
        options: ['0', '2', '4', 'It has no limit'],
        answer: 2,
        why: 'For x ≠ 2 the fraction equals x + 2, which approaches 4.',
      },
    ],
  },
  {
    id: 'uni-programming',
    level: 'university',
    name: 'Introduction to programming',
    note: 'Most languages count the places of a list from 0, and a function hands back what follows "return".',
    url: 'https://cs50.harvard.edu/x/',
    source: 'Harvard CS50 · open course',
    questions: [
      {
        text: 'names = ["Ada", "Bola", "Chi"]. In Python, what is names[1]?',
        options: ['"Ada"', '"Bola"', '"Chi"', 'An error'],
        answer: 1,
        why: 'Places are counted from 0, so 1 is the second name.',
      },
      {
        text: 'A Python function adds two numbers but has no "return". What does a call of it give?',
        options: ['The sum', '0', 'None', 'The first number'],
        answer: 2,
        why: 'Without "return" a Python function gives None, whatever it has worked out.',
      },
      {
        text: 'A search looks at every one of n items once. How does its running time grow?',
        options: ['It stays the same', 'With log n', 'With n', 'With n²'],
        answer: 2,
        why: 'Twice as many items take twice as long.',
      },
    ],
  },
  {
    id: 'uni-economics',
    level: 'university',
    name: 'Introductory economics',
    note: 'The cost of a choice is the best thing that you give up for it.',
    url: 'https://openstax.org/details/books/principles-economics-3e',
    source: 'OpenStax · free textbook',
    questions: [
      {
        text: 'You could earn ₦8,000 on Saturday but go to a free lecture. What is its opportunity cost?',
        options: ['Nothing', '₦8,000', 'The price of the lecture', 'Your bus fare of last week'],
        answer: 1,
        why: 'The best thing that you gave up is the ₦8,000.',
      },
      {
        text: 'The price of rice rises and nothing else changes. What happens to the quantity demanded?',
        options: ['It falls', 'It rises', 'It stays the same', 'It doubles'],
        answer: 0,
        why: 'At a higher price buyers want less of a normal good: a move along the demand curve.',
      },
      {
        text: 'Tea gets dearer, and more people buy coffee. Then the two are…',
        options: ['complements', 'substitutes', 'inferior goods', 'public goods'],
        answer: 1,
        why: 'Substitutes take each other’s place, so demand for one rises with the price of the other.',
      },
    ],
  },
  {
    id: 'uni-accounting',
    level: 'university',
    name: 'Financial accounting',
    note: 'Assets = liabilities + equity, before and after every entry.',
    url: 'https://openstax.org/details/books/principles-financial-accounting',
    source: 'OpenStax · free textbook',
    questions: [
      {
        text: 'A business has assets of ₦900,000 and liabilities of ₦350,000. What is its equity?',
        options: ['₦350,000', '₦550,000', '₦900,000', '₦1,250,000'],
        answer: 1,
        why: 'Equity is what remains of the assets after the liabilities: ₦900,000 − ₦350,000.',
      },
      {
        text: 'A shop buys a fridge for ₦200,000 in cash. What happens to its total assets?',
        options: ['They rise', 'They fall', 'They stay the same', 'They double'],
        answer: 2,
        why: 'One asset, cash, is exchanged for another, equipment, of the same value.',
      },
      {
        text: 'Work is finished in May and paid in June. When does accrual accounting record the revenue?',
        options: ['In May', 'In June', 'Half in each', 'At the end of the year'],
        answer: 0,
        why: 'Revenue belongs to the time in which it is earned, not to the day of the payment.',
      },
    ],
  },
  {
    id: 'uni-biology',
    level: 'university',
    name: 'General biology',
    note: 'Cells release energy from sugar; enzymes speed the steps; DNA keeps the plan in pairs of bases.',
    url: 'https://openstax.org/details/books/biology-2e',
    source: 'OpenStax · free textbook',
    questions: [
      {
        text: 'In which part of a plant or animal cell does most of aerobic respiration take place?',
        options: ['The nucleus', 'The mitochondria', 'The ribosomes', 'The cell wall'],
        answer: 1,
        why: 'Glycolysis begins in the cytoplasm; the steps that release most energy follow in the mitochondria.',
      },
      {
        text: 'What does an enzyme do to a reaction?',
        options: [
          'It lowers the activation energy',
          'It raises the activation energy',
          'It is used up by it',
          'It changes its products',
        ],
        answer: 0,
        why: 'With less energy needed to begin, the reaction runs faster; the enzyme itself remains.',
      },
      {
        text: 'Which base pairs with adenine in DNA?',
        options: ['Guanine', 'Cytosine', 'Thymine', 'Uracil'],
        answer: 2,
        why: 'Adenine pairs with thymine, and guanine with cytosine. Uracil belongs to RNA.',
      },
    ],
  },
]
