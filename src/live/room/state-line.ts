import { myHand } from './hands'
import { rights } from './microphone'
import { isHost, isIn, isOn, now, sessionNow } from './visit'

/** In one line, what the member's microphone does and what they wait for. */
export function stateLine(): string {
  if (!isIn() && !isHost()) return 'Join to listen'
  if (!isIn()) {
    return sessionNow()?.status === 'live'
      ? 'Not connected · tap Reconnect camera'
      : 'Not live yet · start when you are ready'
  }
  if (now.visit.state === 'reconnecting') return 'Reconnecting · microphone stays under your control'
  if (rights.locked && !rights.canSpeak) return 'Muted by moderator · listening only'
  if (isOn('microphone')) return 'Your microphone is on'
  if (rights.invited) return 'Your turn · tap Mic to speak'
  return myHand() ? 'Waiting for your turn · microphone off' : 'Listening · microphone off'
}
