import { html, nothing } from 'lit-html'

interface CodeField {
  id: string
  label: string
  length: number
  example?: string
  errorId: string
  problem: string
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
      maxlength=${length}
      placeholder=${example ?? nothing}
      aria-invalid=${problem ? 'true' : nothing}
      aria-describedby=${errorId}
    />
  </div>
  <p id=${errorId} class="err-line" role="alert">${problem}</p>`
