import { isUnready, wasUnreached } from '../../core/backend/backend'
import { explain } from '../../core/backend/call'
import { inTime } from '../../lib/in-time'
import { SECOND } from '../../lib/time'
import { beforeReload } from '../../ui/before-reload'
import { poll } from '../../ui/poll'
import { copyText } from '../../ui/share'
import { keep, recall } from '../../ui/storage'
import { mayPlayOnline, memberId } from './access'
import { bringUpGame } from './section'

/** What every room record holds, whatever the game. */
export interface RoomRecord {
  code: string
  version: number
}

/** How an action ended: with the room as it is now, or with a sentence for the member. */
type Answer<Room> = { room: Room } | { notice: string } | { error: string }

interface Wiring<Room> {
  /** The remote function that holds the rooms. */
  remote: 'tavro_ludo' | 'tavro_whot'
  /** Where this browser remembers the code of its last room. */
  storedAs: string
  register: string
  notReady: string
  section(): HTMLElement | null
  draw(): void
  /** Called before the drawing when another player changed the room. */
  moved?(now: Room, before: Room): void
}

const EVERY = 3000
const NO_ANSWER = 'Check your connection and try again.'
const NOT_NOW = 'The room could not do that just now. Please try again shortly.'
/** A request that hangs must not hold the table for ever. Sent again, it cannot act twice: it carries the version. */
const PATIENCE = 20 * SECOND

/**
 * A member's place at an online table. The database holds the game and decides every turn; this only asks, keeps
 * the last answer and looks for news every three seconds while the table is on screen.
 *
 * At most one action and one look are on their way. An answer counts only for the member and the visit it was
 * asked for: each action, leaving and another member signing in begin a new visit.
 */
export function onlineRoom<Room extends RoomRecord>(wiring: Wiring<Room>) {
  let held: Room | null = null
  /** The room at whose table the member sat when the phone loaded the page anew. */
  let lost = beforeReload(wiring.storedAs)
  let owner = memberId()
  let visit = 0
  let looking = false
  /** What the last look that failed has told: it goes with the next one that does not. */
  let trouble = NO_ANSWER

  const room = {
    /** The code of the room, or of the last one, so that a member finds back another day. */
    code: remembered(wiring.storedAs),
    /** One line for the member: what failed, or what was sent. */
    note: '',
    /** An action is on its way: all controls rest. */
    busy: false,

    /** The room as this member may see it. Ask for it in every drawing: it is empty for anybody else. */
    now(): Room | null {
      checkMember()
      return held
    },

    /** Sends one action. Null when it could not start or its answer no longer matters to anybody. */
    async act(action: string, data: object = {}, code?: string): Promise<Answer<Room> | null> {
      checkMember()
      if (room.busy) return null
      room.note = ''
      if (!mayPlayOnline()) return tell({ error: wiring.register })
      // What a look that is still on its way brings may be older than this answer.
      beginVisit()
      const stillWanted = sameVisit()
      room.busy = true
      wiring.draw()
      const answer = await ask(action, code ?? room.code, { ...data, version: held?.version ?? 0 })
      if (!stillWanted()) return null
      room.busy = false
      if ('room' in answer && action !== 'resign') take(answer.room)
      return tell(answer)
    },

    /** Looks for news now. */
    async look(): Promise<void> {
      checkMember()
      const code = held?.code ?? lost
      const section = wiring.section()
      // Who has a room has registered.
      if (!code || looking || room.busy || !section || section.hidden || document.hidden || !memberId())
        return
      const stillWanted = sameVisit()
      looking = true
      const before = held
      const answer = await ask('state', code, { version: before?.version ?? 0 })
      if (!stillWanted()) return
      looking = false
      if ('room' in answer) {
        const isBack = [NO_ANSWER, trouble].includes(room.note)
        if (isBack) room.note = ''
        // Any other version is news, also a lower one: the database may have been put back.
        if (answer.room.version === before?.version) return isBack ? wiring.draw() : undefined
        take(answer.room)
        if (before) wiring.moved?.(answer.room, before)
        wiring.draw()
        if (!before) bringUpGame(section)
        return
      }
      trouble = 'error' in answer ? answer.error : answer.notice
      if (!before && 'error' in answer && ![NO_ANSWER, NOT_NOW].includes(trouble)) lost = null
      // Whoever waits at a dead table must not go on reading that the invitation was copied.
      else if (room.note !== trouble) tell(answer)
    },

    /** Forgets the room and its code, after the member gave up the seat. */
    leave() {
      putAway()
      remember('')
    },
  }

  /** The last member's game must not show to the next one, not even for one drawing. The code may stay. */
  function checkMember() {
    if (owner === memberId()) return
    owner = memberId()
    putAway()
  }

  function beginVisit() {
    visit++
    looking = false
    lost = null
  }

  function putAway() {
    beginVisit()
    held = null
    room.busy = false
    room.note = ''
    keep(wiring.storedAs, null, 'tab')
  }

  function sameVisit() {
    const asked = visit
    return () => {
      checkMember()
      return asked === visit
    }
  }

  function take(answer: Room) {
    held = answer
    remember(answer.code)
    keep(wiring.storedAs, answer.code, 'tab')
  }

  function tell(answer: Answer<Room>) {
    if ('notice' in answer) room.note = answer.notice
    if ('error' in answer) room.note = answer.error
    wiring.draw()
    return answer
  }

  function remember(code: string) {
    room.code = code
    keep(wiring.storedAs, code)
  }

  async function ask(action: string, code: string, data: object): Promise<Answer<Room>> {
    try {
      const request = window.TavroCommunity.client!.rpc(wiring.remote, {
        p_action: action,
        p_code: code,
        p_data: data as never,
      })
      const { data: reply, error } = await inTime(request, PATIENCE)
      if (isUnready(error)) return { error: wiring.notReady }
      if (error) return { error: wasUnreached(error) ? NO_ANSWER : explain(error, NOT_NOW) }
      const answer = reply as unknown as Room & { notice?: string; error?: string }
      if (answer?.error) return { error: answer.error }
      if (answer?.notice) return { notice: answer.notice }
      return answer?.code ? { room: answer } : { error: wiring.notReady }
    } catch {
      return { error: NO_ANSWER }
    }
  }

  void room.look()
  poll(room.look, EVERY)
  addEventListener('tavro-game-chosen', () => void room.look())
  addEventListener('tavro-game-access', () => {
    checkMember()
    wiring.draw()
  })
  return room
}

function remembered(key: string) {
  const code = recall(key) ?? ''
  return /^[0-9A-F]{12}$/.test(code) ? code : ''
}

/** Puts an invitation on the clipboard; where the browser refuses, the member copies it from the note. */
export const copyInvitation = async (text: string) =>
  (await copyText(text)) ? 'Invitation copied. Share it with the members you want to join.' : text
