import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { CAT, CATS } from '../../core/backend/vocabulary'
import { face } from '../../core/people/who'
import { state } from '../../core/state'
import { remembered } from '../../lib/remembered'
import { closeGaps, count, figure } from '../../lib/text'
import { fmtDate, fmtHere } from '../../lib/time'
import { attributes } from '../../ui/attributes'
import { draw } from '../../ui/draw'
import { failed } from '../../ui/failed'
import { timeAgo } from '../../ui/time-ago'
import { load, look, page } from './page'
import {
  type Activity,
  actors,
  comparedWith,
  daysOf,
  FILTERS,
  found,
  type Happening,
  isNamed,
  linesOf,
  moderatorAct,
  type Period,
  type Piece,
  sums,
  TILES,
} from './rules'

export function drawActivity(section: HTMLElement): void {
  const activity = page.read.get(page.period)
  draw(
    section,
    html`<div class="view-head">
        <button class="btn plain back" type="button" data-action="back">← All posts</button>
        <h1>Activity</h1>
        <p class="soft">How Tavro Arkelo is doing. Only moderators can see this page.</p>
      </div>
      <div class="ac-bar">
        <div class="tabs" role="tablist" aria-label="Period">${([7, 30] as Period[]).map(
          (period) => html`<button
            type="button"
            role="tab"
            data-action="act-period"
            data-p=${period}
            aria-selected=${page.period === period}
          >
            Last ${period} days
          </button>`,
        )}</div>
        <button class="btn small" type="button" data-action="act-award">Award last month's Ọmọ Tavro now</button>
        <button class="btn small plain" type="button" data-action="act-refresh">Refresh</button>
      </div>
      ${page.failure ? failed(`The activity could not be read: ${page.failure}`, load) : nothing}
      ${activity ? contents(activity) : page.failure ? nothing : html`<p class="card loading">Counting…</p>`}`,
  )
}

/** A key in the search changes the stream alone. */
const contents = (activity: Activity) => html`<div class="ac-page">
  ${guard([activity, state.people, page.period, page.day, page.moderator, page.shownActs], () => summary(activity))}
  <section class="card stack ac-wide"><h2>Everything that happened</h2>${stream(activity)}</section>
</div>`

const summary = (activity: Activity) => html`
  <ul id="actTiles" class="card ac-tiles">${TILES.map(([kind, label]) => {
    const counts = activity.counts[kind] ?? [0, 0]
    return html`<li>
      <small>${label}</small><b>${figure(counts[0])}</b><small>${comparedWith(counts, page.period)}</small>
    </li>`
  })}</ul>
  <section class="card stack ac-wide"><h2>Daily activity</h2>${chart(activity)}</section>
  <section class="card stack"><h2>Most active members</h2>${people(activity)}</section>
  <section class="card stack ac-wide"><h2>Most discussed posts</h2>${discussed(activity)}</section>
  <section class="card stack"><h2>Posts by category</h2>${categories(activity)}</section>
  <section class="card stack">
    <h2>Moderator actions</h2>
    <p class="soft">
      Everything moderators did in this period: who did it, to whom, and exactly when. Automatic actions (such as the word
      filter holding a post) are shown too.
    </p>
    ${acts(activity)}
  </section>`

const none = (text: string) => html`<p class="soft">${text}</p>`

// ---- Day by day

function chart({ days }: Activity) {
  const { period, day: chosen } = page
  const totals = days.map((day) => day[0] + day[1] + day[2])
  const most = Math.max(1, ...totals)
  const starts = daysOf(period).days.map(Number)
  const longName = (day: number) =>
    fmtDate(starts[day]!, { weekday: 'short', day: 'numeric', month: 'short' })
  const shortName = (day: number) =>
    fmtDate(starts[day]!, period === 7 ? { weekday: 'short' } : { day: 'numeric', month: 'short' })
  const all = totals.reduce((sum, total) => sum + total, 0)
  return html`<small class="ac-scale" style="--busiest: ${(totals.indexOf(most) + 0.5) / period}">${count(most, 'action')}</small>
    <div id="actChart" class="ac-chart" role="group" aria-label="Posts, replies and chat messages per day">${totals.map(
      (total, day) => html`<button
        class=${total ? '' : 'ac-none'}
        type="button"
        data-action="act-day"
        data-i=${day}
        aria-label="${longName(day)}: ${total} actions"
        aria-pressed=${day === chosen}
      >
        <span style="height: ${Math.max(1.5, (total / most) * 100)}%"></span>
        <small>${isNamed(day, period) ? shortName(day) : nothing}</small>
      </button>`,
    )}</div>
    <p id="actCaption">${
      chosen === null
        ? `${count(all, 'post, comment or chat message', 'posts, comments and chat messages')} in this period. Tap a bar for that day's details.`
        : html`<b>${longName(chosen)}:</b> ${sums(...days[chosen]!).join(', ')}`
    }</p>`
}

// ---- Who and what

const people = (activity: Activity) =>
  activity.people.length
    ? html`<ul id="actPeople" class="ac-rows">${activity.people.map(
        ({ member, total, posts, comments, chat }) => {
          const did = sums(posts, comments, chat).filter((_, index) => [posts, comments, chat][index])
          return html`<li class="who">
          ${face(member)}
          <div class="who-line"><b>${activity.names[member] ?? 'Member'}</b><b class="push">${figure(total)}</b></div>
          <div class="who-when">${did.join(' · ')}</div>
        </li>`
        },
      )}</ul>`
    : none('No posts, comments or chat in this period yet.')

const discussed = ({ discussed, posts }: Activity) =>
  discussed.length
    ? html`<ul id="actPosts" class="ac-rows">${discussed.map(
        ({ post, comments, likes }) => html`<li>
          <button class="ac-post" type="button" data-action="act-open" data-id=${post}>
            <b>${posts[post]?.[0]}</b>
            <small
              >${categoryName(posts[post]?.[1])} · ${count(comments, 'reply', 'replies')} ·
              ${count(likes, 'like')}</small
            >
          </button>
        </li>`,
      )}</ul>`
    : none('No posts were discussed in this period yet.')

const categoryName = (id = '') => CAT[id]?.name ?? 'Daily Update'

function categories({ categories }: Activity) {
  const most = Math.max(1, ...Object.values(categories).map(Number))
  if (!Object.keys(categories).length) return none('No new posts in this period yet.')
  return html`<ul id="actCats" class="ac-rows">${CATS.map(({ id, name }) => {
    const posts = categories[id] ?? 0
    return html`<li class="ac-cat">
      <span>${name}</span><b>${figure(posts)}</b><meter max=${most} value=${posts}>${posts}</meter>
    </li>`
  })}</ul>`
}

// ---- What moderators did

const actsOf = remembered((events: Happening[]) => ({
  all: events.filter(({ kind }) => kind === 'mods'),
  by: actors(events),
}))

function acts({ events, names }: Activity) {
  const { all, by } = actsOf(events)
  if (!all.length) return none('No moderator actions in this period.')
  const { moderator, shownActs } = page
  const chosen = all.filter((one) => !moderator || (one.by ?? 'auto') === moderator)
  const chip = (key: string, label: string, acts: number) =>
    toggle(`${label} (${figure(acts)})`, key === moderator, { 'data-action': 'act-mod', 'data-k': key })
  return html`<div class="tabs ac-chips" role="group" aria-label="Whose actions">
      ${chip('', 'Everyone', all.length)}${by.map(([key, acts]) =>
        chip(key, key === 'auto' ? 'Automatic' : (names[key] ?? 'Member'), acts),
      )}
    </div>
    <ul id="actMods" class="ac-rows">${chosen.slice(0, shownActs).map((one) => line(one, moderatorAct(one, names)))}</ul>
    ${more(chosen.length - shownActs, 'act-mod-more')}`
}

// ---- Everything

const describe = remembered((activity: Activity) => linesOf(activity, categoryName))
const choose = remembered(found)
const countKinds = remembered((events: Happening[]) =>
  FILTERS.map(([, , kinds]) => events.filter(({ kind }) => kinds.includes(kind)).length),
)

function stream(activity: Activity) {
  const { filter, query, shown, isTyping } = page
  const lines = choose(describe(activity), filter, query)
  const counts = countKinds(activity.events)
  return html`<input
      id="actSearch"
      type="search"
      placeholder="Search a name or word"
      aria-label="Search the activity"
      .value=${query}
      @input=${(event: Event) => look((event.target as HTMLInputElement).value)}
    />
    <div id="actChips" class="tabs ac-chips" role="group" aria-label="What to show">${FILTERS.map(
      ([name, label], index) =>
        toggle(`${label} (${figure(counts[index]!)})`, name === filter, {
          'data-action': 'act-filter',
          'data-f': name,
        }),
    )}</div>
    <ul id="actFeed" class="ac-rows">${repeat(
      lines.slice(0, isTyping ? 12 : shown),
      ({ happening }) => happening,
      ({ happening, sign, pieces }) => line(happening, pieces, sign),
    )}</ul>
    ${
      lines.length
        ? more(lines.length - shown, 'act-more')
        : none(query.trim() ? 'Nothing matches that search in this period.' : 'Nothing in this period yet.')
    }`
}

const toggle = (label: string, isOn: boolean, control: Record<string, string>) =>
  html`<button type="button" aria-pressed=${isOn} ${attributes(control)}>${label}</button>`

const more = (left: number, action: string) =>
  left > 0
    ? html`<div><button class="btn" type="button" data-action=${action}>Show more (${figure(left)} left)</button></div>`
    : nothing

const line = ({ by, at }: Happening, pieces: Piece[], sign?: string) => html`<li class="who">
  ${by ? face(by, true) : html`<span class="avatar s ac-gear" aria-hidden="true">⚙</span>`}
  <div>
    ${sign ? html`<span aria-hidden="true">${sign} </span>` : nothing}${pieces.map(show)}
    <div class="who-when">${fmtHere(at, { year: 'numeric' })} · ${timeAgo(at)}</div>
  </div>
</li>`

function show(piece: Piece) {
  if (typeof piece === 'string') return piece
  if ('bold' in piece) return html`<b>${piece.bold}</b>`
  if ('post' in piece)
    return html`<a href="#post-${piece.post}" data-action="act-open" data-id=${piece.post}>${piece.title}</a>`
  if ('live' in piece)
    return html`<a href="#live-${piece.live}" data-action="live-open" data-id=${piece.live}>${piece.title}</a>`
  return 'tag' in piece
    ? html`<span class="tag">${piece.tag}</span>`
    : html`<blockquote class="ac-quote">${closeGaps(piece.below)}</blockquote>`
}
