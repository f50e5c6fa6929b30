import { html, nothing } from 'lit-html'
import { state } from '../../core/state'
import { choice, errorLine, field, named, tick } from '../../ui/field'
import type { form, Step } from './artists'
import { type Application, type Artist, ROLES } from './rules'

const STATUS: Record<Artist['status'], [badge: string, explanation: string, style: string]> = {
  pending: [
    'Waiting for approval',
    'A moderator will review your application. Uploads will unlock after approval.',
    'wait',
  ],
  approved: [
    'Artist approved',
    'Your artist studio is ready. You can now upload your original music or video.',
    'good',
  ],
  declined: [
    'Please update your application',
    'Read the moderator’s feedback, make changes and submit again.',
    'stop',
  ],
  suspended: [
    'Upload access paused',
    'Contact a content moderator about the feedback below. Your existing recordings have not been deleted.',
    'stop',
  ],
}

export const facts = (all: [name: string, value: unknown][]) =>
  html`<dl class="mu-facts">${all.map(([name, value]) => html`<dt>${name}</dt><dd class="as-written">${value}</dd>`)}</dl>`

export function statusView({ status, artist_name, review_note, genre, role, location, biography }: Artist) {
  const [badge, explanation, style] = STATUS[status]
  return html`
    <div><span class="tag ${style}">${badge}</span></div>
    <h3>${artist_name}</h3>
    <p>${explanation}</p>
    ${review_note ? html`<p class="notice"><span><b>Moderator feedback:</b> ${review_note}</span></p>` : nothing}
    ${facts([
      ['Music', `${genre} · ${role}`],
      ['Location', location],
      ['About you', biography],
    ])}
    <small>Your registration is linked to your Tavro account. No separate password is needed.</small>
    <div class="actions">
      <button class="btn" type="button" data-artist="refresh">Check status</button>
      ${
        status === 'approved'
          ? html`<button class="btn primary" type="button" data-artist="upload">Upload a recording</button>`
          : nothing
      }
      ${
        status === 'pending' || status === 'declined'
          ? html`<button class="btn primary" type="button" data-artist="edit">Update application</button>`
          : nothing
      }
    </div>
  `
}

const STEPS = ['Artist profile', 'Contact details', 'Music & rights', 'Review']

interface Act {
  goTo(step: number): void
  send(event: Event): void
}

export function applicationView({ step, isSaving, problem }: Step, { values, take }: typeof form, act: Act) {
  return html`
    <p>
      ${
        state.isModerator
          ? 'Save the artist details. Your moderator access does not need another approval.'
          : 'Tell us about your music. A moderator must approve your application before you can upload.'
      }
    </p>
    <nav class="stages" aria-label="Artist application steps">
      ${STEPS.map(
        (name, at) => html`<button
          type="button"
          aria-current=${at === step ? 'step' : nothing}
          ?disabled=${isSaving}
          @click=${() => act.goTo(at)}
        >
          ${at + 1}. ${name}
        </button>`,
      )}
    </nav>
    <form class="stack" novalidate @input=${take} @submit=${act.send}>
      ${groups(values, problem).map(
        (group, at) =>
          html`<fieldset id="artistStep${at}" class="stack" ?hidden=${at !== step} ?disabled=${isSaving}>
            ${group}
          </fieldset>`,
      )}
      <fieldset id="artistStep3" class="stack" ?hidden=${step !== 3} ?disabled=${isSaving}>
        <h3>4. Review your application</h3>
        <p>Check your details before sending them to a moderator.</p>
        ${facts([
          ['Artist name', values.artist_name],
          ['Real name', values.legal_name],
          ['Role / genre', `${values.role} · ${values.genre}`],
          ['Location', values.location],
          ['Contact', `${values.email} · ${values.phone}`],
          ['About your music', values.biography],
          ['Sample link', values.portfolio || 'Not supplied'],
        ])}
        ${rights(values)}
      </fieldset>
      ${isSaving ? html`<p class="status" role="status">Sending…</p>` : step === 2 ? nothing : errorLine(problem)}
      <div class="actions">
        ${
          step > 0
            ? html`<button class="btn" type="button" ?disabled=${isSaving} @click=${() => act.goTo(step - 1)}>
                ← Back
              </button>`
            : nothing
        }
        ${
          step < 3
            ? html`<button class="btn primary" type="submit">Next →</button>`
            : html`<button class="btn primary" type="submit" ?disabled=${isSaving}>
                ${state.isModerator ? 'Save artist profile' : 'Send for moderator approval'}
              </button>`
        }
      </div>
    </form>
  `
}

const rights = ({ rights_confirmed }: Application) => html`
  ${tick(
    'rights_confirmed',
    'I own my recordings and lyrics, or have permission to share them. My application details are accurate.',
    rights_confirmed,
    true,
  )}
  <small>
    Application details are used for review, not automatically published. Do not add bank details, passwords or identity
    documents.
  </small>
`

/** The same fields for the artist, and closed for the moderator who reads them. */
const groups = (values: Application, problem = '') => [
  html`<h3>1. Artist details</h3>
    ${field({ name: 'artist_name', id: 'artistName', label: 'Artist / stage name', value: values.artist_name, least: 2, most: 80, required: true })}
    ${field({ name: 'legal_name', id: 'artistLegal', label: 'Full real name', value: values.legal_name, least: 2, most: 120, required: true, autocomplete: 'name' })}
    ${choice({ name: 'role', id: 'artistRole', label: 'Your main role', value: values.role, options: named(ROLES) })}
    ${field({ name: 'genre', id: 'artistGenre', label: 'Music type / genre', value: values.genre, least: 2, most: 80, required: true })}
    ${field({ name: 'location', id: 'artistLocation', label: 'Town / city and country', value: values.location, least: 2, most: 120, required: true })}`,
  html`<h3>2. Contact details</h3>
    <p>Private to you, content moderators and site administrators. Not shown on your recordings.</p>
    ${field({ name: 'email', id: 'artistEmail', label: 'Contact email', type: 'email', value: values.email, least: 5, most: 254, required: true, autocomplete: 'email' })}
    ${field({ name: 'phone', id: 'artistPhone', label: 'Phone number', type: 'tel', value: values.phone, least: 7, most: 40, required: true, autocomplete: 'tel', placeholder: 'Country code and phone number' })}`,
  html`<h3>3. About your work</h3>
    ${field({
      name: 'biography',
      id: 'artistBiography',
      label: 'Biography and music experience',
      value: values.biography,
      lines: 5,
      least: 40,
      most: 1800,
      required: true,
      placeholder:
        'Tell us what you create, your experience and your connection to Arkelo (at least 40 characters).',
    })}
    ${field({
      name: 'portfolio',
      id: 'artistLink',
      label: 'Sample music or artist-page link',
      note: '(optional)',
      type: 'url',
      value: values.portfolio,
      most: 500,
      placeholder: 'https://',
      wrong: problem,
    })}`,
]

/** A whole application, as the moderator reads it. */
export const closedApplication = (artist: Artist) =>
  html`<fieldset class="stack" disabled>${groups(artist)}${rights(artist)}</fieldset>`
