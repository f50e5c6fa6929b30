import type { Feature } from '../../core/features/feature'
import { whenTold } from '../../core/news/told'
import { isCovered } from '../../core/page/focus'
import { go } from '../../core/page/frame'
import { state } from '../../core/state'
import { SECOND } from '../../lib/time'
import { byId } from '../../ui/draw'
import { expose } from '../../ui/expose'
import { bringToTop } from '../../ui/motion'
import { prepareRoom } from '../../ui/room/prepare'
import { isSound, type OthersTrack } from '../../ui/room/room'
import { toast } from '../../ui/toast'
import { isDue } from '../rules'
import { clearBoard, closeBoard, openBoard } from './board'
import { toggleCamera } from './camera'
import { askToEnd, closeEndDialog } from './end-dialog'
import { flipCamera } from './flip'
import { isFullScreen, reveal, setFull } from './full'
import { hallArea } from './hall'
import { forgetHands, handTaps, lowerMine, myHand, readHands, toggleHand } from './hands'
import { attend, close, followPage, goLive, leave, prepare, watch } from './joining'
import './keyboard'
import { checkRights, toggleMicrophone } from './microphone'
import { forgetModeration, moderate, removeListener } from './microphone-panel'
import { closePanels, panels, toggle } from './panels'
import { isRecording, stopRecording, toggleRecording } from './recording/recording'
import { toggleScreen } from './screen'
import { pickFile, shown, stopShowing, turnPage } from './sheets'
import { stageArea } from './stage'
import { isHost, now, people, redraw, sessionNow } from './visit'
import './room.css'

/** What goes on in the room, for whoever else would sound or belongs to the session. */
export const TavroLiveAudioContext = {
  get room() {
    return now.visit.room ?? null
  },
  get session() {
    return sessionNow()
  },
  get isPresenter() {
    return isHost()
  },
  /** The member goes out, back to the list of sessions. */
  leave() {
    leave(undefined, { hasLeft: true })
    go('live')
  },
}

export const TavroLiveRoom = { goLive, end: close, stopRecording }
export const TavroLiveHall = { endPrompt: askToEnd }

declare global {
  interface Window {
    TavroLiveAudioContext?: typeof TavroLiveAudioContext
    TavroLiveRoom?: typeof TavroLiveRoom
    TavroLiveHall?: typeof TavroLiveHall
  }
}

expose('TavroLiveAudioContext', TavroLiveAudioContext)
expose('TavroLiveRoom', TavroLiveRoom)
expose('TavroLiveHall', TavroLiveHall)

// ---- What the backend tells

let followed = ''
let endings: (() => void)[] = []
/** Hears of rights and hands as long as the member is in a session, or looks at its page. */
function follow(): void {
  const session = sessionNow()
  const isHere = state.view === 'session' || now.visit.room !== undefined
  const wanted = session && isHere ? `${session.id} ${session.status}` : ''
  if (wanted === followed) return
  for (const end of endings) end()
  if (!followed.startsWith(session?.id ?? ' ')) forget()
  followed = wanted
  if (session && wanted && isDue(session)) prepareRoom()
  endings = wanted
    ? [whenTold('meeting', checkRights, 4 * SECOND), whenTold('hands', readHands, 4 * SECOND)]
    : []
}

function forget(): void {
  forgetHands()
  forgetModeration()
  closePanels()
}

// ---- What members do

async function toggleSound(): Promise<void> {
  const { visit } = now
  const { room } = visit
  if (!room) return
  visit.problem = ''
  const wantsSound = now.isSilent || room.soundHeld
  now.isSilent = !wantsSound
  room.silence(!wantsSound)
  if (wantsSound && !(await room.playSound()))
    visit.problem = 'Tap Turn sound on again and check your phone volume.'
  redraw()
}

function saveData(): void {
  now.savesData = !now.savesData
  for (const { tracks } of people()) {
    for (const track of tracks) {
      if (!isSound(track.source)) (track as Partial<OthersTrack>).receive?.(now.savesData ? 'small' : 'large')
    }
  }
  toast(now.savesData ? 'Save data is on: a smaller picture that uses less data.' : 'Save data is off.')
  redraw()
}

/** What opens below the picture comes into view; a picture that covers the page gives way. */
function openPanel(panel: 'speakers' | 'more', section: string): void {
  setFull(false)
  toggle(panel)
  if (panels[panel]) requestAnimationFrame(() => bringToTop(byId(section)))
}

function leaveHall(): void {
  if (myHand()) void lowerMine()
  TavroLiveAudioContext.leave()
}

const HALL: Record<string, () => unknown> = {
  hand: toggleHand,
  join: watch,
  leave: leaveHall,
  end: () => askToEnd(sessionNow()!),
  remove: removeListener,
  speakers: () => openPanel('speakers', 'liveHands'),
  more: () => openPanel('more', 'liveAudioControls'),
  comments() {
    setFull(false)
    toggle('comments')
    if (panels.comments) reveal()
  },
}

const SOUND: Record<string, () => unknown> = {
  mic: toggleMicrophone,
  sound: toggleSound,
  lock: () => moderate('lock'),
  allow: () => moderate('allow'),
  'lock-all': () => moderate('lock-all'),
}

const VIEW: Record<string, () => unknown> = {
  flip: flipCamera,
  full: () => setFull(!isFullScreen()),
  menu: () => toggle('menu'),
  fit() {
    now.isWhole = !now.isWhole
    redraw()
  },
}

// A tap anywhere else, or on one of its buttons, closes the menu.
document.addEventListener('click', ({ target }) => {
  if (panels.menu && !(target as Element).closest('[data-lr="menu"]')) toggle('menu', false)
})
// A dialog over the picture closes by itself.
document.addEventListener('keydown', ({ key }) => {
  if (key !== 'Escape' || isCovered()) return
  if (panels.menu) toggle('menu', false)
  else if (isFullScreen()) setFull(false)
})

export default {
  adds: {
    'session-stage'(session) {
      attend(session)
      return stageArea(session)
    },
    'session-hall': hallArea,
  },
  everywhere() {
    followPage()
    follow()
  },
  taps: {
    'lk-preview': prepare,
    'lk-rejoin': () => goLive(sessionNow()!),
    'lk-watch': watch,
    'lk-save': saveData,
    'lk-rec': toggleRecording,
    'lk-share': () => (shown() ? stopShowing() : toggleScreen()),
    'lk-sl-pick': pickFile,
    'lk-sl-prev': () => turnPage(-1),
    'lk-sl-next': () => turnPage(1),
    'lk-sl-stop': stopShowing,
    'data-hall': (what) => HALL[what]?.(),
    'data-live-audio': (what) => SOUND[what]?.(),
    'data-live-camera': toggleCamera,
    'data-lr': (what) => VIEW[what]?.(),
    'data-lh': (what, { dataset }) => handTaps[what as keyof typeof handTaps]?.(dataset.id!),
    'data-teach-board': openBoard,
  },
  signedOut() {
    leave('')
    forget()
    clearBoard()
  },
  close() {
    const wasFull = isFullScreen()
    setFull(false)
    closeEndDialog()
    closeBoard()
    return wasFull
  },
  busy: () => isRecording() || now.visit.room !== undefined,
} satisfies Feature
