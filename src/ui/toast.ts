import { byId } from './draw'

let line: HTMLElement | null = null
let hiding: ReturnType<typeof setTimeout> | undefined

interface Button {
  label: string
  act(): void
}

/** One short line for the member, read out politely. A new one replaces the old and starts its time anew. */
export function toast(message: string, duration = 3200, button?: Button): void {
  line ??= byId('toast')
  if (!line) return
  line.hidden = false
  bringUp(line)
  line.textContent = message
  if (button) line.append(' ', buttonOf(button))
  clearTimeout(hiding)
  hiding = setTimeout(endToast, duration)
}

function buttonOf({ label, act }: Button): HTMLButtonElement {
  const button = document.createElement('button')
  button.type = 'button'
  button.className = 'btn small'
  button.textContent = label
  button.addEventListener('click', act)
  return button
}

/** Takes the line away, where a panel opens whose buttons it would cover. */
export function endToast(): void {
  if (line) line.hidden = true
  removals.disconnect()
}

/** Over whatever is open. Screen readers read nothing outside an open dialog, so the line goes into it. */
function bringUp(line: HTMLElement): void {
  const open = [...document.querySelectorAll('dialog[open]')].pop() ?? document.body
  if (line.parentElement !== open) open.append(line)
  if (!line.hidden) removals.observe(document.body, { childList: true, subtree: true })
  if (!('showPopover' in line)) return
  line.popover = 'manual'
  if (line.matches(':popover-open')) line.hidePopover()
  line.showPopover()
}

// What was said last outlives the dialog in which it was said, whether that closes or is taken out of the page.
const removals = new MutationObserver(() => line && !line.isConnected && bringUp(line))
document.addEventListener(
  'close',
  ({ target }) => line && target === line.parentElement && bringUp(line),
  true,
)
