import { html } from 'lit-html'

/** A named list to choose from. */
export const choice = (
  id: string,
  label: string,
  choices: { name: string; value: string | number }[],
  chosen: string | number,
  choose: (value: string) => void,
) => html`
  <div class="field">
    <label for=${id}>${label}</label>
    <select id=${id} @change=${(event: Event) => choose(typed(event))}>
      ${choices.map(({ name, value }) => html`<option value=${value} .selected=${value === chosen}>${name}</option>`)}
    </select>
  </div>`

export const typed = (event: Event) => (event.target as HTMLInputElement | HTMLSelectElement).value
