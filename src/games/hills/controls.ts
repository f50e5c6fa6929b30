import type { Input } from './engine'

type Control = keyof Input

const KEYS: Record<string, Control> = {
  ArrowLeft: 'left',
  a: 'left',
  ArrowRight: 'right',
  d: 'right',
  ArrowUp: 'jump',
  w: 'jump',
  ' ': 'jump',
}

/**
 * What the player holds down, by key and by finger: one thumb may run while the other jumps. `may` says whether the run is
 * on, `pause` hears P and Escape.
 */
export function makeControls(
  section: HTMLElement,
  may: { listen(): boolean; move(): boolean },
  pause: () => void,
) {
  const input: Input = {}
  const fingers = new Map<number, Control>()

  function clear() {
    fingers.clear()
    input.left = input.right = input.jump = false
  }

  const nameOf = ({ key }: KeyboardEvent) => (key.length === 1 ? key.toLowerCase() : key)

  // Whatever else is held or open: who lets go stops.
  addEventListener('keyup', (event: KeyboardEvent) => {
    const control = KEYS[nameOf(event)]
    if (control) input[control] = false
  })
  addEventListener('keydown', (event: KeyboardEvent) => {
    // An open dialog, such as the card of a call, has the keys to itself.
    if (!may.listen() || document.querySelector('dialog[open]')) return
    const name = nameOf(event)
    if (name === 'Escape' || name === 'p') {
      if (!event.repeat) pause()
      return
    }
    const control = KEYS[name]
    if (!control || event.ctrlKey || event.metaKey || event.altKey) return
    // While the run rests, Space presses the button that has the focus, unless it is held from a jump.
    const isPress = name === ' ' && !event.repeat && (event.target as Element).closest('button')
    if (isPress && !may.move()) return
    event.preventDefault()
    if (may.move()) input[control] = true
  })

  const controlOf = (event: Event) =>
    (event.target as Element).closest<HTMLElement>('[data-aha-control]')?.dataset.ahaControl as
      | Control
      | undefined

  section.addEventListener('pointerdown', (event) => {
    const control = controlOf(event)
    if (!control || !may.move()) return
    event.preventDefault()
    ;(event.target as Element).setPointerCapture(event.pointerId)
    fingers.set(event.pointerId, control)
    input[control] = true
  })
  for (const type of ['pointerup', 'pointercancel', 'lostpointercapture'] as const) {
    section.addEventListener(type, ({ pointerId }) => {
      const control = fingers.get(pointerId)
      if (!control) return
      fingers.delete(pointerId)
      if (![...fingers.values()].includes(control)) input[control] = false
    })
  }
  // Pressed by a keyboard or a screen reader, a button is held for a moment.
  section.addEventListener('click', (event) => {
    const control = controlOf(event)
    if (!control || event.detail || !may.move()) return
    input[control] = true
    setTimeout(() => {
      input[control] = false
    }, 170)
  })
  section.addEventListener('contextmenu', (event) => controlOf(event) && event.preventDefault())
  addEventListener('blur', clear)

  return { input, clear }
}
