import { keptForm } from '../../core/forms/kept-form'
import { ask } from '../../core/forms/question'
import { type Dialog, openDialog } from '../../ui/dialog'
import { wrongAt } from '../../ui/field'

interface Form<Fields extends Record<string, string | boolean>> {
  title: string
  /** What the button says that sends it. */
  send: string
  /** Names what is typed among the member's drafts. */
  place: string
  start: Fields
  body(form: Drawn<Fields>): unknown
  /** Why it cannot be sent, and the field that is meant. */
  problem(values: Fields): { field: string; message: string } | null
  /** `id` is for the row that it makes: the same until something else is typed. Fails with a sentence for the member. */
  store(values: Fields, id: string): Promise<unknown>
}

interface Drawn<Fields> {
  values: Fields
  /** What stands in this field cannot be sent. */
  wrong(name: string): boolean
  /** Chooses what no field holds. */
  put(more: Partial<Fields>): void
}

/** Dialogs of the room leave by their buttons: Escape is for the room itself. */
export const DIALOG = 'dc-dialog'
const CLOSE = { 'data-close': '' }

/**
 * A form in a dialog. What is typed stays until it has arrived or is thrown away, also through a reload. Gives what draws it
 * anew.
 */
export function openForm<Fields extends Record<string, string | boolean>>(form: Form<Fields>): () => void {
  const fields = keptForm(`class form ${form.place}`, () => form.start)
  let problem: ReturnType<typeof form.problem> = null
  const redraw = ask({
    title: form.title,
    className: DIALOG,
    closedBy: CLOSE,
    confirm: form.send,
    judges: true,
    fields: {
      forget: fields.forget,
      take(event) {
        fields.take(event)
        // Another choice may ask for other fields.
        if (event.target instanceof HTMLSelectElement) setTimeout(() => redraw())
      },
    },
    body: () =>
      form.body({
        values: fields.values,
        wrong: (name) => Boolean(wrongAt(problem)(name)),
        put(more) {
          fields.put(more)
          redraw()
        },
      }),
    async act() {
      problem = unread() ?? form.problem(fields.values)
      if (!problem) return form.store(fields.values, fields.rowId)
      const { field, message } = problem
      setTimeout(() => document.querySelector<HTMLElement>(`.${DIALOG} [name="${field}"]`)?.focus())
      throw new Error(message)
    },
  })
  return redraw
}

/** Of half a date, or of a number with other signs in it, the browser tells only that nothing is there. */
function unread(): { field: string; message: string } | undefined {
  const inputs = document.querySelectorAll<HTMLInputElement>(`.${DIALOG} input`)
  const one = [...inputs].find(({ validity }) => validity.badInput)
  if (!one) return
  const message =
    one.type === 'number'
      ? `Please type this as a number, like ${one.name === 'fee' ? 1500 : 100}.`
      : 'Please choose a date and time.'
  return { field: one.name, message }
}

export const openList = (title: string, body: unknown, onClose?: () => void): Dialog =>
  openDialog({ title, className: DIALOG, closedBy: CLOSE, onClose }, body)

/** What was typed stays with the member's drafts. */
export function closeDialogs(): void {
  for (const dialog of document.querySelectorAll<HTMLDialogElement>(`dialog.${DIALOG}`)) dialog.close()
}
