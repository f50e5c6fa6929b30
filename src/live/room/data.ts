import { wasUnreached } from '../../core/backend/backend'
import { failureOf } from '../../core/backend/call'
import { insist } from '../../core/backend/insist'
import { state } from '../../core/state'

/** What the member may do with microphones in a session, as the backend says; nothing else decides. */
export interface Rights {
  canSpeak: boolean
  /** A moderator has taken the microphone, in every session. */
  locked: boolean
  /** Holds a turn to speak. */
  invited: boolean
  canModerate: boolean
  /** Gives turns to others. */
  canManage: boolean
  permissions: { user_id: string; can_speak: boolean }[]
}

/** A lost packet must not silence a teacher. */
export async function rightsIn(session: string): Promise<Rights> {
  const { data, error } = await insist(() => state.sb!.rpc('live_audio_state', { p_session: session }))
  if (error) throw failureOf(error, 'Try reconnecting.')
  return data as unknown as Rights
}

/** Everybody sees whether a recording runs. Says whether they do; undefined when nobody has answered. */
export async function markRecording(session: string, recording: boolean): Promise<boolean | undefined> {
  const { data, error } = await insist(() =>
    state.sb!.from('live_sessions').update({ recording }).eq('id', session).eq('status', 'live').select('id'),
  )
  return error && wasUnreached(error) ? undefined : !error && data.length > 0
}

export interface Hand {
  user_id: string
  question: string
  status: 'waiting' | 'speaking'
  raised_at: string
}

export interface Line {
  /** The host and moderators see all, everybody else their own. */
  hands: Hand[]
  /** How many wait, and the member's own place among them. */
  count: number
  position: number | null
}

export async function handsIn(session: string): Promise<Line> {
  const [queue, hands] = await Promise.all([
    state.sb!.rpc('live_hand_queue', { p_session: session }),
    state
      .sb!.from('live_hands')
      .select('user_id, question, status, raised_at')
      .eq('session_id', session)
      .order('raised_at')
      .limit(200),
  ])
  const error = queue.error ?? hands.error
  if (error) throw error
  return { hands: hands.data as Hand[], ...(queue.data as unknown as Omit<Line, 'hands'>) }
}

export async function raiseHand(session: string, question: string): Promise<void> {
  let isUp = false
  const { error } = await insist(async (again) => {
    const answer = await state.sb!.from('live_hands').insert({ session_id: session, question })
    // Only the answer had got lost.
    isUp = again && answer.error?.code === '23505'
    return answer
  })
  if (!error || isUp) return
  if (error.code === '23505') throw new Error('Your hand is already up.')
  if (error.code === '42501')
    throw new Error('You can only raise your hand while the class is live and you are not muted.')
  throw failureOf(error)
}
