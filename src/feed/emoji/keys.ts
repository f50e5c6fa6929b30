/**
 * A picker lies elsewhere on the page than its button. By the Tab key it comes right after it all the same; behind its last
 * emoji it closes, and the button has the focus again.
 */
export function tabThrough(
  event: KeyboardEvent,
  button: HTMLElement,
  picker: HTMLElement,
  leave: () => void,
): void {
  if (event.key !== 'Tab') return
  const stops = picker.querySelectorAll('button')
  const focused = document.activeElement
  if (focused === button && !event.shiftKey) stops[0]?.focus()
  else if (focused === stops[event.shiftKey ? 0 : stops.length - 1]) leave()
  else return
  event.preventDefault()
}
