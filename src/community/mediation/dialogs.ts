import { html } from 'lit-html'
import { ask } from '../../core/forms/question'
import { requireProfile } from '../../core/people/rights'
import { AGREED } from './data'
import { consent } from './parts'
import { say, step } from './record'
import { cleanCode, KINDS } from './rules'

// What is asked before somebody opens, joins, helps in or closes a room. Nobody takes part without having read the terms.

export const TERMS = html`<p>
    Use this for everyday disagreements only. For danger, abuse, criminal allegations, land ownership or an active court
    matter, stop and seek appropriate professional or local help. Nobody must participate.
  </p>
  <p>
    Written accounts are stored on Tavro. The two confirmed participants see both accounts only after both submit. A
    moderator gains access only after both request help. A reviewer invited by email must also be approved by both
    participants; their access lasts up to 30 days and either participant can remove it. Site administrators operate the
    database. Rooms are removed if either participant deletes their account. This is not end-to-end encrypted. Do not include
    identity documents, bank details or other people’s private information.
  </p>`

const TAKES_PART =
  'I am an adult, choose to take part freely and confirm this is a suitable everyday matter. I understand who can read and store the discussion.'

const CLOSED_BY = { 'data-ground-close': '' }

interface Terms {
  title: string
  own: unknown
  agree: string
  confirm: string
  act: (typed: FormData) => Promise<unknown>
}

function askWithTerms({ title, own, agree, confirm, act }: Terms): void {
  if (!requireProfile()) return
  const body = html`${own}
    <div class="well stack ground-terms">${TERMS}</div>
    ${consent(agree)}`
  ask({ title, confirm, closedBy: CLOSED_BY, body: () => body, act })
}

/** Only for the member who has taken the step. */
const goOn = (done: () => void) => (isDone: boolean) => isDone && done()

export function askToCreate(done: () => void): void {
  const id = crypto.randomUUID()
  askWithTerms({
    title: 'Open a private room',
    own: html`<fieldset class="ground-kinds">
      <legend class="label">What kind of everyday disagreement?</legend>
      <div class="choices">
        ${Object.entries(KINDS).map(
          ([kind, facts], index) => html`<label>
            <input type="radio" name="kind" value=${kind} ?checked=${index === 0} />${facts!.name}
          </label>`,
        )}
      </div>
    </fieldset>`,
    agree: TAKES_PART,
    confirm: 'Create private room',
    act: (typed) => step('create', { ...AGREED, kind: typed.get('kind') }, null, id).then(goOn(done)),
  })
}

const clean = ({ target }: Event) => {
  const field = target as HTMLInputElement
  const code = cleanCode(field.value)
  if (code !== field.value) field.value = code
  // The browser's own words do not say what is missing.
  const isWhole = !code || /^[0-9a-f]{32}$/i.test(code)
  field.setCustomValidity(isWhole ? '' : 'The code has 32 letters and digits. Copy the whole of it.')
}

export const askToJoin = (done: () => void) =>
  askWithTerms({
    title: 'Join a private room',
    own: html`<div class="field">
      <label for="groundCode">Invitation code</label>
      <input
        id="groundCode"
        name="code"
        required
        maxlength="64"
        autocomplete="off"
        autocapitalize="none"
        spellcheck="false"
        placeholder="Paste the private 32-character code"
        @input=${clean}
      />
    </div>`,
    agree: TAKES_PART,
    confirm: 'Ask to join',
    act: (typed) => step('join', { ...AGREED, code: typed.get('code') }, null).then(goOn(done)),
  })

export const askToClaim = (room: string, done: () => void) =>
  askWithTerms({
    title: 'Help as a neutral moderator',
    own: html`<p>
      Both people requested moderation. Do not take this room if you know either party in a way that affects your neutrality.
      You facilitate discussion; you do not decide guilt or legal rights.
    </p>`,
    agree: 'I am neutral, have no conflict of interest and will keep the discussion private.',
    confirm: 'Accept mediation request',
    act: () => step('claim', AGREED, room).then(goOn(done)),
  })

export const askToClose = () =>
  ask({
    title: 'Close this discussion?',
    closedBy: CLOSED_BY,
    body: () => html`<p>
      This closes the discussion for both people. It cannot be reopened. The private record stays stored; closing does not
      delete it.
    </p>`,
    cancel: 'Keep discussion open',
    confirm: 'Yes, close discussion',
    act: () => step('withdraw', AGREED).then(goOn(() => say('The discussion is closed for both of you.'))),
  })
