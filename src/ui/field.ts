import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { ref } from 'lit-html/directives/ref.js'

interface Field {
  name: string
  /** Its own name unless set; two forms on one page must not share one. */
  id?: string
  label: unknown
  /** Small words behind the label: "(optional)". */
  note?: string
  value: string | undefined
  type?: string
  /** The keys that a phone shows, where the type does not say it: "decimal". */
  keys?: 'decimal' | 'numeric'
  /** So many lines of text. */
  lines?: number
  placeholder?: string
  /** What the browser may fill in by itself: "tel". */
  autocomplete?: string
  /** How many characters, or for a number or date how much. */
  least?: number | string
  most?: number | string
  /** By how much its arrows change a number; "any" allows fractions. */
  step?: number | 'any'
  required?: boolean
  /** What it must look like, and the sentence for whoever types something else. */
  pattern?: readonly [form: RegExp, sentence: string]
  /** What stands there cannot be sent. A sentence says why, beside it: the form may be longer than a phone. */
  wrong?: boolean | string
  /** By what others find that sentence. */
  errorId?: string
  /** Follows every keystroke, as a search does. */
  typed?: (value: string) => void
  /** What stands under it: help. */
  below?: unknown
}

/** A labelled field of a form. */
export function field({
  name,
  id = name,
  label,
  note,
  value = '',
  type = 'text',
  lines,
  typed,
  below = nothing,
  ...rules
}: Field) {
  const { placeholder, autocomplete = 'off', keys, least, most, step, required = false, wrong } = rules
  const { pattern, errorId } = rules
  const isText = !['number', 'date', 'month', 'datetime-local'].includes(type)
  const invalid = wrong ? 'true' : nothing
  const judge = (field: Element | undefined) =>
    isText && field && askForMore(field as HTMLInputElement, Number(least ?? 1), required, pattern)
  const follow = ({ target }: Event) => {
    judge(target as Element)
    typed?.((target as HTMLInputElement).value)
  }
  return html`<div class="field">
    <label for=${id}>${label}${note ? html` <small>${note}</small>` : nothing}</label>
    ${
      lines
        ? html`<textarea
            id=${id}
            name=${name}
            rows=${lines}
            minlength=${least ?? nothing}
            maxlength=${most ?? nothing}
            placeholder=${placeholder ?? nothing}
            aria-invalid=${invalid}
            ?required=${required}
            .value=${live(value)}
            @input=${follow}
            ${ref((field) => void judge(field))}
          ></textarea>`
        : html`<input
            id=${id}
            name=${name}
            type=${type}
            inputmode=${keys ?? nothing}
            minlength=${(isText ? least : null) ?? nothing}
            maxlength=${(isText ? most : null) ?? nothing}
            min=${(isText ? null : least) ?? nothing}
            max=${(isText ? null : most) ?? nothing}
            step=${step ?? nothing}
            placeholder=${placeholder ?? nothing}
            aria-invalid=${invalid}
            autocomplete=${autocomplete}
            ?required=${required}
            .value=${live(value)}
            @input=${follow}
            ${ref((field) => void judge(field))}
          />`
    }
    ${typeof wrong === 'string' ? errorLine(wrong, errorId) : nothing}${below}
  </div>`
}

/** Browsers let blanks pass, and a text that is too short unless somebody has typed it since the field was filled. */
function askForMore(
  field: HTMLInputElement,
  least: number,
  required: boolean,
  pattern?: Field['pattern'],
): void {
  const typed = field.value.trim()
  const { length } = typed
  const isShort = length < least && (length > 0 || (required && field.value !== ''))
  const isOther = length > 0 && pattern?.[0].test(typed) === false
  field.setCustomValidity(
    isShort
      ? least > 1
        ? `Write at least ${least} characters.`
        : 'Write something here.'
      : isOther
        ? pattern[1]
        : '',
  )
}

/** A link that others will tap: nobody reads or changes on the way what it brings. */
export const SECURE_LINK = {
  type: 'url',
  placeholder: 'https://',
  pattern: [/^https:\/\/\S+$/, 'The link must begin with https:// and hold no blanks.'],
} as const

/** Why something was not sent; nothing without a sentence. */
export const errorLine = (sentence: string | undefined, id?: string) =>
  sentence ? html`<p id=${id ?? nothing} class="err-line" role="alert">${sentence}</p>` : nothing

/** Says of each field what is wrong with it, and of '' what is wrong with none of them. */
export const wrongAt = (problem: { field: string; message: string } | null) => (name: string) =>
  problem?.field === name ? problem.message : undefined

interface Choice {
  name: string
  id?: string
  label: unknown
  value: string | undefined
  options: readonly (readonly [value: string, label: string])[]
  /** The first option, without a value, only asks. */
  required?: boolean
  /** Follows every choice, as a filter does. */
  chosen?: (value: string) => void
}

/** A labelled list to choose from. */
export const choice = ({ name, id = name, label, value, options, required = false, chosen }: Choice) =>
  html`<div class="field">
    <label for=${id}>${label}</label>
    <select
      id=${id}
      name=${name}
      ?required=${required}
      @change=${chosen && (({ target }: Event) => chosen((target as HTMLSelectElement).value))}
    >${optionsOf(options, value)}</select>
  </div>`

export const optionsOf = (options: Choice['options'], chosen: string | undefined) =>
  options.map(
    ([value, label]) => html`<option value=${value} .selected=${live(value === chosen)}>${label}</option>`,
  )

/** Options that are called what they are. */
export const named = (values: readonly string[]) => values.map((one) => [one, one] as const)

/** A tick box with its sentence. One of several has the name of all and its own value: `duties content`. */
export function tick(name: string, label: unknown, isOn: boolean | undefined, required = false, id?: string) {
  const [all, value = nothing] = name.split(' ')
  return html`<label class="tick">
    <input id=${id ?? nothing} type="checkbox" name=${all} value=${value} ?required=${required} .checked=${live(Boolean(isOn))} /><span>${label}</span>
  </label>`
}
