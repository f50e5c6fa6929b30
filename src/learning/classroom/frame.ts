import { html, nothing } from 'lit-html'
import { isMeKnown, profileComplete } from '../../core/people/rights'
import { byId, draw } from '../../ui/draw'
import { choice, tick } from '../../ui/field'
import { fullScreen } from '../../ui/full-screen'
import { icon } from '../../ui/icon'
import { silence } from '../../ui/playing'
import { keep, recallJson } from '../../ui/storage'
import { showChosenTabs } from '../../ui/tabs'
import { classScreen } from './class'
import './classroom.css'
import { openList } from './form'
import { home } from './home'
import { room, standing, view } from './record'
import { isIn } from './rules'
import { quizScreen, quizUnderWay } from './take-quiz'

/** The room over the page, in which everything of the classroom is shown. */
function roomElement(): HTMLElement {
  const known = byId('dcRoom')
  if (known) return known
  const element = document.createElement('section')
  Object.assign(element, { id: 'dcRoom', className: 'dc-room', ariaLabel: 'Digital Classroom', hidden: true })
  // The device's Back button then knows that something lies over the page.
  element.dataset.panel = ''
  document.body.append(element)
  return element
}

export function drawRoom(): void {
  if (!room.isOpen && !byId('dcRoom')) return
  const element = roomElement()
  element.hidden = !room.isOpen
  document.body.classList.toggle('dc-open', room.isOpen)
  if (!room.isOpen) silence(element)
  showReading()
  draw(element, room.isOpen ? frame() : nothing)
  fullScreen(element, room.isOpen)
  showChosenTabs(element)
}
Object.assign(view, { draw: drawRoom, drawFrom })

const frame = () => html`
  <header class="dc-bar on-sky">
    ${backButton()}
    <p class="dc-brand">${icon('classroom')}<span><b>Digital Classroom</b><small>TAVRO LEARN</small></span></p>
    <div class="dc-tools">
      <button
        class="btn plain"
        type="button"
        data-dc="a11y"
        aria-label="Reading options (text size and contrast)"
        title="Reading options"
      >Aa</button>
      <button class="icon-btn" type="button" data-dc="close" aria-label="Close the classroom">
        <span class="sr">✕</span>${icon('close')}
      </button>
    </div>
  </header>
  <div class="dc-content" id="dcContent" tabindex="-1"><div class="dc-page">${content()}</div></div>`

export type Back = 'close' | 'home' | 'class-home' | 'back-class'

/** One step back from what the room shows. */
export function backStep(): [act: Back, label: string] {
  if (!room.route.id || (isMeKnown() && !profileComplete())) return ['close', 'Back to Learn']
  if (quizUnderWay()) return ['back-class', 'Back to class']
  // Who is not in the class sees none of its sections.
  const isOutside = room.shown?.row && !isIn(standing(), room.shown.row)
  return room.route.section && !isOutside ? ['class-home', 'Back to class'] : ['home', 'All classes']
}

function backButton() {
  const [act, label] = backStep()
  return html`<button class="btn plain" type="button" data-dc=${act}><span><span aria-hidden="true">← </span>${label}</span></button>`
}

function content() {
  // Without a complete profile there is nothing to read.
  const isLost = room.hasFailed && profileComplete()
  return html`${isLost ? failure : nothing}${
    quizUnderWay() ? quizScreen() : room.route.id && profileComplete() ? classScreen() : home()
  }`
}

const failure = html`<div class="fail" role="alert">
  <b>We could not load your classroom</b>
  <span>Check your connection and try again. Your classes have not been changed.</span>
  <button class="btn" type="button" data-dc="retry">Try again</button>
</div>`

function drawFrom(top = 0): void {
  drawRoom()
  const content = byId('dcContent')
  content?.scrollTo({ top })
  // What was tapped may have gone with the last screen.
  if (document.activeElement === document.body) content?.focus({ preventScroll: true })
}

// ---- Reading options, kept on this device

const READING = 'tavro-dc-a11y'
interface Reading {
  text: number
  contrast: boolean
}
const kept = recallJson(READING) as Partial<Reading> | null
const reading: Reading = {
  text: [1, 2].find((size) => size === kept?.text) ?? 0,
  contrast: kept?.contrast === true,
}

/** On the whole page, for dialogs lie outside the room. */
function showReading(): void {
  const { classList } = document.body
  classList.toggle('dc-large', room.isOpen && reading.text === 1)
  classList.toggle('dc-largest', room.isOpen && reading.text === 2)
  classList.toggle('dc-contrast', room.isOpen && reading.contrast)
}

export function openReading(): void {
  const change = (more: Partial<Reading>) => {
    Object.assign(reading, more)
    keep(READING, JSON.stringify(reading))
    showReading()
  }
  const contrast = ({ target }: Event) => change({ contrast: (target as HTMLInputElement).checked })
  openList(
    'Reading options',
    html`${choice({
      name: 'text',
      id: 'dcText',
      label: 'Text size',
      value: String(reading.text),
      options: [
        ['0', 'Normal'],
        ['1', 'Large'],
        ['2', 'Largest'],
      ],
      chosen: (size) => change({ text: Number(size) }),
    })}
      <div @change=${contrast}>${tick('contrast', 'High contrast', reading.contrast)}</div>
      <p class="soft">
        These settings are saved on this device only. Tavro also works with your phone or computer's own screen reader and
        text-size settings.
      </p>
      <div class="actions"><button class="btn primary" type="button" data-close>Done</button></div>`,
  )
}
