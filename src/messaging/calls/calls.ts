import type { Feature } from '../../core/features/feature'
import { expose } from '../../ui/expose'
import { toast } from '../../ui/toast'
import { answer, call, control, end, hear } from './call'
import { decline, hideCard, ringAgain } from './incoming'
import { drawLog, openLog, tellInLog } from './log'
import { context, now } from './now'
import { isRinging, ring, ringTurn, stopRinging } from './ring'
import { joinVoice, leaveVoice, useVoice } from './room-voice'
import type { Info } from './rules'
import { sendInvitation, useExtra } from './use-tools'

/** Calls between two members, and up to two more whom they ask in. */
export const TavroPrivateCalls = {
  start: call,

  /** Three seconds of what an incoming call sounds like. */
  testRingtone(): void {
    const tell = (message: string) => tellInLog(message) || toast(message)
    if (now.call || now.card || isRinging()) return void tell('Finish your call before testing the ringtone.')
    ring('in')
    const mine = ringTurn()
    tell('Ringtone test requested. Turn up your phone media volume.')
    setTimeout(() => mine === ringTurn() && stopRinging(), 3000)
  },

  context,
}

/** Who takes part in the call, and its recording. */
const TavroCallTools = {
  /** Takes in what the backend says of the call. */
  sync(info: Info): void {
    if (now.call) hear(now.call, info, Date.now())
  },
  /** Ends the member's own recording, and resolves once it is offered for saving. */
  stop: async () => void (await now.call?.recording?.stop()),
  reset: () => void now.call?.recording?.stop(),
}

const TavroCallLog = { open: openLog }

/** The one voice call that each room and group has. */
const TavroRoomVoice = { join: joinVoice, leave: leaveVoice }

declare global {
  interface Window {
    /** `context` comes with what is awake on a member's page. */
    TavroPrivateCalls?: Omit<typeof TavroPrivateCalls, 'context'> & Partial<typeof TavroPrivateCalls>
    TavroCallTools?: typeof TavroCallTools
    TavroCallLog?: typeof TavroCallLog
    TavroRoomVoice?: typeof TavroRoomVoice
  }
}

expose('TavroPrivateCalls', TavroPrivateCalls)
expose('TavroCallTools', TavroCallTools)
expose('TavroCallLog', TavroCallLog)
expose('TavroRoomVoice', TavroRoomVoice)

/** The page closes, or somebody else is here: nothing may stay on. */
function leaveAll(isClosing: boolean): void {
  hideCard()
  if (now.call) end(now.call, '', isClosing)
  leaveVoice(true)
}
addEventListener('pagehide', () => leaveAll(true))

export default {
  everywhere: drawLog,
  taps: {
    'data-tav-call-thread': (thread, { dataset }) =>
      call(thread, dataset.tavCallName ?? '', dataset.tavCallAudio !== undefined),
    'data-answer': (id, { dataset }) => answer(id, dataset.name ?? '', false),
    'data-answer-camera': (id, { dataset }) => answer(id, dataset.name ?? '', true),
    'data-decline': decline,
    'data-call-ringer': ringAgain,
    'data-call-test-ring': TavroPrivateCalls.testRingtone,
    'data-call-action': (name) => now.call && control(now.call, name),
    'data-call-extra': useExtra,
    'data-call-send-invite': sendInvitation,
    'data-tav-calllog': openLog,
    'data-tav-roomcall': (slug, { dataset }) => joinVoice(slug, dataset.tavRoomcallName ?? ''),
    'data-rv': useVoice,
  },
  async signingOut() {
    leaveAll(false)
  },
  // In another tab: there is time for one word.
  signedOut: () => leaveAll(true),
  busy: () => Boolean(now.call),
} satisfies Feature
