import { html, render } from 'lit-html'
import { Refusal } from '../../core/backend/call'
import { isMeKnown, profileComplete, whenMeKnown } from '../../core/people/rights'
import { holdBelow } from '../../ui/held-below'
import { icon } from '../../ui/icon'
import { type End, isInRoom, type OwnTrack, openMicrophone, Room, whyNoRoom } from '../../ui/room/room'
import { HANG_UP, MIC_OFF } from '../../ui/room/signs'
import { toast } from '../../ui/toast'
import { passTo, roomCall } from './data'
import { now } from './now'
import './calls.css'

// The voice call of a room or group: always there, nobody is rung, and whoever may write there hears the others on it.

interface Voice {
  slug: string
  title: string
  room: Room
  microphone?: OwnTrack
  busy: boolean
  /** The room is entered: from here on a second tap does not take over. */
  isIn: boolean
}

const DOUBLE_TAP = 400

let voice: Voice | null = null
let bar: HTMLElement | undefined

export async function joinVoice(slug: string, name: string): Promise<void> {
  if (!isMeKnown()) await whenMeKnown()
  if (voice?.isIn && voice.slug === slug) return toast('You are already on this call.')
  if (!profileComplete()) return toast('Sign in and finish your profile to use voice calls.')
  if (window.TavroLiveAudioContext?.room) return toast('Leave Tavro Live before starting a room call.')
  // One that is still being set up gives way.
  if (!voice?.isIn) leaveVoice(true)
  if (now.call || isInRoom()) return toast('Leave your current call first.')
  if (whyNoRoom()) return toast(whyNoRoom())

  const room = new Room({
    changed: draw,
    ended(reason) {
      if (voice !== own) return
      leaveVoice(true)
      toast(ENDS[reason])
    },
  })
  const own: Voice = { slug, title: name || 'Room', room, busy: true, isIn: false }
  voice = own
  try {
    await enter(own)
  } catch (error) {
    if (voice !== own) return
    leaveVoice(true)
    toast(reasonOf(error as Error))
  }
}

const ENDS: Record<End, string> = {
  closed: 'The voice call is over.',
  elsewhere: 'You joined this call on another page.',
  removed: 'You are no longer on this voice call.',
  lost: 'The connection to the voice call was lost. Join again when you are back online.',
  left: 'You left the voice call.',
}

async function enter(own: Voice): Promise<void> {
  const call = await roomCall(own.slug)
  if (voice !== own) return
  const microphone = await openMicrophone()
  own.microphone = microphone
  // Each attempt lets go of its own microphone.
  if (voice !== own) return microphone.stop()
  // A pass does not hold for as long as the browser's question may stay open.
  const pass = await passTo(call).catch(() => {
    throw new Refusal('Could not connect the call. Please try again.')
  })
  if (!(await own.room.enter(pass))) return
  own.isIn = true
  draw()
  await own.room.publish(microphone)
  own.busy = false
  draw()
}

function reasonOf(error: Error): string {
  if (error instanceof Refusal) return error.message
  if (error.name === 'NotAllowedError') {
    return 'Microphone access was declined. Allow it in your settings to join the call.'
  }
  return error.name === 'NotLoadedError' ? 'The call could not load.' : 'The call could not start.'
}

export function leaveVoice(quiet = false): void {
  if (!voice) return
  const { room, microphone } = voice
  voice = null
  room.leave()
  microphone?.stop()
  draw()
  if (!quiet) toast('You left the voice call.')
}

export async function useVoice(control: string): Promise<void> {
  if (control === 'leave') return leaveVoice()
  if (!voice?.isIn || voice.busy) return
  const own = voice
  own.busy = true
  try {
    if (own.microphone!.muted) await own.microphone!.unmute()
    else await own.microphone!.mute()
  } catch {
    toast('The microphone could not change.')
  }
  draw()
  // A hurried finger taps twice, and believes to be silent.
  await new Promise((done) => setTimeout(done, DOUBLE_TAP))
  own.busy = false
  draw()
}

function draw(): void {
  now.voice = voice?.isIn ? voice.title : undefined
  if (!voice?.isIn) {
    bar?.remove()
    bar = undefined
    return holdBelow()
  }
  if (!bar) {
    bar = document.createElement('section')
    bar.className = 'voice-bar held-bar on-sky'
    bar.setAttribute('aria-label', 'Room voice call')
    document.body.append(bar)
  }
  const { title, room, microphone, busy } = voice
  const people = [{ ...room.me, name: 'You' }, ...room.others]
  const isOn = Boolean(microphone && !microphone.muted && !microphone.ended)
  render(
    html`
      <p>
        <i class="voice-dot"></i> 🔊 <b>${title}</b> · voice call
        <span>${room.state === 'reconnecting' ? 'Reconnecting…' : `${people.length} on the call`}</span>
      </p>
      <ul>
        ${people.map(
          ({ name, speaking }) =>
            html`<li class="chip ${speaking ? 'speaks' : ''}">${name || 'Member'}${speaking ? ' 🔊' : ''}</li>`,
        )}
      </ul>
      <div>
        <button
          class="call-round ${isOn ? '' : 'off'}"
          type="button"
          data-rv="mic"
          aria-label=${isOn ? 'Mute' : 'Unmute'}
          ?disabled=${busy}
        >
          ${icon(isOn ? 'mic' : MIC_OFF)}
        </button>
        <button class="call-round stop" type="button" data-rv="leave" aria-label="Leave call">${icon(HANG_UP)}</button>
      </div>
      <small>Everyone in this room can join. Tavro doesn't record calls.</small>
    `,
    bar,
  )
  holdBelow(bar)
}
