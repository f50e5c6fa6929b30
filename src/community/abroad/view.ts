import { html, nothing } from 'lit-html'
import { draw } from '../../ui/draw'
import { outcome } from '../../ui/outcome'
import { isAtEnd, toEnd } from '../../ui/scroll'
import { way } from '../../ui/way'
import { activities, board, ideas } from './board'
import { circles } from './circles'
import { introduction } from './introduction'
import { people, skills } from './people'
import { hub, type Tab } from './record'

const TABS: Partial<Record<Tab, string>> = {
  overview: 'Start',
  people: 'People',
  circles: 'Groups',
  community: 'Messages',
}

const PAGES: Record<Tab, () => unknown> = {
  overview,
  people,
  circles,
  community: board,
  skills,
  connect: activities,
  pilot: ideas,
}

export function drawHub(section: HTMLElement): void {
  const messages = () => section.querySelector<HTMLElement>('#haMessages')
  const readsOn = !isAtEnd(messages(), 90)
  draw(
    section,
    html`<div class="stack">${
      hub.form
        ? html`<section id="haProfilePanel" class="panel" aria-label="My introduction">${introduction(hub.form)}</section>`
        : html`${head()}${PAGES[hub.tab]()}`
    }</div>`,
  )
  if (!readsOn) toEnd(messages())
}

const head = () => html`
  <div class="view-head slim-head ${hub.tab === 'overview' ? 'hills on-sky edge ha-hero' : ''}">
    <button class="btn plain back" type="button" data-action="home">← Home</button>
    <h1 id="haTitle" tabindex="-1">Home & Abroad</h1>
    <p>Connect with Arkelo people, wherever you live.</p>
    <div>
      <button id="haIntroduce" class="btn" type="button" data-ha="introduce"
        >${hub.mine?.enabled ? 'Edit my introduction' : 'Introduce myself'}</button
      >
    </div>
  </div>
  ${
    hub.tab === 'overview'
      ? nothing
      : html`<div class="tabs" role="group" aria-label="Home & Abroad">
          ${Object.entries(TABS).map(
            ([tab, name]) =>
              html`<button type="button" data-ha-tab=${tab} aria-pressed=${tab === selected()}>${name}</button>`,
          )}
        </div>`
  }
  ${outcome(hub.status || hub.error, !hub.status, 'haStatus')}`

const selected = () => (hub.tab in TABS ? hub.tab : 'overview')

function overview() {
  return html`<h2>What would you like to do?</h2>
    <div class="ways ha-ways">
      <button class="way" type="button" data-ha-tab="people"
        >${way('members', 'Meet people', 'See members in Arkelo and abroad.')}</button
      >
      <button class="way" type="button" data-ha-tab="circles"
        >${way('chat', 'Join a group', 'Choose a topic and chat with others.')}</button
      >
      <button class="way" type="button" data-ha-tab="community"
        >${way('send', 'Share a message', 'Ask for help, share a story or plan a visit.')}</button
      >
    </div>
    <p class="soft">Start with one choice. Introduce yourself when you are ready to join in.</p>
    <details>
      <summary>More things to do</summary>
      <div class="row-of">
        <button class="btn" type="button" data-ha-tab="skills">Learn or share a skill</button>
        <button class="btn" type="button" data-ha-tab="connect">Games & live talks</button>
        <button class="btn" type="button" data-action="market">Buy from local traders</button>
      </div>
    </details>`
}
