import { html, nothing } from 'lit-html'
import { uid } from '../../core/people'
import { icon } from '../../ui/icon'
import { isSound } from '../../ui/room/room'
import { Refusal } from '../call'
import { hear } from './call'
import { act, callInfo, candidates, invite } from './data'
import { type Call, now } from './now'
import { allAgreed, type Info, isRecorded, recordingOf } from './rules'
import { callScreen, drawScreen } from './screen'

// Below the controls of a call: who takes part, who else may come, and recordings that everybody has agreed to.

export function tools(own: Call) {
  const { info, status } = own
  if (!info) return nothing
  const isOpen = info.status === 'accepted' && recordingOf(info) === 'off'
  return html`<section class="call-tools" aria-label="People and recording">
    <p>${info.members.map(({ name, status }) => (status === 'invited' ? `${name} · invited` : name)).join(' · ')}</p>
    <div class="actions">
      ${extra('invite', html`<span class="sr">＋</span>${icon('plus')} Add member`, !isOpen)} ${isOpen ? extra('record-request', '◉ Record call') : nothing}
    </div>
    ${recording(info)} ${own.candidates && isOpen ? picker(own.candidates) : nothing}
    <p class="status" role="status">${status}</p>
  </section>`
}

const extra = (action: string, label: unknown, disabled = false) => html`<button
  class="btn small"
  type="button"
  data-call-extra=${action}
  ?disabled=${disabled}
>${label}</button>`

function recording(info: Info) {
  const asker = info.members.find(({ id }) => id === info.recording_by)
  const isMine = info.recording_by === uid()
  if (recordingOf(info) === 'recording') {
    return html`<div class="call-recording" role="status">
      <p>● Recording in progress · ${asker?.name ?? 'Participant'}</p>
      ${isMine ? extra('record-stop', 'Stop & save recording') : html`<p>You can leave this call at any time.</p>`}
    </div>`
  }
  if (recordingOf(info) !== 'requested') return nothing
  const agreed = info.members.find(({ id }) => id === uid())?.consented
  return html`<div class="call-recording" role="status">
    <p>${asker?.name ?? 'A participant'} wants to record this call.</p>
    <p>The recording includes voices and cameras and is saved to their device. Everyone must agree.</p>
    ${
      agreed
        ? html`<p>You have agreed. Waiting for everyone.</p>`
        : html`<div class="actions">
            ${extra('record-consent', 'Allow recording')} ${extra('record-decline', 'Decline recording')}
          </div>`
    }
    ${
      isMine
        ? html`<div class="actions">
            ${extra('record-start', 'Start recording', !allAgreed(info))} ${extra('record-stop', 'Cancel request')}
          </div>`
        : nothing
    }
  </div>`
}

const picker = (people: { id: string; name: string }[]) =>
  people.length
    ? html`<div class="call-picker">
        <label>
          Choose someone from your accepted chats
          <select data-call-person>
            <option value="">Choose a member…</option>
            ${people.map(({ id, name }) => html`<option value=${id}>${name}</option>`)}
          </select>
        </label>
        <button class="btn" type="button" data-call-send-invite>Send call invitation</button>
        <small>Up to four people. They choose whether to join.</small>
      </div>`
    : html`<p>No available members in your accepted chats.</p>`

// ---- Taps

/** One at a time. What goes wrong is told here, and the call goes on. */
async function use(work: (own: Call) => Promise<unknown>): Promise<void> {
  const own = now.call
  if (!own?.counted || own.working) return
  Object.assign(own, { working: true, status: '' })
  try {
    await work(own)
  } catch (error) {
    own.status = error instanceof Refusal ? error.message : 'Could not complete that action.'
  }
  own.working = false
  drawScreen()
}

export const useExtra = (name: string) => use(async (own) => EXTRAS[name]?.(own))

export const sendInvitation = () =>
  use(async (own) => {
    const member = callScreen()?.querySelector<HTMLSelectElement>('[data-call-person]')?.value
    if (!member) throw new Refusal('Choose a member first.')
    await invite(own.id, member)
    own.candidates = undefined
    await refresh(own)
  })

const say = (action: string) => async (own: Call) => {
  await act(own.id, action)
  await refresh(own)
}

const EXTRAS: Record<string, (own: Call) => Promise<unknown>> = {
  async invite(own) {
    own.candidates = await candidates(own.id)
  },
  'record-request': say('record-request'),
  'record-consent': say('record-consent'),
  'record-decline': say('record-decline'),
  async 'record-start'(own) {
    await act(own.id, 'record-start')
    try {
      await record(own)
    } catch (error) {
      await act(own.id, 'record-stop').catch(() => {})
      throw new Refusal((error as Error).message)
    }
    await refresh(own)
  },
  async 'record-stop'(own) {
    await own.recording?.stop()
    await say('record-stop')(own)
  },
}

async function refresh(own: Call): Promise<void> {
  const asked = Date.now()
  const info = await callInfo(own.id)
  if (!own.over) hear(own, info, asked)
}

/** Mixes and draws only who is in the call and has agreed, also when others come in later. */
async function record(own: Call): Promise<void> {
  const since = Date.now()
  const handle = await window.TavroRecorder!.start({
    title: 'Tavro private call · recorded with consent',
    audioTracks: () => [
      ...own.tracks.filter(({ source }) => source === 'microphone').map(({ media }) => media),
      ...(own.room?.others ?? [])
        .filter(({ id }) => isRecorded(own.info, id))
        .flatMap(({ tracks }) =>
          tracks.flatMap(({ source, media }) => (isSound(source) && media ? [media] : [])),
        ),
    ],
    videos: () =>
      [...(callScreen()?.querySelectorAll('video') ?? [])]
        .filter(
          ({ srcObject, dataset: { person } }) => srcObject && (!person || isRecorded(own.info, person)),
        )
        .map((video) => ({ video, name: video.dataset.person ? video.ariaLabel || 'Member' : 'You' })),
    onStop() {
      own.recording = undefined
      // The member may have said so already; it does no harm.
      void say('record-stop')(own).catch(() => {})
    },
  })
  own.recording = { since, stop: handle.stop }
  // Hung up while the recorder began.
  if (own.over) void handle.stop()
}
