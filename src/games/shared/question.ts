import { html, type TemplateResult } from 'lit-html'

/**
 * Asks in place before a game is given up: "Replace your current game? …". The safe answer stands first, so
 * neither a hurried tap nor the Enter key ends a game. Both buttons carry the game's own markers.
 */
export const question = (
  text: string,
  keep: TemplateResult,
  giveUp: TemplateResult,
  more?: TemplateResult,
) => html`
  <div class="notice err stack" role="group" aria-label=${text}>
    <p>${text}</p>
    ${more}
    <div class="actions">${keep}${giveUp}</div>
  </div>`
