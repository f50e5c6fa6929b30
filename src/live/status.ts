import { rowsChanged } from '../core/backend/backend'
import { explain } from '../core/backend/call'
import { insist } from '../core/backend/insist'
import type { Database } from '../core/database.types'
import { state } from '../core/state'
import { toast } from '../ui/toast'
import { loadSessions, sessionNamed } from './record'
import type { LiveSession } from './rules'

type Change = Database['public']['Tables']['live_sessions']['Update']

/** Changes a session and says so. Resolves to whether it was changed. */
async function change(id: string, what: Change, done: string): Promise<boolean> {
  const result = await insist(() => state.sb!.from('live_sessions').update(what).eq('id', id).select('id'))
  if (result.error) {
    toast(explain(result.error))
    return false
  }
  if (!rowsChanged(result)) {
    toast('You can’t change this class.')
    return false
  }
  toast(done)
  await loadSessions()
  return true
}

/** Goes live: from the device in hand, or with the host's channel, whose link must be there. */
export async function goLive(session: LiveSession): Promise<void> {
  const { id, stream } = session
  const markLive = (done: string) => change(id, { status: 'live' }, done)
  if (stream === 'youtube') await markLive('You are live!')
  else await window.TavroLiveRoom?.goLive(session, () => markLive('You are live! Members can watch now.'))
}

/** Ends it for everybody. `next` is the time of the next meeting. Resolves to whether it has ended. */
export async function endSession(id: string, summary: string, next: string | null): Promise<boolean> {
  const session = sessionNamed(id)
  if (!session) return false
  const { TavroLiveRoom: room } = window
  const inRoom = session.stream === 'livekit'
  // The recording is saved on the host's device before everybody leaves.
  if (inRoom) await room?.stopRecording()
  const ended = await change(
    id,
    { status: 'ended', summary, next_meeting_at: next },
    inRoom
      ? 'Class ended. Thanks for hosting!'
      : 'Class ended. Its recording stays here for members to rewatch.',
  )
  if (ended && inRoom) await room?.end(id)
  return ended
}

export const cancelSession = (id: string) => change(id, { status: 'cancelled' }, 'Class cancelled')
