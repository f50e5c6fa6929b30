import { state, uid } from '../../core/state'
import { expose } from '../../ui/expose'
import { type Room, showMedia, type Track } from '../../ui/room/room'
import { loadSessions } from '../record'
import { renderSession } from '../session-body'
import { endSession } from '../status'
import { closeBoard, openBoard } from './board'
import { setHostCamera } from './camera'
import { askToEnd } from './end-dialog'
import { isFullScreen, reveal, setFull, syncFull } from './full'
import { checkHands } from './hand-alerts'
import { finishTurn, handsUp, myHand, readHands, toggleHand } from './hands'
import { close, followPage, goLive, join, leaveForList, prepare } from './joining'
import { checkRights, hearRights, rights, setMicrophone, toggleMicrophone } from './microphone'
import { members } from './microphone-panel'
import { microphoneChecked, stopTest } from './microphone-test'
import { canRecord, isRecording, recordingClock, stopRecording } from './recording/recording'
import { hasPicture, onStage, whoPresents } from './rules'
import { canShareScreen, mayGuestShare, screenTold, shareScreen } from './screen'
import { isBoardShown, showBoard, shown, stopShowing } from './sheets'
import { turnSound } from './sound'
import { isHost, isOn, now, own, people, redraw, sessionNow } from './visit'

// What the rest of the page, and pages of the town's own, may ask of a class and do in it. Getters answer from this moment.

/** The room, the session and the member in it. */
const TavroLiveAudioContext = {
  get client() {
    return state.sb
  },
  get userId() {
    return uid()
  },
  /** The session that the member is in, or whose page is open. */
  get session() {
    return sessionNow()
  },
  get room() {
    return now.visit.room ?? null
  },
  get connectionState() {
    return now.visit.state
  },
  get connectionError() {
    return now.visit.error
  },
  get active() {
    return now.visit.room !== undefined || state.view === 'session'
  },
  get liveView() {
    return state.view === 'session'
  },
  get isPresenter() {
    return isHost()
  },
  get meeting() {
    return sessionNow()?.mode === 'meeting'
  },
  get members() {
    return members()
  },
  get currentSpeakers() {
    return people().flatMap(({ id, speaking }) => (speaking ? [id] : []))
  },
  refreshSessions: loadSessions,
  render: redraw,
  refreshPresentation: redraw,

  /** The host's camera and microphone, seen by nobody else yet. */
  setup: prepare,
  get isStarting() {
    return now.visit.starting
  },
  join: () => (now.visit.session ? join() : undefined),
  leave: leaveForList,
  get userLeft() {
    return now.visit.hasLeft
  },
  /** `next` is the time of the next meeting. */
  async endSession(summary: string, next?: string | null): Promise<void> {
    const session = sessionNow()
    if (session) await endSession(session.id, summary, next || null)
  },

  get microphone() {
    return own('microphone')
  },
  setMicrophone,
  async setHostCamera(on: boolean): Promise<void> {
    if (now.visit.room && isHost()) await setHostCamera(on)
  },
  get soundOff() {
    return now.isSilent
  },
  get needsAudio() {
    return now.visit.room?.soundHeld ?? false
  },
  toggleSound: turnSound,

  get hasVideo() {
    return hasPicture(onStage(people(), sessionNow()?.hostId ?? ''))
  },
  get canShareScreen() {
    return mayGuestShare()
  },
  get iAmSharing() {
    return isOn('screen_share')
  },
  shareMyScreen: shareScreen,
  shareTeachingBoard: showBoard,
  stopTeachingBoard: () => (isBoardShown() ? stopShowing() : undefined),

  get media() {
    const { pages = 0, page = 0 } = shown() ?? {}
    return {
      recording: isRecording(),
      clock: recordingClock(),
      canRecord: canRecord(),
      canShare: canShareScreen(),
      sharing: own('screen_share') !== undefined,
      sharePending: now.visit.asksForScreen,
      shareError: screenTold(),
      slides: shown() !== null,
      pages,
      page,
      hasCamera: own('camera') !== undefined,
      live: now.visit.state === 'live',
      board: isBoardShown(),
    }
  },
}

/** Its picture. */
const TavroLiveStage = {
  /** Shows a track in a video element, and leaves one alone that shows it already. */
  bind(video: HTMLVideoElement, track: Track | null): void {
    Object.assign(video, { muted: true, autoplay: true, playsInline: true })
    const before = bound.get(video)
    if (before === track) return
    if (track) bound.set(video, track)
    else bound.delete(video)
    before?.detach(video)
    if (track) track.attach(video)
    else showMedia(video, undefined)
  },
  /** The shared screen that members see, and whose it is. */
  presentation(room: Room | null, hostId: string) {
    const person = room && whoPresents([room.me, ...room.others], hostId)
    if (!person) return null
    const track = person.tracks.find(({ source, muted }) => source === 'screen_share' && !muted)
    return { track, local: person === room.me, identity: person.id }
  },
  renderSession,
  toggleScreen: () => setFull(!isFullScreen()),
  closeScreen: () => setFull(false),
  syncScreen: syncFull,
  reveal,
}
const bound = new WeakMap<HTMLVideoElement, Track>()

/** What the member may do with their microphone. */
const TavroLiveAudio = {
  get state() {
    const { canSpeak: allowed, checked, locked, invited, canModerate: moderator } = rights
    return { allowed, checked, locked, invited, moderator }
  },
  mount: () => checkRights().catch(() => {}),
  refresh: redraw,
  resync: () => checkRights().catch(() => {}),
  toggleMicrophone,
}

/** What stands under the picture. */
const TavroLiveHall = {
  /** The host's camera goes on with the class. */
  get cameraEnabled() {
    return now.withCamera
  },
  set cameraEnabled(on) {
    now.withCamera = on
    redraw()
  },
  /** The microphone is about to be needed. */
  prepareToStart: () => stopTest(),
  microphoneChecked,
  setAudioState: hearRights,
  endPrompt: askToEnd,
  mount() {
    followPage()
    redraw()
  },
  refresh: redraw,
}

const TavroLiveHands = {
  get state() {
    return { mine: myHand() ?? null, count: handsUp() }
  },
  toggleHand,
  finishTurn,
  async mount(): Promise<void> {
    await Promise.all([readHands(), checkHands()]).catch(() => {})
  },
  /** Whether hands are up in any class that the member leads. */
  check: checkHands,
}

const TavroTeachingBoard = { open: openBoard, close: closeBoard }

/** For the sessions themselves, which begin and end with their room. */
const TavroLiveRoom = { goLive, end: close, stopRecording }

declare global {
  interface Window {
    TavroLiveAudioContext?: typeof TavroLiveAudioContext
    TavroLiveStage?: typeof TavroLiveStage
    TavroLiveAudio?: typeof TavroLiveAudio
    TavroLiveHall?: typeof TavroLiveHall
    TavroLiveHands?: typeof TavroLiveHands
    TavroTeachingBoard?: typeof TavroTeachingBoard
    TavroLiveRoom?: typeof TavroLiveRoom
  }
}

expose('TavroLiveAudioContext', TavroLiveAudioContext)
expose('TavroLiveStage', TavroLiveStage)
expose('TavroLiveAudio', TavroLiveAudio)
expose('TavroLiveHall', TavroLiveHall)
expose('TavroLiveHands', TavroLiveHands)
expose('TavroTeachingBoard', TavroTeachingBoard)
expose('TavroLiveRoom', TavroLiveRoom)
