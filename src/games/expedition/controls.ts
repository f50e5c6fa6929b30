import type { Input } from './combat'
import type { View } from './scene'

interface Wiring {
  /** Whether a mission is on the screen, and whether it goes on. */
  isOpen(): boolean
  isRunning(): boolean
  camera(): View | null
  togglePause(): void
}

export type Controls = ReturnType<typeof makeControls>

const REACH = 36
const WALKS: Record<string, [x: number, y: number]> = {
  forward: [0, -1],
  backward: [0, 1],
  left: [-1, 0],
  right: [1, 0],
}
const LOOKS: Record<string, [dx: number, dy: number]> = { j: [-30, 0], l: [30, 0], i: [0, -20], k: [0, 20] }
const ONCE: Record<string, Once> = { r: 'reload', f: 'shoot', ' ': 'jump', e: 'explore' }
const HELD = [
  'w',
  'a',
  's',
  'd',
  'ArrowUp',
  'ArrowLeft',
  'ArrowDown',
  'ArrowRight',
  'Shift',
  ...Object.keys(ONCE),
]

type Once = 'jump' | 'explore' | 'shoot' | 'reload'

/** Fingers, mouse and keys, made into what the next step of a mission hears. */
export function makeControls(section: HTMLElement, { isOpen, isRunning, camera, togglePause }: Wiring) {
  const keys = new Set<string>()
  const asked = new Set<string>()
  const joy = { x: 0, y: 0 }
  let stickFinger: number | null = null
  let fireFinger: number | null = null
  let look: { finger: number; x: number; y: number; travel: number } | null = null
  const controls = { aims: false, runs: false, clear, next, press }

  /** What the player holds down now, and what was asked for since the last step. */
  function next(isArmed: boolean): Input {
    const held = (...names: string[]) => Number(names.some((name) => keys.has(name)))
    const view = camera()
    const input: Input = {
      forward: held('w', 'ArrowUp') - held('s', 'ArrowDown') - joy.y,
      side: held('d', 'ArrowRight') - held('a', 'ArrowLeft') + joy.x,
      cameraYaw: view?.getYaw(),
      aiming: controls.aims && isArmed,
      run: !controls.aims && (controls.runs || keys.has('Shift')),
      jump: asked.has('jump'),
      explore: asked.has('explore'),
      shoot: asked.has('shoot') || fireFinger !== null || keys.has('f'),
      reload: asked.has('reload'),
    }
    asked.clear()
    return input
  }

  /** Lets go of everything but the choice to run. */
  function clear() {
    keys.clear()
    asked.clear()
    controls.aims = false
    stickFinger = fireFinger = look = null
    push(0, 0)
  }

  function push(x: number, y: number) {
    Object.assign(joy, { x, y })
    const knob = section.querySelector<HTMLElement>('.te-knob')
    if (knob) knob.style.translate = `${x * REACH}px ${y * REACH}px`
  }

  /** A button of the pad, by finger, mouse or keyboard. */
  function press(button: string) {
    if (button === 'aim') {
      controls.aims = !controls.aims
      controls.runs = false
    } else if (button === 'run') {
      controls.runs = !controls.runs
      controls.aims = false
    } else asked.add(button)
  }

  // ---- Fingers and mouse

  /** A movement on the screen as the game sees it, which may be turned by a quarter. */
  const turned = (dx: number, dy: number): [number, number] =>
    section.classList.contains('aha-landscape') ? [dy, -dx] : [dx, dy]

  function moveStick({ clientX, clientY }: PointerEvent) {
    const { left, top, width, height } = section.querySelector('.te-stick')!.getBoundingClientRect()
    const [dx, dy] = turned(clientX - left - width / 2, clientY - top - height / 2)
    const far = Math.max(REACH, Math.hypot(dx, dy))
    push(dx / far, dy / far)
  }

  section.addEventListener('pointerdown', (event) => {
    if (!isRunning()) return
    const target = event.target as HTMLElement
    const take = (holder: Element) => {
      event.preventDefault()
      holder.setPointerCapture(event.pointerId)
    }
    const fire = target.closest('[data-te="shoot"]')
    const walk = target.closest<HTMLElement>('[data-walk]')
    const stick = target.closest('.te-stick')
    if (fire) {
      take(fire)
      fireFinger = event.pointerId
      asked.add('shoot')
    } else if (stick) {
      take(walk ?? stick)
      stickFinger = event.pointerId
      if (walk) push(...WALKS[walk.dataset.walk!]!)
      else moveStick(event)
    } else if (target.closest('.te-look')) {
      target.setPointerCapture(event.pointerId)
      look = { finger: event.pointerId, x: event.clientX, y: event.clientY, travel: 0 }
    }
  })

  section.addEventListener('pointermove', (event) => {
    if (!isRunning()) return
    if (event.pointerId === stickFinger) moveStick(event)
    if (event.pointerId !== look?.finger) return
    const [dx, dy] = [event.clientX - look.x, event.clientY - look.y]
    look = { ...look, x: event.clientX, y: event.clientY, travel: look.travel + Math.hypot(dx, dy) }
    camera()?.look(...turned(dx, dy))
  })

  for (const type of ['pointerup', 'pointercancel', 'lostpointercapture'] as const) {
    section.addEventListener(type, ({ pointerId, button }) => {
      if (pointerId === fireFinger) fireFinger = null
      if (pointerId === stickFinger) {
        stickFinger = null
        push(0, 0)
      }
      if (pointerId !== look?.finger) return
      // A finger or the mouse that hardly moved has tapped: that fires.
      if (type === 'pointerup' && button === 0 && look.travel < 5 && isRunning()) asked.add('shoot')
      look = null
    })
  }

  // The mouse is one pointer, whose second button only these events tell of. The right one aims while it is held.
  section.addEventListener('mousedown', ({ button, buttons }) => {
    if (!isRunning()) return
    if (button === 2) controls.aims = true
    else if (button === 0 && buttons > 1 && look) look.travel = 0
  })
  addEventListener('mouseup', ({ button, buttons }: MouseEvent) => {
    if (button === 2) controls.aims = false
    else if (button === 0 && buttons && look && look.travel < 5 && isRunning()) asked.add('shoot')
  })

  section.addEventListener('contextmenu', (event) => isOpen() && event.preventDefault())

  // Pressed by a keyboard or a screen reader, an arrow walks for a moment.
  section.addEventListener('click', (event) => {
    const walk = (event.target as Element).closest<HTMLElement>('[data-walk]')
    if (!walk || event.detail || !isRunning()) return
    push(...WALKS[walk.dataset.walk!]!)
    setTimeout(() => stickFinger === null && push(0, 0), 190)
  })

  // ---- Keys

  const nameOf = ({ key }: KeyboardEvent) => (key.length === 1 ? key.toLowerCase() : key)

  addEventListener('keyup', (event: KeyboardEvent) => void keys.delete(nameOf(event)))
  addEventListener('keydown', (event: KeyboardEvent) => {
    // An open dialog, such as the journal or the card of a call, has the keys to itself.
    if (!isOpen() || event.ctrlKey || event.metaKey || event.altKey || document.querySelector('dialog[open]'))
      return
    const name = nameOf(event)
    if (name === 'Escape') {
      event.preventDefault()
      if (!event.repeat) togglePause()
      return
    }
    // Space held from a jump does not press the button of a card that has come up.
    if (!isRunning()) return void (name === ' ' && event.repeat && event.preventDefault())
    // Enter and Space press the button that has the focus.
    if (name === ' ' && (event.target as Element).closest('button')) return
    if (name === 'q' && !event.repeat) controls.aims = !controls.aims
    if (name === 'c') camera()?.resetLook()
    if (LOOKS[name]) camera()?.look(...LOOKS[name])
    if (HELD.includes(name)) {
      keys.add(name)
      if (ONCE[name] && !event.repeat) asked.add(ONCE[name])
    }
    if (['q', 'c', ...Object.keys(LOOKS), ...HELD].includes(name)) event.preventDefault()
  })

  return controls
}
