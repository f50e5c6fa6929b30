/*
 * Ties a live session to the rest of the app: the exported feature draws the stage and the hall,
 * maps tapped attributes to actions in the neighbouring modules, and cleans up when the member
 * signs out. Each run of `everywhere` calls `follow`, which compares the session and the visit
 * with what it listened to before and changes its listeners only when they differ. Panels, full
 * screen and the visit in `now` are shared state, so taps, document listeners and the `close` hook
 * act on the same values.
 */
import type { Feature } from '../../core/features/feature'
import { whenTold } from '../../core/news/told'
import { isCovered } from '../../core/page/focus'
import { state } from '../../core/state'
import { SECOND } from '../../lib/time'
import { byId } from '../../ui/draw'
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
import { finishTurn, forgetHands, handTaps, readHands, toggleHand } from './hands'
import { attend, followPage, goLive, join, leave, leaveForList, prepare } from './joining'
import './keyboard'
import { unmarkPage } from './marks'
import { checkRights, toggleMicrophone } from './microphone'
import { forgetModeration, moderate, removeListener } from './microphone-panel'
import { stopTest, testMicrophone } from './microphone-test'
import { closePanels, panels, toggle } from './panels'
import { isRecording, sayItEndsNow, toggleRecording } from './recording/recording'
import { toggleScreen } from './screen'
import { pickFile, shown, stopShowing, turnPage } from './sheets'
import { toggleSound } from './sound'
import { stageArea } from './stage'
import { isHost, now, people, redraw, sessionNow } from './visit'
import './offered'
import './room.css'

// ---- What the backend tells

let followed = ''
/**
 * What `whenTold` handed back for the current listeners. `follow` calls them before it listens
 * anew, or the old ones would go on beside the new.
 */
let endings: (() => void)[] = []
/** Hears of rights and hands as long as the member is in a session, or looks at its page. */
function follow(): void {
  const session = sessionNow()
  const isHere = state.view === 'session' || now.visit.room !== undefined
  // Id and status make one key, such as `s1 live`; an empty key means nothing to hear. While the
  // key stays the same, the early return leaves the running listeners alone. A change from `s1
  // scheduled` to `s1 live` starts them afresh.
  const wanted = session && isHere ? `${session.id} ${session.status}` : ''
  if (wanted === followed) return
  for (const end of endings) end()
  // A new status of the same session keeps hands and panels, as `s1 scheduled` starts with `s1`.
  // Without a session the fallback is a space, which matches neither an empty key nor one that
  // begins with an id, so they are forgotten. This has to read `followed` before the next line
  // overwrites it.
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

function saveData(): void {
  now.savesData = !now.savesData
  for (const { tracks } of people()) {
    for (const track of tracks) {
      // Sound keeps its quality. Tracks without a `receive` method are passed over.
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
  // Waits a frame, which gives the page time to draw the section. A tap that closed the panel
  // moves nothing.
  if (panels[panel]) requestAnimationFrame(() => bringToTop(byId(section)))
}

/** A host who goes ends the class. */
function leaveHall(): void {
  // A host is asked first and has not left yet; a guest goes at once, without waiting for
  // `finishTurn`.
  if (isHost()) return askToEnd(sessionNow()!)
  void finishTurn()
  leaveForList()
}

/**
 * Keys are values of `data-hall`. An unknown one does nothing, since the call in `taps` is
 * optional.
 */
const HALL: Record<string, () => unknown> = {
  hand: toggleHand,
  join,
  leave: leaveHall,
  end: () => askToEnd(sessionNow()!),
  'cancel-end': closeEndDialog,
  test: testMicrophone,
  'stop-test': () => stopTest('Test stopped. Tap Test microphone when ready.'),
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

const toggleFull = () => setFull(!isFullScreen())

function toggleFit(): void {
  now.isWhole = !now.isWhole
  redraw()
}

const VIEW: Record<string, () => unknown> = {
  flip: flipCamera,
  full: toggleFull,
  menu: () => toggle('menu'),
  fit: toggleFit,
  meetshare: toggleScreen,
}

// A tap anywhere else, or on one of its buttons, closes the menu.
document.addEventListener('click', ({ target }) => {
  // The menu button is left to its own handler: closing the menu here too would make the two
  // toggles cancel out.
  if (panels.menu && !(target as Element).closest('[data-lr="menu"]')) toggle('menu', false)
})
// A dialog over the picture closes by itself.
document.addEventListener('keydown', ({ key }) => {
  if (key !== 'Escape' || isCovered()) return
  // One press undoes one layer: the menu first, full screen with the next.
  if (panels.menu) toggle('menu', false)
  else if (isFullScreen()) setFull(false)
})

addEventListener('pagehide', sayItEndsNow)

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
    unmarkPage()
  },
  taps: {
    'lk-preview': prepare,
    'lk-rejoin': () => goLive(sessionNow()!),
    'lk-watch': join,
    'lk-leave': () => leave(undefined, { hasLeft: true }),
    'lk-audio': toggleSound,
    'lk-mic': toggleMicrophone,
    'lk-cam': toggleCamera,
    'lk-flip': flipCamera,
    'lk-full': toggleFull,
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
    'data-live-fit': toggleFit,
    'data-lr': (what) => VIEW[what]?.(),
    'data-lh': (what, { dataset }) => handTaps[what as keyof typeof handTaps]?.(dataset.id!),
    'data-teach-board': openBoard,
  },
  async signingOut() {
    sayItEndsNow()
    leave('')
  },
  signedOut() {
    sayItEndsNow()
    leave('')
    forget()
    clearBoard()
  },
  close() {
    // Read before `setFull(false)`, which would change the answer. Only full screen counts for the
    // result, not a dialog or the board.
    const wasFull = isFullScreen()
    setFull(false)
    closeEndDialog()
    closeBoard()
    return wasFull
  },
  busy: () => isRecording() || now.visit.room !== undefined,
} satisfies Feature
