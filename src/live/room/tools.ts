import type { Sign } from '../../ui/icon'
import {
  CAMERA_OFF,
  EXIT_FULL,
  FLIP,
  FULL,
  HAND,
  HANG_UP,
  MIC_OFF,
  PICTURE,
  RECORD,
  SCREEN,
  SOUND_OFF,
  SPEAKER,
  STOP,
} from '../../ui/room/signs'
import type { LiveSession } from '../rules'
import { isCameraBusy } from './camera'
import { canFlip, isFlipping } from './flip'
import { isFullScreen } from './full'
import { isHandBusy, myHand } from './hands'
import { isTurning, rights } from './microphone'
import { panels } from './panels'
import { canRecord, isRecording, isRecordingBusy } from './recording/recording'
import { canShareScreen, mayGuestShare } from './screen'
import { isBoardShown, shown } from './sheets'
import { isHost, isOn, now, own } from './visit'

// Which controls a member has in a class, and how each stands.

export interface Tool {
  /** The attribute that says what it does, and its value. */
  does: [attribute: string, value: string]
  /** What the same is called among the actions of the room, by which others find it too. */
  action?: string
  sign: Sign
  label: string
  /** What it says to screen readers, where the label says too little: also how it stands, or what a tap will do. */
  name?: string
  /** Of a tool that opens something. */
  isOpen?: boolean
  disabled?: boolean
  /** Something runs; something is off; or it ends something. */
  look?: 'on' | 'off' | 'red'
  count?: number
  /** Behind "More". */
  isRare?: boolean
}

export function toolsFor(session: LiveSession): Tool[] {
  const leads = isHost(session)
  const maySpeak = leads || rights.canSpeak || rights.invited
  const isCohost = !leads && window.TavroMeetingRoom?.state?.role === 'cohost'
  const mayEnd = leads || isCohost || rights.canModerate
  const mayShare = leads ? canShareScreen() : mayGuestShare()
  const sharesScreen = own('screen_share') !== undefined && !shown()

  const tools: (Tool | false)[] = [
    !leads && sound(maySpeak),
    maySpeak && microphone(),
    maySpeak && camera(),
    isOn('camera') && canFlip() && !sharesScreen && flip(),
    !leads && !rights.locked && hand(maySpeak),
    mayShare && screen(leads),
    leads && file(mayShare),
    leads && canRecord() && recording(),
    leads && board(),
    people(),
    chat(),
    leads && INVITE,
    fullScreen(),
    { does: ['data-lr', 'menu'], sign: 'more', label: 'More', name: 'More options', isOpen: panels.menu },
    mayEnd && end(isCohost),
    !leads && leave(mayEnd),
  ]
  return tools.filter((tool) => tool !== false)
}

// ---- Hearing and being heard

function sound(isRare: boolean): Tool {
  const isQuiet = now.isSilent || now.visit.room!.soundHeld
  return {
    does: ['data-live-audio', 'sound'],
    action: 'lk-audio',
    sign: isQuiet ? SOUND_OFF : SPEAKER,
    label: 'Sound',
    name: isQuiet ? 'Turn sound on' : 'Mute sound',
    look: isQuiet ? 'off' : undefined,
    isRare,
  }
}

const microphone = (): Tool => ({
  does: ['data-live-audio', 'mic'],
  action: 'lk-mic',
  label: 'Mic',
  disabled: isTurning(),
  ...(isOn('microphone')
    ? { sign: 'mic', name: 'Microphone on, tap to mute', look: 'on' }
    : { sign: MIC_OFF, name: 'Microphone off, tap to speak', look: 'off' }),
})

const camera = (): Tool => ({
  does: ['data-live-camera', 'toggle'],
  action: 'lk-cam',
  label: 'Camera',
  disabled: isCameraBusy(),
  ...(isOn('camera')
    ? { sign: 'video', name: 'Camera on, tap to turn off', look: 'on' }
    : { sign: CAMERA_OFF, name: 'Camera off, tap to turn on', look: 'off' }),
})

const flip = (): Tool => ({
  does: ['data-lr', 'flip'],
  action: 'lk-flip',
  sign: FLIP,
  label: 'Flip',
  name: 'Switch between front and back camera',
  disabled: isFlipping(),
  isRare: true,
})

function hand(isRare: boolean): Tool {
  const isUp = myHand() !== undefined
  return {
    does: ['data-hall', 'hand'],
    sign: HAND,
    label: isUp ? 'Lower' : 'Hand',
    name: isUp ? 'Lower your hand' : 'Raise your hand to ask a question',
    disabled: isHandBusy(),
    look: isUp ? 'on' : undefined,
    isRare,
  }
}

// ---- Showing something

/** What takes the place of the camera, be it a screen, a file or the board, ends here too. */
function screen(leads: boolean): Tool {
  const isStarting = now.visit.asksForScreen
  const isShared = own('screen_share') !== undefined
  return {
    does: leads ? ['data-action', 'lk-share'] : ['data-lr', 'meetshare'],
    sign: isShared ? STOP : SCREEN,
    label: isStarting ? 'Starting…' : isShared ? 'Stop share' : 'Share',
    name: isShared ? 'Stop sharing your screen' : 'Share your entire screen, a window or tab',
    disabled: isStarting,
    look: isShared ? 'on' : undefined,
    isRare: true,
  }
}

function file(mayShare: boolean): Tool {
  const isShown = shown() !== null
  const [label, name] = mayShare
    ? ['Show file', 'Show a photo, screenshot or PDF instead of screen sharing']
    : isShown
      ? ['Change', 'Show a different photo or PDF']
      : ['Show', 'Show a photo, screenshot or PDF (phones cannot share their screen)']
  return {
    does: ['data-action', 'lk-sl-pick'],
    sign: PICTURE,
    label,
    name,
    look: isShown ? 'on' : undefined,
    isRare: true,
  }
}

const recording = (): Tool => ({
  does: ['data-action', 'lk-rec'],
  disabled: isRecordingBusy(),
  ...(isRecording()
    ? { sign: STOP, label: 'Stop', name: 'Stop recording', look: 'red' }
    : { sign: RECORD, label: 'Record', name: 'Start recording' }),
  isRare: true,
})

function board(): Tool {
  const isShown = isBoardShown()
  return {
    does: ['data-teach-board', ''],
    sign: 'classroom',
    label: isShown ? 'Board on' : 'Board',
    name: 'Open teaching board',
    look: isShown ? 'on' : undefined,
    isRare: true,
  }
}

// ---- Who is there, and what they write

function people(): Tool {
  const waiting = window.TavroMeetingRoom?.state?.waiting
  return {
    does: ['data-tavm', 'people'],
    sign: 'members',
    label: 'People',
    name: 'People and waiting room',
    count: Array.isArray(waiting) ? waiting.length : 0,
  }
}

const chat = (): Tool => ({
  does: ['data-hall', 'comments'],
  sign: 'chat',
  label: 'Chat',
  name: 'Open or close the class chat',
  look: panels.comments ? 'on' : undefined,
})

const INVITE: Tool = {
  does: ['data-mi', 'share'],
  sign: 'share',
  label: 'Invite',
  name: 'Copy or share your private meeting invitation',
  isRare: true,
}

// ---- The picture, and the way out

const fullScreen = (): Tool => ({
  does: ['data-lr', 'full'],
  action: 'lk-full',
  ...(isFullScreen()
    ? { sign: EXIT_FULL, label: 'Exit', name: 'Leave full screen' }
    : { sign: FULL, label: 'Full', name: 'Full screen' }),
  isRare: true,
})

const end = (isCohost: boolean): Tool => ({
  does: isCohost ? ['data-tavm', 'end'] : ['data-hall', 'end'],
  sign: HANG_UP,
  label: 'End',
  name: isCohost ? 'End meeting for everyone' : 'End the live for everyone',
  look: 'red',
})

const leave = (mayEnd: boolean): Tool => ({
  does: ['data-hall', 'leave'],
  action: 'lk-leave',
  sign: 'sign-out',
  label: 'Leave',
  name: mayEnd ? 'Leave without ending the meeting' : 'Leave the live',
  look: mayEnd ? undefined : 'red',
  isRare: mayEnd,
})
