import { type Dialog, openDialog } from '../../ui/dialog'

/** What the one panel over the archive shows. */
export interface Screen {
  title: string
  /** Drawn again whenever something has changed. */
  body: () => unknown
  /** A tap beside the panel may be a slip of the finger. */
  holds?: boolean
}

let dialog: Dialog | null = null
let screen: Screen | null = null

export function show(next: Screen): void {
  const isOpen = dialog !== null
  screen = next
  dialog ??= openPanel()
  redrawPanel()
  const title = dialog.element.querySelector('h2')!
  Object.assign(title, { id: 'htDialogTitle', tabIndex: -1 })
  if (isOpen) dialog.element.scrollTop = 0
  title.focus({ preventScroll: true })
}

function openPanel(): Dialog {
  const mine = openDialog(
    {
      title: '',
      className: 'ht-panel',
      closedBy: { 'data-ht': 'close' },
      mayClose: (beside) => !beside || !screen?.holds,
      onClose: () => mine === dialog && forgetPanel(),
    },
    '',
  )
  return mine
}

function forgetPanel(): void {
  dialog = null
  screen = null
  closed()
}
let closed: () => unknown = () => {}
export function whenPanelCloses(then: () => unknown): void {
  closed = then
}

export const isShown = (one: Screen) => screen === one

export function redrawPanel(): void {
  if (screen) dialog?.draw(screen.body(), { title: screen.title, closeLabel: 'Close heritage panel' })
}

export function closePanel(): boolean {
  if (!dialog) return false
  dialog.close()
  forgetPanel()
  return true
}
