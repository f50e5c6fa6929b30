import { type OwnTrack, openScreen, type Sending, stopAll } from '../../ui/room/room'
import { toast } from '../../ui/toast'
import { isApple, screenProblem } from './rules'
import { isHost, now, own, redraw, send, sessionNow, switchOff, type Visit } from './visit'

export const canShareScreen = () => 'getDisplayMedia' in (navigator.mediaDevices ?? {})

/** In a meeting guests show something too. */
export const mayGuestShare = () =>
  !isHost() &&
  canShareScreen() &&
  sessionNow()?.mode === 'meeting' &&
  now.visit.room?.rights.has('screen_share') === true

const WHOLE_SCREEN = {
  video: { width: 1920, height: 1080, frameRate: 15 },
  audio: true,
  preferCurrentTab: false,
  selfBrowserSurface: 'include',
  surfaceSwitching: 'include',
  systemAudio: 'include',
} as DisplayMediaStreamOptions

/** Letters need sharp edges more than smooth motion. */
const PICTURE: Sending = { codec: 'h264', bitrate: 2_500_000, frames: 15 }

export const toggleScreen = () => shareScreen().catch(({ message }) => toast(message))

/** What it had to say, as long as that stands under the controls. */
export const screenTold = () => (now.visit.problem === told ? told : '')
let told = ''

function tell(visit: Visit, problem: string): void {
  told = visit.problem = problem
}

/**
 * Shares the member's screen, or stops sharing it. The browser asks which one, and may be slow about it. Fails with a
 * sentence for the member.
 */
export async function shareScreen(): Promise<void> {
  const { visit } = now
  if (!visit.room) throw new Error('Join the meeting first.')
  if (own('screen_share')) {
    stopScreen()
    return toast('You stopped sharing your screen.')
  }
  if (visit.asksForScreen) {
    throw new Error('Screen sharing is still starting. Complete or stop sharing in the system panel first.')
  }
  const apple = isApple(navigator)
  Object.assign(visit, { asksForScreen: true, problem: '' })
  redraw()
  toast(
    apple
      ? 'Approve sharing in Safari’s system panel, then return to Tavro. Your microphone carries your voice; device playback audio is not included.'
      : 'To show your whole computer screen, choose Entire Screen, select your display, then click Share. You can also choose a window or tab.',
  )
  const patience = setTimeout(() => {
    tell(
      visit,
      'Still waiting for screen sharing. Complete the system panel and return to Tavro. If it remains stuck, stop sharing there and try again.',
    )
    redraw()
  }, 15_000)
  let tracks: OwnTrack[] = []
  try {
    tracks = await openScreen(apple ? { video: true } : WHOLE_SCREEN)
    for (const track of tracks) {
      const isPicture = track.source === 'screen_share'
      if (isPicture) track.media.contentHint = 'detail'
      await send(visit, track, isPicture ? PICTURE : {})
    }
    visit.problem = ''
    if (own('screen_share'))
      toast('Screen share connected. Return to Tavro if the system sharing panel is still open.')
  } catch (error) {
    // The room may have refused the first of them.
    stopAll(tracks)
    if (visit.over) return
    stopScreen()
    tell(visit, screenProblem(error as Error, apple))
    throw new Error(told, { cause: error })
  } finally {
    clearTimeout(patience)
    visit.asksForScreen = false
    redraw()
  }
}

export const stopScreen = () => switchOff(own('screen_share'), own('screen_share_audio'))
