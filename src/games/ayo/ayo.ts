/*
 * Runs the Ayò table on the page. Clicks and menu changes alter the shared `now`, and `render`
 * draws the table from it. A move is worked out by the rules at once, shown seed by seed, and put
 * into `now.state` only when the sowing has come to its end; then it is saved, and `playOn` lets
 * the computer answer after a pause. Sowing that is cut short therefore leaves the earlier
 * position standing.
 */
import './ayo.css'
import { unforeseen } from '../../lib/random'
import { byId } from '../../ui/draw'
import { expose } from '../../ui/expose'
import { prefersStill } from '../../ui/motion'
import { savedGame } from '../../ui/saved-game'
import { playNote, startSound } from '../../ui/sound'
import { memberId, TavroGameAccess } from '../shared/access'
import { moments } from '../shared/moments'
import { bringUpGame, keyboardPlace, onShown } from '../shared/section'
import { choose } from './computer'
import { type AyoFrame, legal, play, side, start, type Turn } from './rules'
import { reopened, valid } from './saved'
import { type AyoScreen, mayChoose, names, screen } from './view'

/** The rules of Ayò as plain functions: a game and a pit in, the next game out. */
const TavroAyoEngine = { start, legal, play, choose, valid, side }

/** How long the computer seems to think. */
const THINKS = 650

const place = byId('arkeloAyo')!
const drawTable = keyboardPlace(place, '.ayo-free [data-ayo="start"], .ayo-legal, .ayo-status')
const sowing = moments<AyoFrame>(60, () => {
  render()
  click()
  return 70
})

let owner = ''
/**
 * The key is a function because `owner` changes when somebody else signs in.
 */
const save = savedGame(() => `tavro-ayo-v1:${owner}`, reopened)
const now: AyoScreen = {
  state: null,
  mode: 'computer',
  quarter: 'Kuve',
  rule: 'relay',
  frame: null,
  sound: false,
  asking: false,
  message: 'Choose a game below.',
}
let thinking: ReturnType<typeof setTimeout> | undefined

function render() {
  now.frame = sowing.now
  drawTable(screen(now))
}

/** Draws the table as it stands and gives the turn to whoever has it. */
function playOn() {
  render()
  // At most one answer of the computer is waiting, however often the table is drawn anew.
  clearTimeout(thinking)
  if (computerToMove()) thinking = setTimeout(moveComputer, THINKS)
}

/**
 * The click handler calls `playOn` after a tool, so most of these just change `now`.
 */
const tools: Record<string, () => void> = {
  start() {
    if (now.state) now.asking = true
    else begin()
  },
  no() {
    now.asking = false
  },
  yes() {
    save.forget()
    putDown(null, 'Choose your rules and start a new game.')
  },
  sound() {
    now.sound = !now.sound
    // `click` looks at `now.sound` again, so sound switched off in the meantime stays silent.
    if (now.sound) void startSound().then(click)
  },
  rules() {
    const rules = byId<HTMLDetailsElement>('ayoRules')!
    rules.open = !rules.open
    rules.scrollIntoView({ block: 'nearest', behavior: prefersStill() ? 'auto' : 'smooth' })
  },
}

function begin() {
  putDown(start(now.rule), `The board is ready. ${names(now)[0]} starts.`)
  keep()
  render()
  bringUpGame(place)
}

/** Puts another game on the table, or none. A move under way never happened. */
function putDown(state: AyoScreen['state'], message: string) {
  // Cut first, so that a move still waiting for its frames can't put its result on the new table.
  sowing.cut()
  Object.assign(now, { state, message, asking: false })
}

/**
 * Takes the moves of players and computer alike. A pit that the rules refuse makes `play` throw,
 * and the refusal is shown as the message.
 */
async function move(pit: number) {
  if (!now.state || sowing.now || !TavroGameAccess.allowed() || place.hidden) return
  let turn: Turn
  try {
    turn = play(now.state, pit, true)
  } catch (refusal) {
    now.message = (refusal as Error).message
    return render()
  }
  // Nothing has been changed or stored up to here, so a move that was cut is simply dropped.
  if (!(await sowing.play(turn.frames))) return
  now.state = turn.state
  now.message = outcome(turn)
  keep()
  playOn()
}

function outcome({ state, captured }: Turn) {
  if (state.ended) return state.reason
  if (captured) return `${captured} seeds captured this turn.`
  return `${state.rule === 'abapa' ? 'Sowing' : 'Relay'} complete. Next player.`
}

/**
 * Asked when the timer is set and again when it fires: in between the page may have been hidden or
 * a question may have come up.
 */
const computerToMove = () =>
  now.mode === 'computer' &&
  now.state?.turn === 1 &&
  !now.state.ended &&
  !now.asking &&
  !sowing.now &&
  !place.hidden &&
  TavroGameAccess.allowed()

function moveComputer() {
  if (computerToMove()) void move(choose(now.state!, now.state!.rule === 'relay' ? 2 : 3)!)
}

function keep() {
  // The rules need no field of their own, as `state.rule` holds them.
  if (owner && now.state) save.store({ state: now.state, mode: now.mode, quarter: now.quarter })
}

/** Puts the signed-in member's own game on the table. */
function open() {
  // Set before loading, because the key of the saved game is made from it.
  owner = memberId()
  const saved = owner ? save.load() : null
  if (saved) Object.assign(now, saved)
  putDown(saved?.state ?? null, saved ? 'Your saved game is ready.' : 'Choose your side and start a game.')
  playOn()
}

/** A seed that falls on wood. */
function click() {
  if (!now.sound) return
  const from = 440 + unforeseen() * 160
  playNote({ from, to: 160, glide: 0.055, length: 0.065, peak: 0.055, rise: 0, fade: 0.001, rest: 0.01 })
}

place.addEventListener('click', ({ target }) => {
  const control = (target as Element).closest<HTMLElement>('[data-ayo], [data-ayo-pit]')
  if (!control) return
  const { ayo, ayoPit } = control.dataset
  if (ayoPit) {
    if (mayChoose(now)) void move(Number(ayoPit))
    return
  }
  tools[ayo!]?.()
  // After the tool, not before: `begin` still reads the chosen rules. A game under way keeps those
  // in its state.
  now.rule = 'relay'
  playOn()
})

place.addEventListener('change', ({ target }) => {
  const { id, value } = target as HTMLSelectElement
  const field = { ayoMode: 'mode', ayoQuarter: 'quarter', ayoRule: 'rule' }[id]
  // The rules are chosen last: any other choice begins with the relay again.
  if (field) Object.assign(now, { rule: 'relay', [field]: value })
  render()
})

// Coming back drops a half-shown move and sets the computer's timer again if it is its turn.
onShown(place, () => {
  sowing.cut()
  playOn()
})
addEventListener('tavro-game-access', open)
expose('TavroAyoEngine', TavroAyoEngine)
open()

declare global {
  interface Window {
    TavroAyoEngine?: typeof TavroAyoEngine
  }
}
