import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { localToday } from '../../lib/time'
import { INTERESTS } from '../backend/vocabulary'
import { type Details, DIAL_CODES, publicName, QUARTERS } from './details'

interface Form {
  details: Details
  /** What keeps the form from being saved, said at its field. */
  problem: { field?: keyof Details; message: string } | null
  /** Makes the listener that takes over what is typed or chosen. */
  take(field: keyof Details): (event: Event) => void
  takeInterest(event: Event): void
}

/** Everything that a member tells about themselves, from the name to the consent. */
export function registrationFields({ details, problem, take, takeInterest }: Form) {
  const invalid = (field: keyof Details) => (field === problem?.field ? 'true' : nothing)
  const refusal = (field: keyof Details) =>
    field === problem?.field
      ? html`<p id="reg-wrong" class="err-line" role="alert">${problem.message}</p>`
      : nothing

  const textField = (
    field: keyof Details,
    id: string,
    label: string,
    more: { max: number; hint?: string; auto?: string },
  ) =>
    html`<div class="field">
      <label for=${id}>${label}</label>
      <input
        id=${id}
        maxlength=${more.max}
        placeholder=${more.hint ?? nothing}
        autocomplete=${(more.auto ?? 'off') as 'off'}
        aria-invalid=${invalid(field)}
        aria-describedby="reg-wrong"
        .value=${live(details[field] as string)}
        @input=${take(field)}
      />
      ${refusal(field)}
    </div>`

  const select = (
    field: keyof Details,
    id: string,
    options: [value: string, label: string][],
    label?: string,
  ) =>
    html`<select id=${id} aria-label=${label ?? nothing} aria-invalid=${invalid(field)} @change=${take(field)}>
      ${options.map(([value, name]) => html`<option value=${value} ?selected=${details[field] === value}>${name}</option>`)}
    </select>`

  return html`<div class="pair">
      ${textField('first', 'reg-first', 'First name', { max: 30, hint: 'Your real first name', auto: 'given-name' })}
      ${textField('surname', 'reg-surname', 'Surname', { max: 40, auto: 'family-name' })}
    </div>
    ${
      details.first.trim() && details.surname.trim()
        ? html`<p id="reg-preview" class="well">Members will see you as “${publicName(details.first, details.surname)}”.</p>`
        : nothing
    }
    <div class="field">
      <label for="reg-dob">Date of birth</label>
      <input
        id="reg-dob"
        type="date"
        max=${localToday()}
        autocomplete="bday"
        aria-invalid=${invalid('dob')}
        aria-describedby="reg-wrong"
        .value=${live(details.dob)}
        @input=${take('dob')}
      />
      ${refusal('dob')}
      <small>You must be 13 or older to join.</small>
    </div>
    <fieldset class="field">
      <legend class="label">Phone number (required · private)</legend>
      <div class="pair">
        ${select(
          'dial',
          'reg-dial-code',
          [
            ...DIAL_CODES.map(([code, name]): [string, string] => [code, `${name} ${code}`]),
            ['custom', 'Other country · enter full + number'],
          ],
          'Country code',
        )}
        <input
          id="reg-phone"
          type="tel"
          aria-label="Phone number"
          autocomplete="tel"
          maxlength="30"
          placeholder="Local number, or full +country code number"
          aria-invalid=${invalid('phone')}
          aria-describedby="reg-wrong"
          .value=${live(details.phone)}
          @input=${take('phone')}
        />
      </div>
      ${refusal('phone')}
      <small
        >Numbers from every country are welcome. Choose a code, or type the full number with its country code, such as +49
        151 2345 6789. Your phone stays private.</small
      >
    </fieldset>
    <div class="pair">
      <div class="field">
        <label for="reg-account-type">Account type</label>
        ${select('accountType', 'reg-account-type', [
          ['member', 'Personal member'],
          ['business', 'Business owner / trader'],
        ])}
      </div>
      ${textField('businessName', 'reg-business-name', 'Business / trading name (if any)', {
        max: 100,
        hint: 'Your shop, farm or trading name',
        auto: 'organization',
      })}
    </div>
    <small
      >Business owners are welcome. You can sell goods and cocoa in Buy&Sell. Your private phone is not automatically
      published.</small
    >
    <div class="field">
      <label for="reg-celebration-gender">Gender (optional, private)</label>
      ${select('gender', 'reg-celebration-gender', [
        ['not_said', 'Prefer not to say'],
        ['woman', 'Woman'],
        ['man', 'Man'],
      ])}
      <small>Used only for your automatic photo/video celebration. It is not shown on your posts.</small>
    </div>
    <div class="field">
      <label for="reg-quarter">Quarter or community</label>
      ${select('quarter', 'reg-quarter', [
        ['', 'Select…'],
        ...QUARTERS.map((quarter): [string, string] => [quarter, quarter]),
        ['other', 'Other…'],
      ])}
      ${refusal('quarter')}
    </div>
    ${
      details.quarter === 'other'
        ? textField('otherQuarter', 'reg-quarter-other', 'Your quarter or community', {
            max: 60,
            hint: 'Type it here',
          })
        : nothing
    }
    <fieldset class="field">
      <legend class="label">Interests (pick any)</legend>
      <div class="choices">
        ${INTERESTS.map(
          (interest, index) =>
            html`<label
              ><input
                id="reg-int-${index}"
                type="checkbox"
                value=${interest}
                .checked=${live(details.interests.includes(interest))}
                @change=${takeInterest}
              />${interest}</label
            >`,
        )}
      </div>
    </fieldset>
    <label class="tick"
      ><input
        id="reg-rules"
        type="checkbox"
        aria-invalid=${invalid('rules')}
        .checked=${live(details.rules)}
        @change=${take('rules')}
      /><span
        >I have read and agree to the <a href="#rules" data-action="rules">Community rules</a> and the
        <a href="#privacy" data-action="privacy">Privacy policy</a>.</span
      ></label
    >
    ${refusal('rules')}
    <small
      >Your surname, date of birth and phone number are seen only by moderators. Your first name, surname initial, quarter
      and interests are public. If you're under 18, your quarter is never shown publicly.</small
    >`
}
