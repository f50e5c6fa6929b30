/*
 * Draws the network page, either as a searchable list of introductions or as the form for joining.
 * Both read the shared `network` record, and the search controls write back through `searchFor`,
 * which redraws. The answers of the form live apart, in `written`; `publish` makes a draft of them
 * and hands it to the composer. The list is read from posts, so a new introduction appears there
 * once its post is published, not when the form is sent.
 */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { isMine, nameOf, person } from '../../core/people/people'
import { isMeKnown, profileComplete } from '../../core/people/rights'
import { closeGaps } from '../../lib/text'
import { SECOND } from '../../lib/time'
import { draw } from '../../ui/draw'
import { choice, field, named } from '../../ui/field'
import { handOver } from '../post-form'
import { countText, ifNone, numberOf, searching } from '../tagged-posts'
import { change, network, people, searchFor, written } from './record'
import { fits, type Introduction, PROFESSIONS, postOf, ROLES, type Role, TAG } from './rules'

/**
 * The flag alone does not open the form. Without a complete profile the network page is drawn even
 * while `joining` is set.
 */
export function drawNetwork(section: HTMLElement): void {
  draw(
    section,
    html`<div class="stack">${network.joining && profileComplete() ? joinPage() : networkPage()}</div>`,
  )
}

/**
 * Heading and filters are drawn for everybody, and just the results depend on the member: a
 * complete profile gets the list, a known member without one is asked to sign in, and until the
 * member is known it says loading. The role options use the keys of `ROLES`, which is what makes
 * the cast to `Role` hold; a new role needs an option here as well.
 */
const networkPage = () => html`
  <div class="view-head pn-head">
    <button class="btn plain back" type="button" data-action="home">← Home</button>
    <h1>Arkelo Professional Network</h1>
    <p>
      Meet people who can guide your next step. Connect with doctors, engineers, lawyers, IT professionals, teachers and
      entrepreneurs.
    </p>
    <div>
      <button class="btn small" type="button" data-pn-find>Find a professional</button>
      <button class="btn small primary" type="button" data-pn-join>Join the network</button>
    </div>
  </div>
  <p class="status" role="status">${network.status}</p>
  <div class="card find-by">
    ${choice({
      name: 'pnRole',
      label: 'Show me',
      value: network.search.role,
      options: [
        ['mentor', 'Professionals & mentors'],
        ['graduate', 'Graduates seeking guidance'],
      ],
      chosen: (role) => searchFor({ role: role as Role }),
    })}
    ${choice({
      name: 'pnProfession',
      label: 'Profession',
      value: network.search.profession,
      options: [['', 'All professions'], ...named(PROFESSIONS)],
      chosen: (profession) => searchFor({ profession }),
    })}
    ${field({
      name: 'pnSearch',
      type: 'search',
      label: 'Search',
      value: network.search.text,
      placeholder: 'Name, skill or location',
      typed: (text) => searchFor({ text }),
    })}
  </div>
  <div id="pnResults" class="stack">${profileComplete() ? results() : isMeKnown() ? signInFirst : loading}</div>
  <p class="soft">
    Choose someone, read their introduction and request a private chat. The other member decides whether to accept. For jobs,
    training and scholarships,
    <span class="pn-way">visit <button class="btn plain" type="button" data-action="learn">Learn</button>.</span>
  </p>`

/**
 * A finished template and not a function, like `signInFirst` below, since nothing in it varies
 * between two draws.
 */
const loading = html`<p class="loading">Loading…</p>`
const signInFirst = html`<div class="card stack">
  <p>Sign in to meet professionals and graduates in the network.</p>
  <div><button class="btn primary" type="button" data-pn-signin>Sign in</button></div>
</div>`

const find = searching(fits)

/**
 * The counted word follows the role being searched: one hit among mentors reads "1 professional
 * found", none among graduates "0 graduates found".
 */
function results() {
  const found = find(people(), network.search)
  const who = network.search.role === 'mentor' ? 'professional' : 'graduate'
  // `repeat` needs a different key for each card. The author id can serve because `people` holds
  // each author once; with two introductions by one author the keys would clash.
  return html`<p class="status" role="status">${countText(numberOf(TAG, found.length, true), who, ' found')}</p>
    ${
      found.length
        ? html`<div class="pn-people">${repeat(found, ({ authorId }) => authorId, card)}</div>`
        : ifNone(
            TAG,
            html`<p class="empty small">
              No introductions here yet. Join the network to help it grow, or try another profession.
            </p>`,
            nothing,
            true,
          )
    }`
}

/**
 * The button for a chat follows the role of the card's author: a mentor is asked for mentorship, a
 * graduate is offered guidance. Members get no such button on their own card, and there the last
 * button reads "My introduction". Name and picture are looked up by author id at each draw and are
 * not part of the introduction.
 */
const card = ({ id, authorId, role, profession, location, experience, about }: Introduction) => html`
  <article class="card">
    <div class="pn-who">
      <img class="avatar" src=${person(authorId).avatarUrl} alt="" />
      <div>
        <h2 class="title">${nameOf(authorId)}</h2>
        <p>${profession}${location ? ` · ${location}` : ''}</p>
        ${experience ? html`<p class="soft">${experience}</p>` : nothing}
      </div>
    </div>
    <p class="as-written">${closeGaps(about)}</p>
    <div class="pn-acts">
      ${
        isMine(authorId)
          ? nothing
          : html`<button class="btn small" type="button" data-pn-chat=${authorId}
              >${role === 'mentor' ? 'Request mentorship' : 'Offer guidance'}</button
            >`
      }
      <button class="btn plain small" type="button" data-member-profile=${authorId}>View profile</button>
      <button class="btn plain small" type="button" data-open=${id}>${isMine(authorId) ? 'My introduction' : 'Read introduction'}</button>
    </div>
  </article>`

// ---- Joining

async function publish(event: Event): Promise<void> {
  // Must come before the first `await`, or the browser would submit the form itself and load a new
  // page.
  event.preventDefault()
  // An empty answer means that the composer has taken the draft; anything else is the reason to
  // show.
  const problem = await handOver(postOf(written.values), UNFINISHED)
  // `joining` stays set and `written` is untouched, so the form remains open with its answers and
  // shows the reason in its alert line.
  if (problem) return change({ status: problem })
  // Not before the draft has been taken, since a refusal would otherwise cost the member the whole
  // text.
  written.forget()
  // Closing the form and setting the message in one call needs a single redraw. The timer that
  // follows compares the status with `READY` first, so a newer message is not wiped by an older
  // timer.
  change({ joining: false, status: READY })
  // Whoever closes the post without publishing it must not take it for done.
  setTimeout(() => network.status === READY && change({ status: '' }), 3 * SECOND)
}
/**
 * Given to `handOver` as the answer for a composer that still holds another post.
 */
const UNFINISHED =
  'Finish your current post first, then return here. Your introduction has not been published.'
/**
 * Both the message and the mark by which the timer knows it, so no other status should use the
 * same words.
 */
const READY = 'Your introduction is ready. Review it and tap Publish post to join the network.'

/**
 * The form has one input listener, `written.take`, for all its fields, and each field's `name` is
 * the key of its value in `NEW`. A renamed field would no longer match the value that `postOf`
 * reads. The ids are separate from the names; `join` moves the focus by `pnNewRole`. The alert
 * line shows `network.status`, the same field that carries the ready message on the network page,
 * which is why cancelling clears it.
 */
function joinPage() {
  const { role, profession, location, experience, intro } = written.values
  return html`<div class="view-head">
      <button class="btn plain back" type="button" data-pn-cancel>← Back to network</button>
    </div>
    <form id="pnJoinForm" class="panel" @input=${written.take} @submit=${publish}>
      <div>
        <h1>Join the network</h1>
        <p>
          Introduce yourself. Your introduction will be shared as a community post and listed here. You can edit or delete
          your own post later.
        </p>
      </div>
      <div class="pair">
      ${choice({
        name: 'role',
        id: 'pnNewRole',
        label: 'I am joining as',
        value: role,
        options: named(Object.values(ROLES)),
      })}
      ${choice({
        name: 'profession',
        id: 'pnNewProfession',
        label: 'My profession or field of interest',
        value: profession,
        options: named(PROFESSIONS),
      })}
      ${field({
        name: 'location',
        id: 'pnLocation',
        label: 'City or country (optional)',
        value: location,
        most: 80,
        placeholder: 'For example: Arkelo or London',
      })}
      ${field({
        name: 'experience',
        id: 'pnExperience',
        label: 'Experience or qualification (optional)',
        value: experience,
        most: 100,
        placeholder: 'For example: Teacher with 5 years’ experience',
      })}
      </div>
      ${field({
        name: 'intro',
        id: 'pnIntro',
        label: 'How can you help, or what help do you need?',
        value: intro,
        lines: 5,
        most: 900,
        required: true,
        placeholder: 'Tell us about yourself and the guidance you can offer or need.',
      })}
      <p class="soft">
        Leave out phone numbers and emails. Use private chat to connect. Professional details are supplied by members.
      </p>
      <p id="pnFormStatus" class="err-line" role="alert">${network.status}</p>
      <div class="actions">
        <button class="btn" type="button" data-pn-cancel>Cancel</button>
        <button class="btn primary" type="submit">Review and publish introduction</button>
      </div>
    </form>`
}
