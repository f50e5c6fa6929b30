import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { attributes } from '../../ui/attributes'
import { icon } from '../../ui/icon'
import {
  CAMERA_OFF,
  EXIT_FULL,
  FLIP,
  FULL,
  HAND,
  HANG_UP,
  MIC_OFF,
  PICTURE,
  PREVIOUS,
  RECORD,
  SCREEN,
  SOUND_OFF,
  SPEAKER,
  STOP,
} from '../../ui/room/signs'
import type { LiveSession } from '../rules'
import { isCameraBusy } from './camera'
import { canFlip, isFlipping } from './flip'
import { isFullScreen } from './full'
import { handsUp, isHandBusy, myHand } from './hands'
import { givesWord, isTurning, rights } from './microphone'
import { panels } from './panels'
import { canRecord, isRecording, isRecordingBusy, recordingClock } from './recording/recording'
import { canShareScreen } from './screen'
import { shown } from './sheets'
import { stateLine } from './state-line'
import { isHost, isIn, isOn, now, own } from './visit'

// The controls of a class, under its picture: a few in a bar, the rarer ones behind "More".

interface Tool {
  /** The attribute that says what it does, and its value. */
  does: [attribute: string, value: string]
  sign: string
  label: string
  /** What it says to screen readers, where the label says too little. */
  name?: string
  pressed?: boolean
  disabled?: boolean
  /** Something runs; something is off; or it ends something. */
  look?: 'on' | 'off' | 'red'
  count?: number
  /** Behind "More". */
  isRare?: boolean
}

/** Once the member is connected, these controls take the place of the hall's. */
export function dock(session: LiveSession) {
  if (!isIn() || session.status !== 'live') return nothing
  const tools = toolsFor(session)
  return html`<div class="lr-dock">
    ${recordingMark(session)}
    <div class="lr-line">
      <p role="status">${stateLine()}</p>
      ${
        givesWord()
          ? html`<button class="btn small" type="button" data-hall="speakers" aria-expanded=${panels.speakers}>
              Manage speakers${handsUp() ? ` · ${handsUp()}` : ''}
            </button>`
          : nothing
      }
    </div>
    ${panels.menu ? menu(tools.filter(({ isRare }) => isRare)) : nothing}
    <div class="lr-bar" role="toolbar" aria-label="Live controls">
      ${repeat(
        tools.filter(({ isRare }) => !isRare),
        ({ does }) => `${does}`,
        draw,
      )}
    </div>
    ${pager()}
    <p class="lr-note" role="status">${now.note || now.visit.problem}</p>
  </div>`
}

const draw = ({
  does: [attribute, value],
  sign,
  label,
  name,
  pressed,
  disabled,
  look,
  count,
}: Tool) => html`<button
  type="button"
  class="lr-tool ${look ?? ''}"
  ${attributes({ [attribute]: value })}
  aria-pressed=${pressed ?? nothing}
  ?disabled=${disabled}
>${icon(sign)}<span aria-hidden=${name ? 'true' : nothing}>${label}</span>${
  name ? html`<span class="sr">${name}</span>` : nothing
}${count ? html`<span class="count">${count}</span>` : nothing}</button>`

// ---- Which controls there are

function toolsFor(session: LiveSession): Tool[] {
  const { visit, isSilent } = now
  const leads = isHost(session)
  const maySpeak = leads || rights.canSpeak || rights.invited
  const hand = myHand()
  const meeting = window.TavroMeetingRoom?.state
  const isCohost = !leads && meeting?.role === 'cohost'
  const mayEnd = leads || isCohost || rights.canModerate
  const waiting = Array.isArray(meeting?.waiting) ? meeting.waiting.length : 0
  const isQuiet = isSilent || visit.room!.soundHeld
  const [hasMic, hasCamera] = [isOn('microphone'), isOn('camera')]
  const sheets = shown()
  const sharesScreen = own('screen_share') !== undefined && !sheets
  const mayShare =
    canShareScreen() && (leads || (session.mode === 'meeting' && visit.room!.rights.has('screen_share')))

  const tools: (Tool | false)[] = [
    !leads && {
      does: ['data-live-audio', 'sound'],
      sign: isQuiet ? SOUND_OFF : SPEAKER,
      label: 'Sound',
      name: isQuiet ? 'Turn sound on' : 'Mute sound',
      pressed: !isQuiet,
      look: isQuiet ? 'off' : undefined,
      isRare: maySpeak,
    },
    maySpeak && {
      does: ['data-live-audio', 'mic'],
      sign: hasMic ? 'mic' : MIC_OFF,
      label: 'Mic',
      name: hasMic ? 'Microphone on, tap to mute' : 'Microphone off, tap to speak',
      pressed: hasMic,
      disabled: isTurning(),
      look: hasMic ? 'on' : 'off',
    },
    maySpeak && {
      does: ['data-live-camera', 'toggle'],
      sign: hasCamera ? 'video' : CAMERA_OFF,
      label: 'Camera',
      name: hasCamera ? 'Camera on, tap to turn off' : 'Camera off, tap to turn on',
      pressed: hasCamera,
      disabled: isCameraBusy(),
      look: hasCamera ? 'on' : 'off',
    },
    hasCamera &&
      canFlip() &&
      !sharesScreen && {
        does: ['data-lr', 'flip'],
        sign: FLIP,
        label: 'Flip',
        name: 'Switch between front and back camera',
        disabled: isFlipping(),
        isRare: true,
      },
    !leads &&
      !rights.locked && {
        does: ['data-hall', 'hand'],
        sign: HAND,
        label: hand ? 'Lower' : 'Hand',
        name: hand ? 'Lower your hand' : 'Raise your hand to ask a question',
        pressed: hand !== undefined,
        disabled: isHandBusy(),
        look: hand ? 'on' : undefined,
        isRare: maySpeak,
      },
    mayShare && {
      does: ['data-action', 'lk-share'],
      sign: sharesScreen ? STOP : SCREEN,
      label: visit.asksForScreen ? 'Starting…' : sharesScreen ? 'Stop share' : 'Share',
      name: sharesScreen ? 'Stop sharing your screen' : 'Share your entire screen, a window or tab',
      pressed: sharesScreen,
      disabled: visit.asksForScreen,
      look: sharesScreen ? 'on' : undefined,
      isRare: true,
    },
    leads && {
      does: ['data-action', 'lk-sl-pick'],
      sign: PICTURE,
      label: mayShare ? 'Show file' : sheets ? 'Change' : 'Show',
      name: mayShare
        ? 'Show a photo, screenshot or PDF instead of screen sharing'
        : sheets
          ? 'Show a different photo or PDF'
          : 'Show a photo, screenshot or PDF (phones cannot share their screen)',
      look: sheets ? 'on' : undefined,
      isRare: true,
    },
    leads &&
      canRecord() && {
        does: ['data-action', 'lk-rec'],
        sign: isRecording() ? STOP : RECORD,
        label: isRecording() ? 'Stop' : 'Record',
        name: isRecording() ? 'Stop recording' : 'Start recording',
        pressed: isRecording(),
        disabled: isRecordingBusy(),
        look: isRecording() ? 'red' : undefined,
        isRare: true,
      },
    leads && {
      does: ['data-teach-board', ''],
      sign: 'classroom',
      label: sheets?.kind === 'board' ? 'Board on' : 'Board',
      name: 'Open teaching board',
      look: sheets?.kind === 'board' ? 'on' : undefined,
      isRare: true,
    },
    {
      does: ['data-tavm', 'people'],
      sign: 'members',
      label: 'People',
      name: 'People and waiting room',
      count: waiting,
    },
    {
      does: ['data-hall', 'comments'],
      sign: 'chat',
      label: 'Chat',
      name: 'Open or close the class chat',
      look: panels.comments ? 'on' : undefined,
    },
    leads && {
      does: ['data-mi', 'share'],
      sign: 'share',
      label: 'Invite',
      name: 'Copy or share your private meeting invitation',
      isRare: true,
    },
    {
      does: ['data-lr', 'full'],
      sign: isFullScreen() ? EXIT_FULL : FULL,
      label: isFullScreen() ? 'Exit' : 'Full',
      name: isFullScreen() ? 'Leave full screen' : 'Full screen',
      isRare: true,
    },
    { does: ['data-lr', 'menu'], sign: 'more', label: 'More', name: 'More options', pressed: panels.menu },
    mayEnd && {
      does: isCohost ? ['data-tavm', 'end'] : ['data-hall', 'end'],
      sign: HANG_UP,
      label: 'End',
      name: isCohost ? 'End meeting for everyone' : 'End the live for everyone',
      look: 'red',
    },
    !leads && {
      does: ['data-hall', 'leave'],
      sign: 'sign-out',
      label: 'Leave',
      name: mayEnd ? 'Leave without ending the meeting' : 'Leave the live',
      look: mayEnd ? undefined : 'red',
      isRare: mayEnd,
    },
  ]
  return tools.filter((tool) => tool !== false)
}

// ---- Around the bar

function menu(tools: Tool[]) {
  const item = (attribute: Tool['does'], label: string, pressed?: boolean) => html`<button
    class="btn"
    type="button"
    ${attributes({ [attribute[0]]: attribute[1] })}
    aria-pressed=${pressed ?? nothing}
  >${label}</button>`
  return html`<div class="lr-menu" role="group" aria-label="More live tools">
    <div class="lr-tools">${repeat(tools, ({ does }) => `${does}`, draw)}</div>
    ${item(['data-lr', 'fit'], now.isWhole ? 'Fill the screen (may crop edges)' : 'Show the whole picture')}
    ${isHost() ? nothing : item(['data-action', 'lk-save'], 'Save data (smaller picture)', now.savesData)}
    ${isHost() && !canShareScreen() ? html`<p>This browser cannot share its screen. Use <b>Show</b> to put a photo, screenshot or PDF on screen.</p>` : nothing}
    ${isHost() && !canRecord() ? html`<p>Recording needs Chrome or Edge on a computer.</p>` : nothing}
    ${item(['data-hall', 'more'], 'Live settings')}
  </div>`
}

const recordingMark = ({ recording }: LiveSession) =>
  recording || isRecording() ? html`<span class="tag stop lr-rec">● REC ${recordingClock()}</span>` : nothing

/** For the host, while a file or the board is shown. */
function pager() {
  const open = shown()
  if (!open) return nothing
  const { pages, page, kind } = open
  const what = kind === 'board' ? 'the teaching board' : 'the photo or PDF'
  const turn = (action: string, sign: string, label: string, name: string, disabled: boolean) =>
    html`<button class="btn small" type="button" data-action=${action} aria-label=${name} ?disabled=${disabled}>
      ${icon(sign)}${label}
    </button>`
  return html`<div class="lr-pager">
    ${
      pages > 1
        ? html`${turn('lk-sl-prev', PREVIOUS, 'Back', 'Previous page', page === 1)}
            <span>Page ${page} of ${pages}</span>
            ${turn('lk-sl-next', 'next', 'Next', 'Next page', page === pages)}`
        : nothing
    }
    ${turn('lk-sl-stop', STOP, 'Stop', `Stop showing ${what}`, false)}
  </div>`
}
