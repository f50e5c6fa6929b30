import './games.css'
import { html } from 'lit-html'
import type { Feature } from '../core/features/feature'
import { advice, findAdvice, remedy } from '../core/page/not-loaded'
import { beforeReload } from '../ui/before-reload'
import { byId, draw, show } from '../ui/draw'
import { expose } from '../ui/expose'
import { keep } from '../ui/storage'
import { memberId, TavroGameAccess } from './shared/access'
import { bringUpGame } from './shared/section'

interface Game {
  label: string
  section: string
  name: string
  /** The game's own code, fetched when a member first chooses it. */
  load: () => Promise<unknown>
}

const GAMES: Record<string, Game> = {
  word: {
    label: 'Word search',
    section: 'arkeloWordGame',
    name: 'Arkelo word-search game',
    load: () => import('./word-search/word-search'),
  },
  ludo: {
    label: 'Arkelo Ludo',
    section: 'arkeloLudo',
    name: 'Arkelo Ludo game',
    load: () => import('./ludo/ludo'),
  },
  whot: {
    label: 'Arkelo Whot',
    section: 'arkeloWhot',
    name: 'Arkelo Whot game',
    load: () => import('./whot/whot'),
  },
  ayo: {
    label: 'Ayò Ọlọ́pọ́n',
    section: 'arkeloAyo',
    name: 'Ayò Ọlọ́pọ́n · Arkelo seed game',
    load: () => import('./ayo/ayo'),
  },
  sweet: {
    label: 'Rovor Ozadu',
    section: 'arkeloSweetMatch',
    name: 'Arkelo Rovor Ozadu game',
    load: () => import('./match3/match3'),
  },
  hills: {
    label: 'Vezer Uzidudave',
    section: 'arkeloHillsAdventure',
    name: 'The Hills of Arkelo · The Path Home story adventure',
    // Two games under one name: the rescue of the farmers (`expedition/`) comes first, and its lobby leads on to the run over
    // the hills (`hills/`).
    load: () => import('./expedition/expedition').then(() => import('./hills/hills')),
  },
}

const pictures = import.meta.glob<string>('./pictures/*.svg', {
  eager: true,
  import: 'default',
  query: '?no-inline',
})

/** The game on the table, for a phone that loads the page anew by itself. */
const KEY = 'tavro-game-chosen'

let chosen = ''
let before = beforeReload(KEY)
let lastMember = memberId()
let failed = ''

/** The games page inside the list view: six games, one of them on screen. */
export const TavroGames = {
  /** Shows or leaves the games page. Leaving forgets the choice; each game keeps its own state. */
  renderVisibility(visible: boolean) {
    TavroGameAccess.sync(visible)
    if (!visible || memberId() !== lastMember) putAway()
    lastMember = memberId()
    show('gamesView', visible)
    show(byId('gamesWelcome'), visible && !chosen && TavroGameAccess.allowed())
    for (const [key, game] of Object.entries(GAMES)) show(byId(game.section), visible && key === chosen)
    draw('gamesHub', choices())
    draw('gamesNote', failed ? fetchFailed() : '')
    if (chosen === 'ludo') window.TavroLudo?.render()
    if (visible && before) choose(before)
  },
}

function putAway() {
  if (chosen) keep(KEY, null, 'tab')
  chosen = failed = ''
}

function choose(key: string) {
  if (!TavroGameAccess.allowed() || !GAMES[key]) return
  const game = GAMES[key]
  const isAgain = failed === key
  chosen = key
  failed = ''
  before = null
  keep(KEY, key, 'tab')
  TavroGames.renderVisibility(true)
  dispatchEvent(new CustomEvent('tavro-game-chosen', { detail: key }))
  // At the first visit the section is still empty, and the page too short to bring it up.
  const bringUp = () => chosen === key && bringUpGame(byId(game.section))
  bringUp()
  game.load().then(bringUp, async () => {
    // Some browsers never ask again for code that once did not come.
    if (isAgain && navigator.onLine) return location.reload()
    await findAdvice()
    failed = key
    if (chosen === key) TavroGames.renderVisibility(true)
  })
}

const choices = () =>
  Object.entries(GAMES).map(
    ([key, { label }]) => html`
      <button type="button" data-game=${key} aria-pressed=${String(key === chosen)}>
        <img src=${pictures[`./pictures/${key}.svg`]} alt="" width="160" height="100" loading="lazy"><span>${label}</span>
      </button>`,
  )

const fetchFailed = () => html`
  <div class="fail">
    <p>${GAMES[failed]!.label} could not be loaded. ${advice()}</p>
    <button class="btn" type="button" data-game=${failed}>${remedy()}</button>
  </div>`

const page = html`
  <section id="gamesSignIn" class="panel read" aria-label="Sign in required to play" hidden>
    <p class="kicker">TAVRO MEMBERS</p>
    <h2>Sign in to play</h2>
    <p>
      Join your community for Arkelo Word Search, Ludo, Whot, Ayò Ọlọ́pọ́n, Rovor Ozadu and Vezer Uzidudave. Sign in
      before starting a game or joining a room.
    </p>
    <div class="actions"><button class="btn primary" type="button" data-action="sign-in">Sign in to play</button></div>
  </section>
  <h1 class="sr">Games</h1>
  <div id="gamesHub" class="gh-hub" role="navigation" aria-label="Choose a game"></div>
  <div id="gamesPlaces" class="stack">
    <section id="gamesWelcome" class="gh-welcome" aria-label="Choose your game" hidden>
      <p class="kicker">TAVRO PLAY</p>
      <h2>A little adventure from home.</h2>
      <p>Choose Word search, Ludo, Whot, Ayò Ọlọ́pọ́n, Rovor Ozadu or Vezer Uzidudave above.</p>
    </section>
    <div id="gamesNote"></div>
    ${Object.values(GAMES).map(({ section, name }) => html`<section id=${section} aria-label=${name} hidden></section>`)}
  </div>`

expose('TavroGames', TavroGames)

export default {
  draw: {
    games(section) {
      draw(section, page)
      TavroGames.renderVisibility(true)
    },
  },
  leave: { games: () => TavroGames.renderVisibility(false) },
  back() {
    // A game that fills the screen is left before the games are.
    const exit = document.querySelector<HTMLElement>(
      '#gamesPlaces > .full-screen :is([data-arsm="exit"], [data-aha="exit"], [data-back])',
    )
    exit?.click()
    return exit !== null
  },
  taps: { 'data-game': choose },
} satisfies Feature

declare global {
  interface Window {
    TavroGames?: typeof TavroGames
  }
  interface WindowEventMap {
    /** A member has chosen a game of the hub; the detail is its `data-game`. */
    'tavro-game-chosen': CustomEvent<string>
  }
}
