import { html, nothing } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { nameOf } from '../../core/people/people'
import { closeGaps } from '../../lib/text'
import { fmtLagos, ms } from '../../lib/time'
import { draw } from '../../ui/draw'
import { board } from './board'
import { type Challenge, leftUntil, medal, PHASES, phaseOf, TYPES, winnersOf } from './rules'
import './strip.css'

/** This week's, over the posts. */
export function slimCard(challenge: Challenge) {
  const { id, title, description } = challenge
  const winners = winnerNames(id)
  return html`<section id="chStrip" class="slim ch-strip" aria-label="This week's challenge">
    ${kicker("This week's challenge", challenge)}
    <h2 class="title">${title}</h2>
    ${description ? html`<p class="ch-short">${closeGaps(description)}</p>` : nothing}
    ${ticking(challenge, (words, clock) => html`<small>${words}</small><span class="end">${clock}</span>`)}
    ${winners.length ? html`<p>Winners: ${winners.join(' · ')}</p>` : nothing}
    <div class="ch-ways">
      <button class="btn primary small" type="button" data-action="challenge" data-id=${id}>
        ${phaseOf(challenge) === 'open' ? 'Take part' : 'See entries'}
      </button>
      <button class="btn plain small" type="button" data-action="ch-past">Past challenges</button>
    </div>
  </section>`
}

export const kicker = (what: string, challenge: Challenge) => html`<p class="kicker">
  <span aria-hidden="true">🏆</span> ${what} · ${TYPES[challenge.entry_type]} · ${PHASES[phaseOf(challenge)]}
</p>`

export const winnerNames = (challenge: string) =>
  winnersOf(challenge, board.awards).map(({ place, user_id }) => `${medal(place)} ${nameOf(user_id)}`)

/** When it opens or closes, in words and as a running clock. */
export function ticking(challenge: Challenge, show: (words: string, clock: unknown) => unknown) {
  const phase = phaseOf(challenge)
  if (phase !== 'open' && phase !== 'scheduled') return nothing
  const [what, at] = phase === 'open' ? ['Closes', challenge.closes_at] : ['Opens', challenge.opens_at]
  const clock = html`<span class="countdown" data-until=${ms(at)} ${ref(begin)}></span>`
  return show(`${what} ${fmtLagos(ms(at))} (Nigeria time)`, clock)
}

/** Later the page's ticker draws it, once a second. */
const begin = (element?: Element) =>
  element && draw(element as HTMLElement, countdown(Number((element as HTMLElement).dataset.until)))

export const countdown = (until: number) =>
  leftUntil(until).map(([number, unit]) => html`<span><b>${number}</b>${unit}</span>`)
