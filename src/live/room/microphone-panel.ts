import { html, nothing } from 'lit-html'
import { nameOf } from '../../core/people/people'
import { state } from '../../core/state'
import { askRoom } from '../ask-room'
import type { LiveSession } from '../rules'
import { checkRights, isTurning, rights } from './microphone'
import { isHost, isIn, isOn, now, own, people, redraw } from './visit'

// "Live settings": the member's own sound in full words, and what moderators may do with the microphones of others.

const COPY = {
  lock: 'Member muted across all lives until a moderator allows their microphone.',
  allow: 'Moderator mute lifted. The host can now invite this member to speak.',
  'lock-all': 'Members are locked to listening only, including future lives, until a moderator allows them.',
}

/** Whom a moderator has chosen, and what became of it. */
let chosen = ''
let isBusy = false
let status = ''
let problem = ''

export function forgetModeration(): void {
  chosen = status = problem = ''
}

export async function moderate(kind: keyof typeof COPY): Promise<void> {
  if (isBusy || !rights.canModerate || (kind !== 'lock-all' && !chosen)) return
  await work(async () => {
    const { updated } = await askRoom<{ updated?: boolean }>(
      'moderate-audio',
      now.visit.session,
      { target: kind === 'lock-all' ? null : chosen, allow: kind === 'allow', all: kind === 'lock-all' },
      'Microphone access could not be updated.',
    )
    if (!updated) throw new Error('The live server did not confirm the microphone update.')
    return COPY[kind]
  })
}

export async function removeListener(): Promise<void> {
  if (!chosen) return work(() => Promise.reject(new Error('Choose a listener first.')))
  if (!confirm('Remove this listener? They cannot rejoin this session.')) return
  const turn = { target: chosen, turn: 'remove' }
  await work(async () => {
    await askRoom('hall-turn', now.visit.session, turn, 'Removal was not confirmed. Try again.')
    chosen = ''
    return 'Listener removed from this session.'
  })
}

async function work(change: () => Promise<string>): Promise<void> {
  isBusy = true
  status = problem = ''
  redraw()
  try {
    status = await change()
    await checkRights()
  } catch (error) {
    problem = (error as Error).message
  }
  isBusy = false
  redraw()
}

export function microphonePanel(session: LiveSession) {
  const isSilent = now.isSilent || now.visit.room?.soundHeld
  const [hasMic, hasCamera] = [isOn('microphone'), isOn('camera')]
  const mayTurn = rights.checked && rights.canSpeak && (isIn() || isHost())
  return html`
    <h3>🎤 Live sound &amp; microphone</h3>
    <p role="status" class=${rights.checked && !rights.canSpeak ? 'lr-refused' : ''}>${stands()}</p>
    <div class="row-of">
      <button
        class=${hasMic ? 'btn pressed' : 'btn primary'}
        type="button"
        data-live-audio="mic"
        ?disabled=${isTurning() || !mayTurn}
      >
        ${isTurning() ? 'Please wait…' : hasMic ? '🎤 Turn microphone off' : isHost() && !own('microphone') ? 'Set up camera & microphone' : '🎤 Turn microphone on'}
      </button>
      ${
        isIn()
          ? html`<button class="btn ${hasCamera ? 'pressed' : ''}" type="button" data-live-camera="toggle" ?disabled=${!mayTurn}>
              ${hasCamera ? 'Camera on · turn off' : 'Camera off · turn on'}
            </button>`
          : nothing
      }
      <button class="btn" type="button" data-live-audio="sound" ?disabled=${!isIn()}>
        ${isSilent ? '🔊 Turn sound on' : '🔊 Sound on · tap to mute'}
      </button>
    </div>
    <p class="soft">
      ${rights.canSpeak && !isHost() ? 'You may choose to share your camera while invited to speak.' : nothing}
      ${
        rights.canSpeak
          ? 'Your camera only starts when you tap. Everyone in this live can see shared cameras. Announced recordings save the host camera, shared screen and sound; guests are excluded.'
          : 'Raise your hand. Once the host invites you, you can turn on your camera and microphone.'
      }
      Allowing a microphone never turns it on automatically. If you cannot hear, tap Turn sound on and check your phone
      volume.
    </p>
    ${rights.canModerate ? moderation(session) : nothing}
  `
}

function stands(): string {
  if (!rights.checked) return 'Checking microphone permission…'
  if (rights.locked && !rights.canSpeak) return '🔒 Muted by moderator — listening only'
  if (!rights.canSpeak) return 'Listening · raise your hand to ask for a turn'
  if (isOn('microphone')) return '🟢 Your microphone is on'
  return isHost() ? 'Your microphone is off' : 'Your microphone is allowed, but off'
}

/** Everybody in the session and everybody whom the page knows, by name. */
export function members() {
  const ids = new Set([
    ...people().map(({ id }) => id),
    ...rights.permissions.map((one) => one.user_id),
    ...state.people.keys(),
  ])
  return [...ids].map((id) => ({ id, name: nameOf(id) })).sort((a, b) => a.name.localeCompare(b.name))
}

function moderation(session: LiveSession) {
  const may = rights.permissions.find(({ user_id }) => user_id === chosen)?.can_speak
  const button = (kind: string, label: string, needsMember: boolean) => html`<button
    class="btn small"
    type="button"
    data-live-audio=${kind}
    ?disabled=${isBusy || (needsMember && !chosen)}
  >${label}</button>`
  return html`<div class="well stack">
    <h3>Moderator microphone controls</h3>
    <p class="soft">
      Locks stay across all future live sessions until a moderator allows the member again. The presenter is excluded
      from Mute all.
    </p>
    <label class="field">
      Choose a member
      <select
        id="liveAudioMember"
        ?disabled=${isBusy}
        @change=${(event: Event) => {
          chosen = (event.target as HTMLSelectElement).value
          status = problem = ''
          redraw()
        }}
      >
        <option value="">Choose a member…</option>
        ${members()
          .filter(({ id }) => id !== session.hostId)
          .map(({ id, name }) => html`<option value=${id} ?selected=${id === chosen}>${name}</option>`)}
      </select>
    </label>
    ${chosen ? html`<p>Current permission: <b>${may ? 'microphone allowed' : 'locked / listen only'}</b></p>` : nothing}
    <div class="row-of">
      ${button('lock', '🔒 Mute member', true)} ${button('allow', 'Unmute member', true)}
      ${button('lock-all', '🔒 Mute all members', false)}
      <button class="btn small danger" type="button" data-hall="remove" ?disabled=${isBusy}>
        Remove from this session
      </button>
    </div>
    ${problem ? html`<p class="err-line" role="alert">${problem}</p>` : html`<p class="status" role="status">${status}</p>`}
  </div>`
}
