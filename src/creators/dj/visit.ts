import { sayLast } from '../../core/backend/say-last'
import { whenTold } from '../../core/news/told'
import { isMine } from '../../core/people/people'
import { SECOND } from '../../lib/time'
import { byId } from '../../ui/draw'
import { merged } from '../../ui/merged'
import { type End, isInRoom, OwnTrack, Room } from '../../ui/room/room'
import { soundIsFor } from '../sound'
import { act, endForAll, type Message, passTo, type Status, sayGone, sayListening, statusOf } from './data'
import { Desk } from './desk'
import { type Picture, startPicture } from './picture'
import type { Show } from './rules'

// The show that the member is in, as its DJ or as a listener. All that belongs to it hangs on its own record: what comes late
// concerns a show that is over, and is dropped.

export interface Visit {
  show: Show
  /** The DJ's own; listeners have none. */
  desk?: Desk
  room: Room
  picture: Picture
  status?: Status
  /** Oldest first. */
  chat: Message[]
  recording?: { stop(): Promise<Blob> }
  /** Everybody is in their place: the DJ is heard, or the listener hears. */
  isOn: boolean
  over: boolean
  /** Something that shows is another now. */
  changed: () => void
  /** Ends what runs beside it. */
  rest: () => void
}

export const now = {
  visit: null as Visit | null,
  /** Tells the member what happened. */
  say: (_line: string): void => {},
  changed: (): void => {},
  /** The show is over, and why. */
  ended: (_why: string): unknown => undefined,
  /** The DJ must tap before anybody hears them. */
  needsTap: (): void => {},
}

/** A show is off the air for newcomers after 90 seconds without a sign of life. */
const BEAT = 28 * SECOND

/** Call it straight from a tap: it lets the browser play. */
export async function join(show: Show): Promise<void> {
  if (now.visit) return
  if (isInRoom()) throw new Error('Leave your current call or Live session before joining a DJ show.')
  soundIsFor('playback')
  const own = begin(show)
  try {
    const pass = await passTo(show.id)
    if (own.over || !(await own.room.enter(pass))) return
    if (own.desk) await broadcast(own, own.desk)
    if (own.over) return
    own.isOn = true
    own.changed()
    follow(own)
  } catch (error) {
    if (own.over) return
    void leave(own)
    if ((error as Error).name === 'NotLoadedError') throw new Error('The audio player could not load.')
    throw error
  }
}

function begin(show: Show): Visit {
  const isHost = isMine(show.host_id)
  const own: Visit = {
    show,
    desk: isHost ? new Desk((line) => own.over || now.say(line), changed) : undefined,
    room: new Room({
      changed,
      ended: (reason) => endedBy(own, reason),
    }),
    picture: startPicture(() => own),
    chat: [],
    isOn: false,
    over: false,
    changed,
    rest: () => {},
  }
  let stood = ''
  function changed(): void {
    if (own.over) return
    const stands = standing(own)
    if (stands !== stood) {
      stood = stands
      now.say(stands)
      if (stands === PAUSED) now.needsTap()
    }
    now.changed()
  }
  now.visit = own
  now.say('')
  return own
}

const ENDS: Record<End, string> = {
  closed: 'This show has ended.',
  elsewhere: 'You are in this show on another page now.',
  removed: 'You are no longer in this show.',
  lost: 'The connection to the show was lost. Join again when you are back online.',
  left: 'You left the show.',
}

/** Not by the member. Whoever has left already hears nothing of it. */
function endedBy(own: Visit, reason: End): void {
  if (!own.over) void leave(own, reason === 'left').then(() => now.ended(ENDS[reason]))
}

async function broadcast(own: Visit, desk: Desk): Promise<void> {
  const { room, show } = own
  await room.publish(new OwnTrack('microphone', desk.broadcast), { music: true })
  if (!own.over) await act(show.id, show.status === 'approved' ? 'start' : 'heartbeat')
}

const PAUSED = 'Your sound desk is paused. Tap Enable sound to resume broadcasting.'
const WAITING = 'Connected, waiting for the DJ to send audio.'

/** What the member is told of the sound, each time that it becomes another. */
function standing({ isOn, desk, room }: Visit): string {
  if (!isOn) return ''
  if (room.state === 'reconnecting') return 'Checking the connection…'
  if (desk) {
    return desk.isHeld ? PAUSED : 'You are live. Choose music and press Play, or turn on your microphone.'
  }
  if (room.soundHeld) return 'Tap Enable sound to listen.'
  return hasSound(room) ? 'Listening to the DJ.' : WAITING
}

const hasSound = ({ others }: Room) => others.some(({ tracks }) => tracks.length)

/** Says again and again that the member is there, and hears what the others do. */
function follow(own: Visit): void {
  const look = merged(async () => {
    if (own.over) return false
    try {
      hear(own, await statusOf(own.show.id, own.chat.at(-1)?.id))
      if (isUnsure && !own.over) now.say(standing(own))
      isUnsure = false
    } catch (error) {
      if (own.over) return false
      isUnsure = true
      now.say((error as Error).message)
      setTimeout(look, 5 * SECOND)
    }
    return undefined
  })
  let isUnsure = false
  const beat = async () => {
    await (own.desk ? act(own.show.id, 'heartbeat') : sayListening(own.show.id)).catch(() => {})
    await look()
  }
  const beats = setInterval(beat, BEAT)
  const deaf = whenTold('dj', look, 5 * SECOND, { inBackground: true, asksFirst: false })
  own.rest = () => {
    clearInterval(beats)
    deaf()
  }
  void beat()
}

function hear(own: Visit, status: Status): void {
  if (own.over) return
  if (status.status !== 'live') return endedBy(own, 'closed')
  own.status = status
  own.chat = [...own.chat, ...status.comments.reverse()].slice(-50)
  now.changed()
  if (status.comments.length) showNewest()
}

/** The newest message stands at the end of the chat. */
export const showNewest = () => byId('djComments')?.scrollTo(0, Number.MAX_SAFE_INTEGER)

/**
 * Lets go of the show. Whoever leaves by themselves says so, and a DJ ends the show with that. What was recorded is offered
 * for saving.
 */
export async function leave(own: Visit, isMeant = false): Promise<void> {
  if (own.over) return
  own.over = true
  now.visit = null
  own.rest()
  const said = isMeant && (own.desk ? endForAll(own.show.id) : sayGone(own.show.id)).catch(() => {})
  // The recording hears the desk to its end.
  await own.recording?.stop()
  own.picture.stop()
  own.room.leave()
  own.desk?.close()
  soundIsFor('auto')
  now.changed()
  await said
}

/** The page closes: there is time for one word. */
export function leaveAtOnce(own: Visit): void {
  if (own.desk) sayLast('tav_dj_action', { p_show: own.show.id, p_action: 'end' })
  else sayLast('tav_dj_leave', { p_show: own.show.id })
  void leave(own)
}

/** Straight from a tap, as phones want it. */
export async function enableSound(own: Visit): Promise<void> {
  const { desk, room } = own
  const [, heard] = await Promise.all([desk?.resume(), room.playSound()]).catch(() => [undefined, false])
  if (!heard) throw new Error('Sound needs another tap. Check media volume and tap Enable sound.')
  own.changed()
  now.say(
    desk
      ? 'Sound desk enabled. Choose music and press Play, or turn on your microphone.'
      : hasSound(room)
        ? 'Listening to the DJ. Use your media volume controls.'
        : WAITING,
  )
}

/** Begins to record the show on this device, or ends that. Everybody in the show is told meanwhile. */
export async function toggleRecording(own: Visit): Promise<void> {
  if (own.recording) return void (await own.recording.stop())
  await act(own.show.id, 'record-on')
  const recorded = () => {
    own.recording = undefined
    now.changed()
    act(own.show.id, 'record-off').catch(() => {})
  }
  try {
    const recording = await window.TavroRecorder!.start({
      audioTracks: () => [own.desk!.broadcast],
      videos: () => [{ video: own.picture.canvas, name: 'Tavro DJ Booth' }],
      title: own.show.title,
      onStop: recorded,
    })
    own.recording = recording
    if (own.over) await recording.stop()
  } catch (error) {
    recorded()
    throw error
  }
}
