import { html, nothing } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { requireProfile } from '../../core/people/rights'
import { shuffle, unforeseen } from '../../lib/random'
import { answered, begin, isAnswered, isDone, onward, type Run, scoreOf } from '../run'
import { signInCard, toStart } from './parts'
import { arena, change, takesPart } from './record'
import { WORDS, type Word } from './words'

const ROUND = 5

export const startPractice = () =>
  change({ page: 'practice', practice: begin<Word, string>(shuffle(WORDS, unforeseen).slice(0, ROUND)) })

/** A round that was begun goes on. */
export const openPractice = () => (arena.practice ? change({ page: 'practice' }) : startPractice())

export const nextWord = () => arena.practice && change({ practice: onward(arena.practice) })

/** Opens a post for the member to complete; nothing is published by itself. */
export function askQuestion(): void {
  if (!requireProfile()) return
  const lines = ['Subject: ', 'My question: ', 'What I have tried: ', 'Please help me understand the method.']
  window.TavroCommunity.prepareCommunityDraft('Student Arena · study question', lines.join('\n'))
}

const isRight = ({ word }: Word, said: string) => said === word

function check(event: Event): void {
  event.preventDefault()
  const { practice } = arena
  const typed = (event.target as HTMLFormElement).elements.namedItem('answer') as HTMLInputElement
  const said = typed.value.trim().toLowerCase()
  // One answer for each word.
  if (!practice || isDone(practice) || isAnswered(practice) || !said) return
  change({ practice: answered(practice, said) })
  document.querySelector<HTMLElement>('[data-student="next"]')?.focus({ preventScroll: true })
}

export function drawPractice() {
  if (!takesPart())
    return html`${toStart}${signInCard('Sign in to practise', 'Join Tavro, then try five spelling words.')}`
  const { practice } = arena
  if (!practice) return toStart
  return html`${toStart}${isDone(practice) ? result(practice) : word(practice)}`
}

function word(practice: Run<Word, string>) {
  const { at, questions, answers } = practice
  const current = questions[at]!
  const said = answers[at]
  const isOver = said !== undefined
  return html`<section class="card stack">
    <p class="kicker">WORD ${at + 1} OF ${ROUND} · ${scoreOf(practice, isRight)} CORRECT</p>
    <h2>Complete the word</h2>
    <p>${current.meaning}</p>
    <p class="ar-word" role="img" aria-label="Word with missing letters">${current.gaps}</p>
    <form id="arenaPracticeForm" class="stack" @submit=${check}>
      <div class="field">
        <label for="arenaAnswer">Type the whole word</label>
        ${keyed(
          // Each word begins with an empty field.
          practice.questions[at],
          html`<input
            id="arenaAnswer"
            name="answer"
            maxlength="40"
            autocomplete="off"
            autocapitalize="none"
            autocorrect="off"
            spellcheck="false"
            required
            ?disabled=${isOver}
          />`,
        )}
      </div>
      <div>
        <button class="btn ${isOver ? '' : 'primary'}" type="submit" ?disabled=${isOver}>Check answer</button>
      </div>
    </form>
    <p role="status">${isOver ? feedback(current, said) : nothing}</p>
    ${
      isOver
        ? html`<div>
            <button class="btn primary" type="button" data-student="next">
              ${at === ROUND - 1 ? 'See my score' : 'Next word →'}
            </button>
          </div>`
        : nothing
    }
    <p class="soft">One answer per word. No timer, no pressure. Your practice score is not shared or saved.</p>
  </section>`
}

const feedback = (one: Word, said: string) =>
  isRight(one, said) ? 'Correct! Well done.' : `Good try. The correct spelling is ${one.word}.`

function result(practice: Run<Word, string>) {
  const score = scoreOf(practice, isRight)
  return html`<section class="card stack">
    <p class="kicker">PRACTICE COMPLETE</p>
    <h2>You scored ${score} out of 5</h2>
    <p>
      ${
        score === ROUND
          ? 'Well done! Keep building your vocabulary.'
          : 'Keep going. Read each correction and try another round.'
      }
    </p>
    <div><button class="btn primary" type="button" data-student="restart">Try five more words</button></div>
    <p class="soft">This is a practice score for this visit, not an official competition result.</p>
  </section>`
}
