import { html, nothing } from 'lit-html'

/** What somebody has changed in a form, or not. */
interface Changes {
  isTouched: boolean
}
type Form = 'item' | 'branch' | 'details'

/** The forms that opened with changes from an earlier time. */
const leftOver = new Set<Form>()

/** Changes outlive their form. Whoever opens it again must not take them for what is saved. */
export function noteOpened(form: Form, { isTouched }: Changes): void {
  if (isTouched) leftOver.add(form)
  else leftOver.delete(form)
}

export const unsavedNote = (form: Form, { isTouched }: Changes, wayBack: unknown = nothing) =>
  isTouched && leftOver.has(form)
    ? html`<p class="notice"><span>Your last changes are not saved yet.</span>${wayBack}</p>`
    : nothing
