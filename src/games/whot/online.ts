import { publicUrl } from '../../core/backend/config'
import { expose } from '../../ui/expose'
import { mayPlayOnline } from '../shared/access'
import { copyInvitation, onlineRoom } from '../shared/room'
import { bringUpGame } from '../shared/section'
import { getCfg } from './house-rules'
import { lobby, type RoomView, roomScreen } from './room'
import { type Result, TavroWhotFX } from './sounds'
import { drawSection, section } from './table'

/** Whot with members on their own phones. The database deals and judges; this shows the table and asks. */
export const TavroWhotOnline = {
  /** A room is open: it takes the whole section. */
  active() {
    const open = room.now() !== null
    // Whoever comes to a table next has not seen what the last member saw there.
    if (!open) shown = nowhere
    return open
  },

  /** The way in, above the table with computer players. */
  lobby: () =>
    lobby({
      mayPlay: mayPlayOnline(),
      busy: room.busy,
      code: room.code,
      note: room.note,
    }),

  render(place: HTMLElement) {
    const view = room.now()
    if (!view) return
    noticeEnd(view)
    drawSection(
      place,
      roomScreen(view, { busy: room.busy, note: room.note, choosing: chosen !== null, leaving, result }),
    )
  },

  /** Looks for news at once, as when the section shows again. */
  look: () => room.look(),
}

const redraw = () => window.TavroWhotUI?.render()

const room = onlineRoom<RoomView>({
  remote: 'tavro_whot',
  storedAs: 'tavro-whot-room',
  register: 'Sign in and complete registration to play online.',
  notReady: 'Online Whot is being connected. Please try again shortly.',
  section,
  draw: redraw,
  moved(now, before) {
    chosen = null
    if (now.phase !== before.phase) setTimeout(bringUp)
  },
})

/** The id of the Whot that waits for its shape. */
let chosen: number | null = null
let leaving = false
let result: Result | null = null
/** The room as it was drawn last. */
const nowhere = { code: '', phase: '' }
let shown = nowhere

/** The end of a round is celebrated by those who were there, not by who opens a finished room. */
function noticeEnd({ code, phase, winner, players, seat }: RoomView) {
  const wasPlaying = shown.code === code && shown.phase === 'playing'
  if (shown.code !== code) {
    chosen = result = null
    leaving = false
  }
  shown = { code, phase }
  if (phase !== 'finished') result = null
  else if (wasPlaying) {
    result = winner === 'tie' ? 'tie' : winner === players[seat]?.uid ? 'win' : 'lose'
    if (result !== 'tie') TavroWhotFX[result]()
  }
}

async function act(action: string, data?: object) {
  const before = room.now()?.phase
  const answer = await room.act(action, data)
  if (!answer || !('room' in answer)) return
  chosen = null
  redraw()
  if (answer.room.phase !== before) bringUp()
}

const bringUp = () => bringUpGame(section())

/** What `tavro_whot` may say of a table that is gone. Its callers rely on these words. */
const GONE = /not found|expired|left this game|available room/i

async function leave() {
  const answer = await room.act('resign')
  if (!answer || ('error' in answer && !GONE.test(answer.error))) return
  leaving = false
  room.leave()
  if ('notice' in answer) room.note = answer.notice
  redraw()
}

async function copy(code: string) {
  room.note = await copyInvitation(
    `Join my Arkelo Whot table on Tavro! Sign in at ${publicUrl()}/#games, choose Arkelo Whot, and enter room code ${code}. ` +
      'Up to four members can play. Room expires in 24 hours. This is a game code, not a sign-in code.',
  )
  redraw()
}

document.addEventListener('click', ({ target }) => {
  const pressed =
    target instanceof Element && target.closest<HTMLElement>('[data-wo], [data-wcard], [data-wnshape]')
  if (!pressed || room.busy) return
  const { wo, wcard, wnshape } = pressed.dataset
  const view = room.now()
  if (wo === 'public') return void act('public')
  if (wo === 'create') return void act('create', { cfg: getCfg() })
  if (!view) return

  if (wo === 'start' || wo === 'draw' || wo === 'skip' || wo === 'lastcard') return void act(wo)
  if (wo === 'refresh') return void room.look()
  if (wo === 'copy') return void copy(view.code)
  if (wo === 'leave-yes') return void leave()
  if (wo === 'leave' || wo === 'leave-no') leaving = wo === 'leave'
  if (wo === 'cancel') chosen = null
  if (wo === 'result-close') result = null
  if (wnshape && chosen !== null) return void act('play', { card: chosen, shape: wnshape })
  if (wcard && chosen === null && view.phase === 'playing' && view.turn === view.seat) {
    const card = view.hand[Number(wcard)]
    if (card?.shape !== 'Whot') return void act('play', { card: card?.id })
    chosen = card.id
  }
  redraw()
})

document.addEventListener('submit', (event) => {
  const form = event.target as HTMLFormElement
  if (!form.matches('[data-wo-join], [data-wo-invite]')) return
  event.preventDefault()
  const text = String(new FormData(form).get('text')).trim()
  if (room.busy) return
  if (form.matches('[data-wo-invite]')) return void act('invite', { email: text })
  room.code = text.toUpperCase()
  void act('join')
})

declare global {
  interface Window {
    TavroWhotOnline?: typeof TavroWhotOnline
  }
}

expose('TavroWhotOnline', TavroWhotOnline)
