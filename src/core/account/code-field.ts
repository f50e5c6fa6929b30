import { html, nothing } from 'lit-html'

interface CodeField {
  id: string
  label: string
  length: number
  example?: string
  errorId: string
  problem: string
}

/** Of whatever is typed or pasted the digits stay, as of "1 2 3 4 5 6". */
function keepDigits({ target }: Event, length: number): void {
  const field = target as HTMLInputElement
  const digits = field.value.replace(/\D/g, '').slice(0, length)
  if (field.value !== digits) field.value = digits
}

/** The field for the digits of a one-time code, with the line that tells what was wrong with them. */
export const codeField = ({ id, label, length, example, errorId, problem }: CodeField) => html`
  <div class="field">
    <label for=${id}>${label}</label>
    <input
      id=${id}
      class="code"
      inputmode="numeric"
      autocomplete="one-time-code"
      @input=${(event: Event) => keepDigits(event, length)}
      placeholder=${example ?? nothing}
      aria-invalid=${problem ? 'true' : nothing}
      aria-describedby=${errorId}
    />
  </div>
  <p id=${errorId} class="err-line" role="alert">${problem}</p>`
