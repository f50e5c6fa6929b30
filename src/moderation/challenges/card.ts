import { html, nothing } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { nameOf } from '../../core/people/people'
import { closeGaps } from '../../lib/text'
import { fmtLagos, ms } from '../../lib/time'
import { draw } from '../../ui/draw'
import { board } from './board'
import { type Challenge, leftUntil, medal, PHASES, phaseOf, TYPES, winnersOf } from './rules'
import './challenges.css'

/** One challenge: short on the home page, whole in its place. */
export function challengeCard(challenge: Challenge, compact: boolean) {
  const { id, title, description, rules, entry_type } = challenge
  const phase = phaseOf(challenge)
  const winners = winnerNames(id)
  return html`<p class="kicker">
      <span aria-hidden="true">🏆</span> ${compact ? "This week's challenge" : 'Weekly challenge'} · ${TYPES[entry_type]} ·
      ${PHASES[phase]}
    </p>
    ${compact ? html`<h2 class="title">${title}</h2>` : html`<h1>${title}</h1>`}
    ${description ? html`<p class=${compact ? 'ch-short' : 'ch-text'}>${closeGaps(description)}</p>` : nothing}
    ${rules && !compact ? html`<p class="ch-text"><b>Rules:</b> ${closeGaps(rules)}</p>` : nothing}
    ${phase === 'open' ? clock('Closes', challenge.closes_at) : phase === 'scheduled' ? clock('Opens', challenge.opens_at) : nothing}
    ${winners.length ? html`<p>Winners: ${winners.join(' · ')}</p>` : nothing}
    ${
      compact
        ? html`<div class="actions">
            <button class="btn plain" type="button" data-action="ch-past">Past challenges</button>
            <button class="btn primary" type="button" data-action="challenge" data-id=${id}>
              ${phase === 'open' ? 'Take part' : 'See entries'}
            </button>
          </div>`
        : nothing
    }`
}

export const winnerNames = (challenge: string) =>
  winnersOf(challenge, board.awards).map(({ place, user_id }) => `${medal(place)} ${nameOf(user_id)}`)

const clock = (what: string, at: string) => html`<p class="ch-clock">
  <span>${what} ${fmtLagos(ms(at))} (Nigeria time)</span>
  <span class="countdown" data-until=${ms(at)} ${ref(begin)}></span>
</p>`

/** Later the page's ticker draws it, once a second. */
const begin = (element?: Element) =>
  element && draw(element as HTMLElement, countdown(Number((element as HTMLElement).dataset.until)))

export const countdown = (until: number) =>
  leftUntil(until).map(([number, unit]) => html`<span><b>${number}</b>${unit}</span>`)
