/*
 * Builds the texts and buttons that lie over the picture while the mission rests, one card for
 * each such moment. Cards that depend on the state of play are functions that read the run and
 * change nothing; the others are plain constants. A button carries just an action name and a
 * label, so whoever shows the card has to carry the action out. The chapter's own texts come from
 * `story.mission`.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { count } from '../../lib/text'
import { icon } from '../../ui/icon'
import { twoDigits } from './lobby'
import type { Run } from './mission'
import { story } from './story'
import { COUNT } from './trail'

/** What lies over the picture while the mission rests. */
export interface Card {
  title: string
  body: TemplateResult
  /** The last one is the one that most will want. */
  buttons: [action: string, label: string][]
}

/**
 * Stands above the constant cards because they call it while the module loads; further down it
 * would not exist yet.
 */
const say = (text: string) => html`<p>${text}</p>`
/**
 * The declared type keeps this a pair; without it the list would widen to `string[]` and not fit
 * into `buttons`.
 */
const SAVE: [string, string] = ['exit', 'Save & exit']
const CAMPAIGN: [string, string] = ['exit', 'Back to campaign']

export const loading: Card = {
  title: 'Preparing your mission…',
  body: say('Loading the farm, characters and mission briefing.'),
  buttons: [['exit', 'Exit']],
}

/**
 * `progress` counts the objectives already reached: at 2, entries 0 and 1 get their tick and the
 * last button offers to continue; at 0 nothing is ticked and it offers to enter.
 */
export function briefing({ chapter, progress }: Run): Card {
  const { title, act, weather, brief, radio, objectives } = story.mission(chapter)
  return {
    title,
    body: html`
      <p class="te-line"><b>MISSION ${twoDigits(chapter)} · ${story.acts[act]}</b><span>${weather}</span></p>
      <p>${brief}</p>
      ${quote('VILLAGE RADIO · SADE', radio.replace('Sade: ', ''))}
      <ol class="te-list">
        ${objectives.map(
          (objective, i) => html`
            <li class=${i < progress ? 'te-reached' : ''}>
              <b>${twoDigits(i)}</b> ${objective} ${i < progress ? html`${icon('check')}<span class="sr">done</span>` : nothing}
            </li>`,
        )}
      </ol>`,
    buttons: [CAMPAIGN, ['resume', progress ? 'Continue mission →' : 'Enter the farm →']],
  }
}

const quote = (head: string, words: string) => html`
  <blockquote class="te-quote"><small>${head}</small>${words}</blockquote>`

export const pause = ({ world, progress }: Run): Card => ({
  title: 'Mission paused',
  body: html`
    <p>Your progress is safe. Return when you are ready.</p>
    <p class="te-quote"><b>${world.title}</b><br>${world.name} · ${progress}/3 workers safe</p>`,
  buttons: [SAVE, ['camp', 'Last checkpoint'], ['story', 'Story journal'], ['resume', 'Continue']],
})

export function rescued(run: Run): Card {
  const { beats, clue, outro } = story.mission(run.chapter)
  const isWon = run.phase === 'won'
  const isLast = run.chapter === COUNT - 1
  const stats = html`
    <dl class="te-stats">
      <div><dt>WORKERS SAFE</dt><dd>${run.progress}/3</dd></div>
      <div><dt>GUARDS CLEARED</dt><dd>${run.defeated.size}</dd></div>
      <div><dt>LIVES LEFT</dt><dd>${run.lives}</dd></div>
    </dl>`
  // Needs a `progress` of at least 1, since the first rescue tells `beats[0]`. Both the checkpoint
  // card and the victory card are built around this part.
  const told = html`
    <p class="te-line"><b>${isWon ? 'FARM SECURED' : 'CHECKPOINT SAVED'}</b></p>
    <p>${beats[run.progress - 1]}</p>
    ${stats}`
  if (!isWon)
    return { title: 'Worker rescued', body: told, buttons: [SAVE, ['resume', 'Continue mission →']] }
  return {
    title: isLast ? 'The harvest is home' : 'Mission complete',
    body: html`${told}${quote('INTEL RECOVERED', clue)}<p>${outro}</p>`,
    buttons: [CAMPAIGN, isLast ? ['replay', 'Play again'] : ['next', 'Next mission →']],
  }
}

/**
 * Expects the lost life to be taken off already: a run that had 2 lives arrives with 1 and is
 * offered a retry, one that had its last arrives with 0 and has to restart the farm.
 */
export const defeat = ({ lives }: Run): Card =>
  lives
    ? {
        title: 'A life lost',
        body: say(
          `You have ${count(lives, 'life', 'lives')} left. Return to your last safe farm marker with restored health and emergency ammunition.`,
        ),
        buttons: [SAVE, ['retry', 'Use a life · retry']],
      }
    : {
        title: 'The farm needs another try',
        body: say(
          'Your lives ran out. Restart this farm with three lives. Earlier completed farms stay unlocked.',
        ),
        buttons: [SAVE, ['restart', 'Restart this farm']],
      }

export const connectionLost: Card = {
  title: 'Your view paused',
  body: say('Reload at your last story marker or return to Games.'),
  buttons: [
    ['exit', 'Exit'],
    ['recover', 'Reload hillside'],
  ],
}

export const failed: Card = {
  title: 'Your mission could not load',
  body: say(
    'Check your connection and try Balanced graphics in a browser with WebGL 2. The earlier trail game is still available.',
  ),
  buttons: [['exit', 'Back to Games']],
}
