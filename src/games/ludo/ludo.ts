/*
 * Joins the rules, the practice game, the online room and the drawn board into one playable page
 * section. A click, key press or submitted form is traced to its marked control and goes through
 * act, which picks an entry of the actions table, waits for it and redraws. The module's variables
 * and the room hold the state, and render reads them afresh, a practice game taking precedence
 * over a room. A throw sets tumble, which keeps the old position on show and blocks further input
 * until the dice have come to rest.
 */
import './ludo.css'
import { publicUrl } from '../../core/backend/config'
import { byId, draw } from '../../ui/draw'
import { expose } from '../../ui/expose'
import { prefersStill } from '../../ui/motion'
import { savedGame } from '../../ui/saved-game'
import { memberId, TavroGameAccess } from '../shared/access'
import { copyInvitation, onlineRoom } from '../shared/room'
import { bringUpGame } from '../shared/section'
import { COLOURS, HOUSES, LANES, position, ROUTE, SAFE } from './board'
import { prepareDice, showDice, type Tumble } from './dice'
import { checkPractice, practiceAction, practiceState } from './practice'
import { firstDie, type LudoGame, legal, pending } from './rules'
import { screen } from './view'

/** How long the dice tumble in the middle of the board. */
const TUMBLE = 1100

type LudoRoom = LudoGame & { code: string; host: string }

const choice = { house: HOUSES[0] as string, colour: 0 }
let practice: LudoGame | null = null
let tumble: Tumble | null = null
let selectedDie = 0
let leaving = false
let note = ''

const section = () => byId('arkeloLudo')
const save = savedGame(() => `tavro-ludo-v1:${memberId()}`, checkPractice)
const room = onlineRoom<LudoRoom>({
  remote: 'tavro_ludo',
  storedAs: 'tavro-ludo-room',
  register: 'Sign in and finish your member registration to play online.',
  notReady: 'Online rooms are being set up. Please try again shortly.',
  section,
  draw: render,
  moved(now, before) {
    if (now.rollId > before.rollId) void tumbling({ before, faces: now.lastRoll })
    if (now.phase !== before.phase) setTimeout(bringUp)
  },
})

const TavroLudoEngine = {
  HOUSES,
  COLOURS,
  ROUTE,
  LANES,
  SAFE,
  legal,
  position,
  practiceState,
  practiceAction,
}

/** Two to four houses around one board, on this device or in a room whose dice the database throws. */
export const TavroLudo = { render }

function render() {
  const place = section()
  if (!TavroGameAccess.allowed()) return draw(place, null)
  const online = room.now()
  // A room that goes away in mid-tumble takes the tumble with it; otherwise tumble.before would go
  // on drawing a game that is gone.
  if (!practice && !online) tumble = null
  const game = tumble?.before ?? practice ?? online
  // Moves the selection off a die that fits no token. With 3 and 6 thrown and all tokens in the
  // yard, index 0 gives way to 1. firstDie answers −1 when nothing is playable, which becomes 0.
  if (game && !legal(game.players[game.turn]!.tokens, pending(game)[selectedDie]).length)
    selectedDie = Math.max(0, firstDie(game))
  draw(
    place,
    screen({
      ...choice,
      game,
      practice: practice !== null,
      me: practice ? practice.players[practice.turn]!.uid : memberId(),
      busy: room.busy || tumble !== null,
      tumble,
      selectedDie,
      leaving,
      note: room.note || note,
      code: room.code,
    }),
  )
  if (game) showDice(byId('ludoDice'), tumble?.faces ?? game.lastRoll, tumble !== null)
}

/** Everything that a tap, a key or a form asks for, by its marker. */
const actions: Record<string, (control: HTMLElement) => unknown> = {
  house: (control) => Object.assign(choice, { house: control.dataset.house }),
  colour: (control) => Object.assign(choice, { colour: Number(control.dataset.colour) }),
  die: (control) => {
    selectedDie = Number(control.dataset.die)
  },
  practice() {
    practice = practiceState()
    save.store(practice)
    note = 'Practice has no online players or email invitations.'
  },
  create: () => room.act('create', choice),
  join: () => room.act('join', choice, byId<HTMLInputElement>('tl-code')!.value.trim().toUpperCase()),
  invite: () => room.act('invite', { ...choice, email: byId<HTMLInputElement>('tl-email')!.value.trim() }),
  start: () => room.act('start', choice),
  skip: () => room.act('skip', choice),
  roll: () => (practice ? rollHere(practice) : rollOnline()),
  move: (control) => move(Number(control.dataset.token ?? control.dataset.ludoToken)),
  async copy() {
    room.note = await copyInvitation(invitation())
  },
  email() {
    const address = byId<HTMLInputElement>('tl-email')!.value.trim()
    if (address && !/^[^\s@]+@[^\s@.]+(\.[^\s@.]+)+$/.test(address)) {
      room.note = 'Enter a valid email address.'
      return
    }
    const subject = encodeURIComponent('Your Arkelo Ludo invitation')
    location.href = `mailto:${encodeURIComponent(address)}?subject=${subject}&body=${encodeURIComponent(invitation())}`
  },
  leave: () => {
    leaving = true
  },
  'leave-no': () => {},
  'leave-yes': leave,
}

async function act(control: HTMLElement) {
  // A control marked only with a token number means a move. The string "0" counts as true, so the
  // first token works as well.
  const action = control.dataset.la ?? (control.dataset.ludoToken ? 'move' : '')
  if (!actions[action] || room.busy || tumble) return
  const before = practice ?? room.now()
  note = room.note = ''
  // Cleared before the action, so that any control but leave closes the question; that is why
  // leave-no has nothing to do.
  leaving = false
  try {
    await actions[action](control)
  } catch (refusal) {
    note = (refusal as Error).message
  }
  render()
  const after = practice ?? room.now()
  if (after && after.phase !== before?.phase) bringUp()
  keepFocus(control)
}

function bringUp() {
  if (practice || room.now()) bringUpGame(section())
}

async function rollHere(game: LudoGame) {
  const next = practiceAction(game, 'roll')
  // Kept and saved before the tumble, so closing the page while the dice roll does not undo the
  // throw.
  practice = next
  save.store(next)
  await tumbling({ before: game, faces: next.lastRoll })
}

async function rollOnline() {
  const before = room.now()
  if (!before) return
  // The request is sent first and the dice tumble while it is under way, with the previous faces
  // until the answer brings the new ones.
  const coming = room.act('roll', choice)
  const rest = tumbling({ before, faces: before.lastRoll }, coming)
  const answer = await coming
  if (tumble && answer && 'room' in answer) {
    tumble.faces = answer.room.lastRoll
    render()
  }
  await rest
}

/** Lets the dice tumble before the game moves on, until the throw has come. Whoever wants no motion sees it at once. */
async function tumbling(dice: Tumble, coming?: Promise<unknown>) {
  if (prefersStill()) return
  tumble = dice
  render()
  // Ends at the later of the two: an answer after 300 ms still gives 1100 ms of tumbling, one
  // after 1600 ms gives 1600.
  await Promise.all([new Promise((rest) => setTimeout(rest, TUMBLE)), coming])
  // Another throw may have begun its own tumble meanwhile; only the latest one may clear the
  // variable.
  if (tumble !== dice) return
  tumble = null
  render()
}

function move(token: number) {
  if (!practice) return room.act('move', { ...choice, token, die: selectedDie })
  practice = practiceAction(practice, 'move', token, undefined, selectedDie)
  save.store(practice)
}

async function leave() {
  if (practice) {
    practice = null
    save.forget()
  } else {
    const answer = await room.act('resign', choice)
    // Without a room in the answer the resignation is not taken as done, and the room stays open
    // here.
    if (!answer || !('room' in answer)) return
    room.leave()
  }
  note = 'You left the game.'
}

const invitation = () =>
  `You’re invited to Arkelo Ludo on Tavro! Sign in at ${publicUrl()}/#games, choose Arkelo Ludo and enter room code ` +
  `${room.code}. Choose an available house and colour. The room expires in 24 hours. ` +
  'This is a game room code, not a sign-in code.'

/** A control that an action has switched off loses the focus; the game goes on from the next one that can be used. */
function keepFocus(control: HTMLElement) {
  const place = section()
  // Switching off or removing the focused control leaves the focus on the body. Any other element
  // was chosen by the player during the wait and keeps it.
  if (!place || (document.activeElement !== document.body && document.activeElement !== control)) return
  const usable = ['[data-la="move"]', '[data-la="roll"]', 'button'].map((kind) =>
    place.querySelector<HTMLElement>(`:is(.tl-play, .tl-setup) ${kind}:enabled`),
  )
  // A form never matches :enabled, so after joining or inviting the focus moves on to a move
  // button, the roll button or the first button left.
  const next = control.isConnected && control.matches(':enabled') ? control : usable.find(Boolean)
  next?.focus({ preventScroll: true })
}

const controlOf = (event: Event) =>
  (event.target as Element).closest<HTMLElement>('[data-la], [data-ludo-token]')

section()?.addEventListener('click', (event) => {
  const control = controlOf(event)
  // A click inside a form finds the form as its control; only the submit listener may act on it,
  // after the browser has checked the fields.
  if (control && !(control instanceof HTMLFormElement)) void act(control)
})
section()?.addEventListener('keydown', (event) => {
  const control = controlOf(event)
  if (!control?.dataset.ludoToken || !['Enter', ' '].includes(event.key)) return
  event.preventDefault()
  void act(control)
})
section()?.addEventListener('submit', (event) => {
  event.preventDefault()
  void act(event.target as HTMLFormElement)
})

practice = save.load()
addEventListener('tavro-game-access', () => {
  // Who has none goes on with the one on the table: it is handed round.
  practice = save.load() ?? practice
  render()
})
prepareDice()
expose('TavroLudoEngine', TavroLudoEngine)
expose('TavroLudo', TavroLudo)
render()

declare global {
  interface Window {
    TavroLudoEngine?: typeof TavroLudoEngine
    TavroLudo?: typeof TavroLudo
  }
}
