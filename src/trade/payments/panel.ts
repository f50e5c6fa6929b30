import { type Dialog, type DialogOptions, openDialog } from '../../ui/dialog'
import './payments.css'

let open: Dialog | undefined

/** The payment's one panel: opening another one takes the last away. */
export function openPanel(options: DialogOptions): Dialog {
  closePanel()
  const panel = openDialog({ className: 'pay', closedBy: { 'data-tavpay': 'close' }, ...options }, '')
  open = panel
  return panel
}

/** Says whether one was open. */
export function closePanel(): boolean {
  const wasOpen = Boolean(open?.element.open)
  open?.close()
  open = undefined
  return wasOpen
}

/** Under this name the tab remembers which payment it has left for. */
export const LEFT_FOR = 'tavpay-ref'
/** And under this one from which place. */
export const LEFT_FROM = 'tavpay-from'
