import { expose } from '../../ui/expose'
import { holdIn, letGo, redraw } from '../held'
import { setStaffEntries } from '../opportunities/directory'
import { drawDirectory, type Resource } from '../opportunities/view'
import { drawExams, forgetExams, haltExams, openBoard, readCatalogue } from './exams'
import { savedLinks } from './saved'
import { closeStudy, drawStudy, showExams } from './study'
import { BOARDS, type Board } from './subjects'
import { learn, type Tab } from './view'

// What the rest of the page, and pages of the town's own, may show of Learn in an element of theirs.

/** Learn draws its own panel, also when that is handed over. */
function showIn(element: HTMLElement, tab: Tab, screen: () => unknown): void {
  if (!element.closest('#learnView')) return holdIn(element, screen)
  learn.tab = tab
  redraw()
}

const TavroStudy = {
  /** Begins with the choice of a level. */
  render(element: HTMLElement): void {
    closeStudy()
    showIn(element, 'practice', drawStudy)
  },
  pause(): void {
    TavroExams.pause()
    letGo(drawStudy)
  },
  reset(): void {
    letGo(drawStudy)
    closeStudy()
  },
}

const TavroExams = {
  /** Begins anew with a board; without one the practice goes on where it was. */
  render(element: HTMLElement, board?: Board): void {
    if (BOARDS.some(([one]) => one === board)) openBoard(board!)
    else void readCatalogue()
    if (element.closest('#learnView')) showExams()
    showIn(element, 'practice', drawExams)
  },
  /** Questions that are on their way are dropped. */
  pause(): void {
    haltExams()
    letGo(drawExams)
  },
  reset(): void {
    letGo(drawExams)
    forgetExams()
  },
}

interface Listed {
  /** The ids of what the member has saved. */
  saved: string[]
  resources: Resource[]
}
let listed: Listed = { saved: [], resources: [] }
const directory = () => drawDirectory(listed.saved, listed.resources, learn.said)

/** The member has saved a link, or taken one away. */
export const showSaved = () => {
  listed = { ...listed, saved: savedLinks() }
}

const TavroOpportunities = {
  render(element: HTMLElement, options: Listed): void {
    listed = options
    showIn(element, 'opportunities', directory)
    void window.TavroStaff?.sync().catch(() => {})
  },
  setStaffEntries,
}

declare global {
  interface Window {
    TavroStudy: typeof TavroStudy
    TavroExams: typeof TavroExams
    TavroOpportunities?: typeof TavroOpportunities
  }
}
expose('TavroStudy', TavroStudy)
expose('TavroExams', TavroExams)
expose('TavroOpportunities', TavroOpportunities)
