/** A control rests while what it began is under way. It keeps the focus: a disabled one would drop it. */
export async function during<Answer>(control: HTMLElement, work: PromiseLike<Answer>): Promise<Answer> {
  control.setAttribute('aria-disabled', 'true')
  try {
    return await work
  } finally {
    control.removeAttribute('aria-disabled')
  }
}

export const isResting = (control: HTMLElement) => control.ariaDisabled === 'true'

// Before anybody else hears of the tap; the Enter key in a form taps its button too.
addEventListener(
  'click',
  (event) => {
    if (!(event.target as Element).closest?.('[aria-disabled="true"]')) return
    event.preventDefault()
    event.stopImmediatePropagation()
  },
  true,
)
