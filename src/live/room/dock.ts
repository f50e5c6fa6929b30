import { html, nothing } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { attributes } from '../../ui/attributes'
import { icon, type Sign } from '../../ui/icon'
import { PREVIOUS, STOP } from '../../ui/room/signs'
import type { LiveSession } from '../rules'
import { isCameraStarting, STARTING_CAMERA } from './camera'
import { manageSpeakers } from './hands'
import { followDock } from './keyboard'
import { givesWord } from './microphone'
import { panels } from './panels'
import { canRecord, isRecording, recordingClock } from './recording/recording'
import { canShareScreen } from './screen'
import { shown } from './sheets'
import { stateLine } from './state-line'
import { type Tool, toolsFor } from './tools'
import { isHost, isIn, now } from './visit'

// The controls of a class, under its picture: a few in a bar, the rarer ones behind "More".

/** Once the member is connected, these controls take the place of the hall's. */
export function dock(session: LiveSession) {
  if (!isIn() || session.status !== 'live') return nothing
  const tools = toolsFor(session)
  return html`<div id="lrDock" class="lr-dock" ${ref(followDock)}>
    ${recordingMark(session)}
    <div class="lr-line">
      <p role="status">${stateLine()}</p>
      ${givesWord() ? manageSpeakers() : nothing}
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
    <p class="lr-note" role="status">${isCameraStarting() ? STARTING_CAMERA : now.note || now.visit.problem}</p>
  </div>`
}

const draw = ({
  does: [attribute, value],
  action,
  sign,
  label,
  name,
  isOpen,
  disabled,
  look,
  count,
}: Tool) => html`<button
  type="button"
  class="lr-tool ${look ?? ''}"
  ${attributes({ [attribute]: value, ...(action && { 'data-action': action }) })}
  aria-expanded=${isOpen ?? nothing}
  ?disabled=${disabled}
>${icon(sign)}<span aria-hidden=${name ? 'true' : nothing}>${label}</span>${
  name ? html`<span class="sr">${name}</span>` : nothing
}${count ? html`<span class="count">${count}<span class="sr"> waiting</span></span>` : nothing}</button>`

// ---- Around the bar

function menu(tools: Tool[]) {
  const item = (names: Record<string, string>, label: string, pressed?: boolean) => html`<button
    class="btn"
    type="button"
    ${attributes(names)}
    aria-pressed=${pressed ?? nothing}
  >${label}</button>`
  return html`<div class="lr-menu" role="group" aria-label="More live tools">
    <div class="lr-tools">${repeat(tools, ({ does }) => `${does}`, draw)}</div>
    ${item({ 'data-lr': 'fit', 'data-live-fit': '' }, now.isWhole ? 'Fill the screen (may crop edges)' : 'Show the whole picture')}
    ${isHost() ? nothing : item({ 'data-action': 'lk-save' }, 'Save data (smaller picture)', now.savesData)}
    ${isHost() && !canShareScreen() ? html`<p>This browser cannot share its screen. Use <b>Show</b> to put a photo, screenshot or PDF on screen.</p>` : nothing}
    ${isHost() && !canRecord() ? html`<p>Recording needs Chrome or Edge on a computer.</p>` : nothing}
    ${item({ 'data-hall': 'more' }, 'Live settings')}
  </div>`
}

const recordingMark = ({ recording }: LiveSession) =>
  recording || isRecording() ? html`<span class="tag stop lr-rec">● REC ${recordingTime()}</span>` : nothing

const recordingTime = () =>
  isRecording()
    ? html`<span role="timer" aria-label="Recording duration" data-lr-record-time data-hall-rec-clock>${recordingClock()}</span>`
    : nothing

/** For the host, while a file or the board is shown. */
function pager() {
  const open = shown()
  if (!open) return nothing
  const { pages, page, kind } = open
  const what = kind === 'board' ? 'the teaching board' : 'the photo or PDF'
  const turn = (action: string, sign: Sign, label: string, name: string, disabled: boolean) =>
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
