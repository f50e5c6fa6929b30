import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { count } from '../../lib/text'
import { fmtDate } from '../../lib/time'
import { choice, field } from '../../ui/field'
import { outside } from '../outside'
import { programmes, total, want, wanted } from './directory'
import {
  FIRST_CHECK,
  grouped,
  leftOut,
  type Mode,
  matching,
  type Opportunity,
  type Status,
  statusOf,
  type Wanted,
} from './rules'

/** An official site that belongs to no programme. */
export interface Resource {
  id: string
  type: string
  name: string
  url: string
  text: string
}

const REGIONS = [
  ['all', 'All opportunities', 'All locations'],
  ['ondo', 'Ondo State', 'Ondo State'],
  ['national', 'Across Nigeria', 'Nationwide'],
] as const

const SECTIONS = [
  ['all', 'All sections'],
  ['Skills', 'Skills & training'],
  ['Jobs', 'Jobs'],
  ['Admissions', 'Admissions'],
  ['Student funding', 'Scholarships'],
  ['Business', 'Business support'],
  ['Household support', 'Household support'],
] as const

const CATEGORIES = [
  ...['Admissions', 'Skills', 'Digital skills', 'Practical skills', 'Student funding', 'Jobs', 'Business'],
  ...['Household support', 'Providers'],
].map((one) => [one, one] as const)

const MODES: [Mode, string][] = [
  ['current', 'Current & intake checks'],
  ['open', 'Open & ongoing only'],
  ['all', 'All programmes'],
  ['saved', 'My saved links'],
  ['closed', 'Closed / next-cycle watch'],
]

export function drawDirectory(saved: string[], resources: Resource[], said: string) {
  const all = programmes()
  const found = matching(all, wanted, saved)
  const outdated = leftOut(all, wanted, saved)
  return html`<div class="ln-lead">
      <p class="kicker">FOR ARKELO STUDENTS &amp; YOUTH</p>
      <h2>Find an opportunity</h2>
      <p>
        Learn a skill, find work or support your studies and business. Start with an option below, check its rules and apply on
        the official website.
      </p>
      <p class="op-note">
        Selected Nigerian updates checked 3 December 2026. Each listing keeps its own check date. Choose a section, read who
        can apply, then visit the official website.
      </p>
    </div>
    <div class="card op-find">
      <div class="tabs" role="group" aria-label="Choose a location">
        ${REGIONS.map(
          ([region, label]) =>
            html`<button type="button" data-opp-scope=${region} aria-pressed=${wanted.region === region}>
              ${label}
            </button>`,
        )}
      </div>
      <div class="tabs" role="group" aria-label="Choose what you need">
        ${SECTIONS.map(
          ([section, label]) =>
            html`<button
              type="button"
              data-opp-category=${section}
              aria-pressed=${wanted.section === section}
            >
              ${label}
            </button>`,
        )}
      </div>
      <div class="op-words">
        ${field({
          name: 'search',
          id: 'federalSearch',
          label: 'Search',
          value: wanted.words,
          type: 'search',
          placeholder: 'Try cocoa, scholarship, skills or jobs',
          typed: (words) => want({ words }),
        })}
        ${filters()}
      </div>
    </div>
    <p id="federalCount" class="soft" role="status">${`${found.length} of ${total()} programmes and official platforms`}</p>
    ${
      outdated.length
        ? html`<p class="soft">
            Left out until a fresh source check: ${count(outdated.length, 'listing')}.
            <button class="btn plain small" type="button" @click=${() => want({ mode: 'current' })}>Show anyway</button>
          </p>`
        : nothing
    }
    <div id="federalResults" class="op-results">${results(found, saved)}</div>
    ${advice}
    <details class="card ln-fold">
      <summary>General education &amp; admission resources</summary>
      <div class="stack">
        ${resources
          // The directory lists a programme with the same id.
          .filter(({ id }) => !all.some((one) => one.id === id))
          .map((one) => resource(one, saved.includes(one.id)))}
      </div>
    </details>
    <p id="learnStatus" class="status" role="status">${said}</p>`
}

const filters = () => html`<details>
  <summary>More filters</summary>
  <div class="find-by">
    ${choice({
      name: 'region',
      id: 'opportunityRegion',
      label: 'Location',
      value: wanted.region,
      options: REGIONS.map(([region, , label]) => [region, label] as const),
      chosen: (region) => want({ region: region as Wanted['region'] }),
    })}
    ${choice({
      name: 'category',
      id: 'federalCategory',
      label: 'Category',
      value: wanted.section,
      options: [['all', 'All categories'], ...CATEGORIES],
      chosen: (section) => want({ section }),
    })}
    ${choice({
      name: 'mode',
      id: 'federalMode',
      label: 'Show',
      value: wanted.mode,
      options: MODES,
      chosen: (mode) => want({ mode: mode as Mode }),
    })}
  </div>
</details>`

const advice = html`<details class="card ln-fold">
  <summary>Before you apply</summary>
  <div class="stack">
    <p>
      Use the provider’s website for applications and identity checks. Tavro does not collect NIN, BVN or application documents.
      Free training is labelled; loans must be repaid. Selection, grants and employment are never guaranteed.
    </p>
    <p>
      This is an edited directory, not an exhaustive government register or a live eligibility decision. “Confirm intake” means
      an active application window could not be verified. Dates and rules can change; read the official notice. Listings need a
      fresh review after 30 days and dated calls stop showing as open when their deadline passes.
    </p>
    <p>${outside('https://fmyd.gov.ng/', 'More official youth announcements')}</p>
  </div>
</details>`

const resource = (
  { id, type, name, url, text }: Resource,
  isSaved: boolean,
) => html`<section class="well stack">
  <div>
    <small>${type} · Official directory</small>
    <h3>${name}</h3>
    <p>${text}</p>
  </div>
  <div class="row-of">
    ${outside(url, 'Visit official website', 'btn small')}
    <button class="btn small" type="button" data-resource-save=${id} aria-pressed=${isSaved}>
      ${isSaved ? '✓ Saved' : 'Save link'}
    </button>
  </div>
</section>`

// ---- What was found

function results(found: Opportunity[], saved: string[]) {
  if (!found.length) {
    return html`<p class="empty small">
      No opportunities match this selection. Try another section or location.
    </p>`
  }
  const isWhole = wanted.section === 'all'
  return repeat(
    grouped(found),
    ([name]) => `${name} ${isWhole}`,
    ([name, list]) => {
      const options = count(list.length, 'option')
      const cards = html`<div class="op-cards">
        ${repeat(
          list,
          ({ id }) => id,
          (one) => {
            const status = statusOf(one)
            const isSaved = saved.includes(one.id)
            return guard([one, status, isSaved], () => card(one, status, isSaved))
          },
        )}
      </div>`
      return isWhole
        ? html`<details class="op-group">
            <summary><span>${name}</span> <small>${options}</small></summary>
            ${cards}
          </details>`
        : html`<section class="stack">
            <h2>${name} · ${options}</h2>
            ${cards}
          </section>`
    },
  )
}

const LABELS: Record<Status, string> = {
  info: 'Information · no applications',
  open: 'Applications open',
  rolling: 'Ongoing platform',
  check: 'Confirm intake',
  closed: 'Closed · watch next cycle',
  review: 'Needs a fresh source check',
}
const COLOURS: Partial<Record<Status, string>> = { open: 'good', rolling: 'good', closed: 'op-closed' }

const WAYS: Partial<Record<Status, string>> = { open: 'View & apply', rolling: 'Open official platform' }

function card(one: Opportunity, status: Status, isSaved: boolean) {
  const { id, category, name, agency, benefit, date, who, steps, checklist, note, extraSource } = one
  return html`<article class="card op-card">
    <div class="row-of">
      <small>${category}</small>
      <span class="tag ${COLOURS[status] ?? ''}">${LABELS[status]}</span>
    </div>
    <h3>${name}</h3>
    <p class="soft">${agency}</p>
    <p>${benefit}</p>
    <p>
      <b>${status === 'closed' ? 'Window:' : 'When:'}</b> ${date}${
        status === 'review' ? ' · recheck before relying on this listing' : ''
      }
    </p>
    ${
      // Staff may leave all of it out.
      who || steps || note
        ? html`<details>
              <summary>${one.support ? 'Who qualifies & payment help' : 'Who can apply & how'}</summary>
              <div class="stack">
                ${who ? html`<p><b>Who:</b> ${who}</p>` : nothing}
                ${steps ? html`<p><b>How:</b> ${steps}</p>` : nothing}
                ${checklist ? html`<ol>${checklist.map((step) => html`<li>${step}</li>`)}</ol>` : nothing}
                <p>${note}</p>
              </div>
            </details>`
        : nothing
    }
    <div class="row-of">
      ${outside(one.url, one.actionLabel ?? WAYS[status] ?? 'Check official details', 'btn small')}
      <button
        class="btn small ${isSaved ? 'pressed' : ''}"
        type="button"
        data-resource-save=${id}
        aria-label=${`${isSaved ? 'Unsave' : 'Save'} ${name}`}
      >
        ${isSaved ? '✓ Saved' : 'Save'}
      </button>
    </div>
    <p class="soft">
      Checked ${checkedOn(one)} · ${outside(one.source, 'Official source')}${
        extraSource ? html` · ${outside(extraSource, one.extraSourceLabel ?? 'Second source')}` : nothing
      }
    </p>
  </article>`
}

/** What staff have checked shows the date as they gave it. */
const checkedOn = ({ id, checked }: Opportunity) =>
  checked && id.startsWith('staff-')
    ? checked
    : fmtDate(Date.parse(`${checked ?? FIRST_CHECK}T12:00:00Z`), undefined, 'en-GB')
