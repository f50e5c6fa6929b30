import './whot.css'
import { html, nothing } from 'lit-html'
import { unforeseen } from '../../lib/random'
import { expose } from '../../ui/expose'
import { poll } from '../../ui/poll'
import { savedGame } from '../../ui/saved-game'
import { keep, recall } from '../../ui/storage'
import { mayPlayOnline, memberId, TavroGameAccess } from '../shared/access'
import { bringUpGame, onShown } from '../shared/section'
import { faceUp, handCard } from './card'
import { cfgBtn, cfgPanel, cfgSummary, getCfg, pressedHouseRules } from './house-rules'
import { rules } from './how-to-play'
import { TavroWhotOnline } from './online'
import {
  action,
  BOT_NAMES,
  botCount,
  botMove,
  type Card,
  canPlay,
  cleanCfg,
  DEFAULT_CFG,
  deck,
  type Round,
  type Table as Rules,
  SHAPES,
  score,
  start,
} from './rules'
import { reopened } from './saved'
import { type Table, table, title, welcome } from './solo'
import { soundBtn, TavroWhotFX } from './sounds'
import { drawSection, section } from './table'

/**
 * The Whot section: a round against the computer, kept on this device, or the online room while one is open.
 */
export const TavroWhotUI = {
  render,
  /** One card as markup: a picture, or a button of the hand that `playState` allows or not. */
  card: (card: Card, interactive: boolean, index = 0, playState: Rules | null = round) =>
    interactive ? handCard(card, index, isPlayable(card, playState)) : faceUp(card),
  rules,
  soundBtn,
  cfgBtn,
  cfgPanel,
  getCfg,
  cfgSummary,
}

const TavroWhotEngine = {
  SHAPES,
  BOT_NAMES,
  DEFAULT_CFG,
  cleanCfg,
  deck,
  start,
  canPlay,
  action,
  botMove,
  score,
}

const BOTS = 'tavro-whot-bots'
const save = savedGame<Round>(() => 'tavro-whot-v1', reopened, memberId)

let round = save.load()
let bots = botCount(recall(BOTS))
/** The Whot in the member's hand that waits for its shape. */
let chosen: number | null = null
let asking = false
let result: Table['result'] = null
let timer: ReturnType<typeof setTimeout> | undefined

function render() {
  const place = section()
  if (!place) return
  watch(place)
  clearTimeout(timer)
  if (!TavroGameAccess.allowed()) return drawSection(place, nothing)
  if (TavroWhotOnline.active()) return TavroWhotOnline.render(place)
  const now: Table = { round, bots, choosing: chosen !== null, asking, result }
  drawSection(
    place,
    html`<div class="stack">
      ${title(now)} ${TavroWhotOnline.lobby()} ${round ? table({ ...now, round }) : welcome(now)} ${rules()}
    </div>`,
  )
  planComputer()
}

// Another member finds their own round, not the cards of the last one.
addEventListener('tavro-game-access', () => {
  round = save.load()
  chosen = result = null
  asking = false
  render()
})

const isPlayable = (card: Card, state: Rules | null) =>
  state?.turn === 0 && canPlay(state, card) && !(state === round && chosen !== null)

// ---- The member's moves

document.addEventListener('click', ({ target }) => {
  if (!(target instanceof Element)) return
  // Also from an online table, whose round may end while the phone lies there: only a press wakes its sound.
  if (section()?.contains(target)) TavroWhotFX.unlock()
  const pressed = target.closest<HTMLElement>(CONTROLS)
  if (!pressed) return
  const { wa, wbots, wcard, wshape } = pressed.dataset
  if (wa === 'sound') TavroWhotFX.set(!TavroWhotFX.on())
  else if (pressedHouseRules(pressed, render) || TavroWhotOnline.active()) return
  else if (wbots) {
    bots = botCount(wbots)
    keep(BOTS, String(bots))
  } else if (wa === 'start') deal()
  else if (wa === 'new' || wa === 'keep') asking = wa === 'new'
  else if (wa === 'cancel') chosen = null
  else if (wa === 'result-close') result = null
  else if (round?.phase === 'playing' && round.turn === 0) myMove(round, wa, wcard, wshape)
  render()
  // On a phone the fresh deal would lie below what was pressed.
  if (wa === 'start') bringUpGame(section())
})

const CONTROLS =
  '[data-wa], [data-wbots], [data-wcard], [data-wshape], [data-wmode], [data-wwin], [data-wdef]'

function myMove(now: Round, wa?: string, wcard?: string, wshape?: string) {
  if (chosen !== null) {
    if (wshape) move('play', chosen, wshape)
  } else if (wa === 'draw') move('draw')
  else if (wa === 'lastcard') callLastCard(now)
  else if (wcard) {
    const card = now.hands[0]![Number(wcard)]!
    if (!isPlayable(card, now)) return
    if (card.shape === 'Whot') chosen = Number(wcard)
    else move('play', Number(wcard))
  }
}

function callLastCard(now: Round) {
  try {
    move('lastcard')
  } catch (refusal) {
    round = { ...now, message: (refusal as Error).message }
  }
}

function deal() {
  round = start(unforeseen, bots, getCfg())
  chosen = null
  asking = false
  result = null
  save.store(round)
}

/** One action of whoever is to move. */
function move(type: string, index?: number, call?: string) {
  const before = round!
  round = action(before, before.turn, type, index, call)
  chosen = null
  save.store(round)
  if (round.phase === 'playing') return
  result = round.winner === 0 ? 'win' : round.winner === 'tie' ? 'tie' : 'lose'
  if (result !== 'tie') TavroWhotFX[result]()
}

// ---- The computers' moves

function planComputer() {
  clearTimeout(timer)
  if (computerToMove()) timer = setTimeout(moveComputer, round!.hands.length > 2 ? 850 : 1000)
}

const computerToMove = () =>
  round?.phase === 'playing' &&
  round.turn > 0 &&
  TavroGameAccess.allowed() &&
  !TavroWhotOnline.active() &&
  section()?.hidden === false &&
  !document.hidden

function moveComputer() {
  if (!computerToMove()) return
  const next = botMove(round!)
  if (next.type === 'play') move('play', next.index, next.call)
  else move(next.type)
  render()
}

// ---- What happens around the table

let watched: HTMLElement | null = null

/** A table that nobody sees stands still. */
function watch(place: HTMLElement) {
  if (watched === place) return
  watched = place
  onShown(place, (shown) => {
    planComputer()
    if (shown) TavroWhotOnline.look()
  })
}

document.addEventListener('visibilitychange', planComputer)

// Sign-in and registration load after the page; the online block then offers its buttons.
let couldPlayOnline = mayPlayOnline()
poll(() => {
  if (couldPlayOnline === mayPlayOnline()) return
  couldPlayOnline = mayPlayOnline()
  if (section()?.hidden === false && !TavroWhotOnline.active()) render()
}, 1200)

declare global {
  interface Window {
    TavroWhotUI?: typeof TavroWhotUI
    TavroWhotEngine?: typeof TavroWhotEngine
  }
}

expose('TavroWhotEngine', TavroWhotEngine)
expose('TavroWhotUI', TavroWhotUI)
render()
