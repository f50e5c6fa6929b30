import { html } from 'lit-html'
import { type Dialog, openDialog } from '../../ui/dialog'
import { during } from '../../ui/during'
import { explain } from '../backend/call'
import { keptForm } from '../forms/kept-form'
import { requireProfile } from '../people/rights'

const KINDS = ['Suggestion', 'Problem', 'What I like']

// What was typed stays until it has become a post.
const typed = keptForm('feedback', () => ({ kind: KINDS[0]!, details: '' }))

export function openFeedback(): void {
  const dialog: Dialog = openDialog(
    {
      title: 'Help improve Tavro',
      closeLabel: 'Close feedback',
      id: 'feedbackDialog',
      closedBy: { 'data-feedback-close': '' },
    },
    '',
  )
  dialog.draw(form(dialog, ''))
}

const form = (dialog: Dialog, message: string) => html`
  <p>Your opinion matters. Tell us what works well or what we can make easier.</p>
  <p class="notice">
    Feedback is a public community post. Members can comment and the Tavro team can read it. Do not include passwords,
    phone numbers or private details.
  </p>
  <form id="feedbackForm" class="stack" @input=${typed.take} @submit=${(event: SubmitEvent) => send(event, dialog)}>
    <div class="field">
      <label for="feedbackType">What would you like to share?</label>
      <select id="feedbackType" name="kind">
        ${KINDS.map((name) => html`<option ?selected=${name === typed.values.kind}>${name}</option>`)}
      </select>
    </div>
    <div class="field">
      <label for="feedbackDetails">Your opinion</label>
      <textarea
        id="feedbackDetails"
        name="details"
        rows="5"
        required
        minlength="5"
        maxlength="3000"
        placeholder="Tell us in your own words…"
        .value=${typed.values.details}
      ></textarea>
    </div>
    <p id="feedbackMessage" class="err-line" role="alert">${message}</p>
    <div class="actions"><button class="btn primary" type="submit">Review my feedback</button></div>
    <small>
      You will review it before tapping Publish post. You must be signed in and have completed your profile.
    </small>
  </form>`

async function send(event: SubmitEvent, dialog: Dialog): Promise<void> {
  event.preventDefault()
  const { kind, details } = typed.values
  const text = details.trim()
  if (!requireProfile(openFeedback)) return dialog.close()
  if (text.length < 5) return dialog.draw(form(dialog, 'Please write at least 5 characters.'))
  try {
    // The composer's code may still have to come.
    const draft = Promise.resolve(
      window.TavroCommunity.prepareCommunityDraft(`[Website feedback] ${kind}`, text),
    )
    if (await during((event.submitter ?? event.target) as HTMLElement, draft)) typed.forget()
  } catch (error) {
    return dialog.draw(form(dialog, explain(error)))
  }
  dialog.close()
  // The focus could not go there while the dialog lay over it.
  window.TavroCommunity.composeUpdate()
}
