import { html, nothing } from 'lit-html'
import { playerOf, publicUrl } from '../../core/backend/config'
import { whatsApp } from '../../core/backend/services'
import { added, fetchAdditions } from '../../core/features/features'
import { isMine, nameOf, obadge, person, vbadge } from '../../core/people/people'
import { hasProfile } from '../../core/people/rights'
import { state } from '../../core/state'
import { fmtHere } from '../../lib/time'
import { byId, draw } from '../../ui/draw'
import { linkify } from '../../ui/links'
import { isAtEnd, toEnd } from '../../ui/scroll'
import { shareSheet } from '../../ui/share'
import { toast } from '../../ui/toast'
import { backToLive, hostPanel, privateMeeting } from '../invitation'
import { isHostMe, live, managesLive, openId, sessionNamed } from '../record'
import { isDue, type LiveSession } from '../rules'
import { renderSession } from '../session-body'
import { chatPanel } from './chat'
import { deletion } from './deleting'
import { showWelcome } from './welcome'

declare module '../../core/features/feature' {
  interface Spots {
    /** The picture of a session that goes through the site's own room. */
    'session-stage'(session: LiveSession): unknown
    /** Below it: who speaks, hands, sound. */
    'session-hall'(session: LiveSession): unknown
    /** For those who help to run it. */
    'session-people'(): unknown
  }
}

/** The page of one class or meeting. */
export function drawSession(section: HTMLElement): void {
  const session = sessionNamed(openId())
  // Whoever waits sees the picture at once when the class begins.
  if (state.session && (session ? isDue(session) : !live.loaded)) fetchAdditions('session-stage')
  const wasAtEnd = isAtEnd(byId('lcList'), 60)
  draw(
    section,
    html`<div class="view-head">${backToLive}</div>
      <div id="sessionBody"></div>`,
  )
  const showsRoom = session !== undefined && showsStage(session)
  renderSession(byId('sessionBody')!, session ? page(session) : away(), openId(), showsRoom)
  if (wasAtEnd) toEnd(byId('lcList'))
  showWelcome()
}

/** A session that the member may not see, or that is not there. */
const away = () =>
  state.session && !live.loaded
    ? html`<p class="card loading">Opening private meeting…</p>`
    : privateMeeting()

const page = (session: LiveSession) => {
  const stage = showsStage(session) ? added('session-stage', session) : []
  return html`<div class="lv-page">
    <div class="lv-main">
      <div class="lv-video">${stage.length ? stage : picture(session)}</div>
      ${stage.length ? added('session-hall', session) : invite(session)}
      ${chatPanel(session)}
      ${hostBar(session, showsStage(session))}
    </div>
    ${details(session)}
  </div>`
}

/** Guests of a broadcast on YouTube come by a link too; in the site's own room it stands in the hall. */
const invite = ({ id, stream, status, hostId }: LiveSession) =>
  stream === 'youtube' && (status === 'scheduled' || status === 'live') && isMine(hostId) && isHostMe()
    ? html`<details class="card" ?open=${status === 'scheduled'}>
        <summary>Meeting invitation</summary>
        ${hostPanel(id)}
      </details>`
    : nothing

/** The site's own room is open to its host before the class, and to everybody who is in while it is live. */
const showsStage = ({ stream, status, hostId }: LiveSession) =>
  stream === 'livekit' &&
  hasProfile() &&
  (status === 'live' || (status === 'scheduled' && isMine(hostId) && isHostMe()))

function picture(session: LiveSession) {
  const { status, stream, youtubeId, title, startsAt } = session
  const isLive = status === 'live'
  if (youtubeId && (status === 'ended' || (isLive && stream === 'youtube'))) {
    return html`<iframe
      src="${playerOf(youtubeId)}?autoplay=${isLive ? 1 : 0}&rel=0"
      title=${title}
      allow="autoplay; encrypted-media; picture-in-picture; fullscreen"
      allowfullscreen
      referrerpolicy="strict-origin-when-cross-origin"
    ></iframe>`
  }
  return html`<div class="lv-placeholder">
    <b>${
      {
        cancelled: 'This class was cancelled',
        ended: 'This class has ended',
        live: html`<span class="lv-dot"></span>Live now`,
        scheduled: `Starts ${fmtHere(startsAt)}`,
      }[status]
    }</b>
    ${status === 'scheduled' ? html`<p>The video appears here when the host goes live.</p>` : nothing}
    ${isLive && state.meLoaded && !hasProfile() ? html`<p>Finish registering to watch.</p>` : nothing}
  </div>`
}

/** What only the host and moderators see. The room has its own "Go live". */
function hostBar(session: LiveSession, hasRoom: boolean) {
  const { id, hostId, status } = session
  const button = (action: string, label: string, more = '') =>
    html`<button class="btn small ${more}" type="button" data-action=${action} data-id=${id}>${label}</button>`
  const people = added('session-people')
  if (!managesLive(session)) return people.length ? html`<div class="mod host-bar">${people}</div>` : nothing
  return html`<div class="mod host-bar">
    <b>${isMine(hostId) ? 'You are hosting this class' : 'Moderator controls'}</b>
    ${people}
    ${status === 'scheduled' && !hasRoom ? button('live-go', 'Go live') : nothing}
    ${
      status === 'live'
        ? button('live-end', 'End session', 'danger')
        : html`${button('live-edit', 'Edit')}${status === 'scheduled' ? button('live-cancel', 'Cancel class') : nothing}${deletion(session)}`
    }
  </div>`
}

const CHIP = { live: 'LIVE', scheduled: 'Upcoming', ended: 'Ended', cancelled: 'Cancelled' }

function details(session: LiveSession) {
  const { id, hostId, status, recording, startsAt, startedAt, title, description, summary, nextMeetingAt } =
    session
  const isLive = status === 'live'
  return html`<article class="card stack lv-details">
    <p class="row-of">
      <span class="tag ${isLive ? 'stop' : ''}">${CHIP[status]}</span>
      ${isLive && recording ? html`<span class="tag stop" title="The host is recording this class">● REC</span>` : nothing}
      <small>${fmtHere((isLive && startedAt) || startsAt)}</small>
    </p>
    <h1>${title}</h1>
    <div class="who">
      <img class="avatar" src=${person(hostId).avatarUrl} alt="" loading="lazy" />
      <div class="who-line"><b>${nameOf(hostId)}</b>${vbadge(hostId, true)}${obadge(hostId)}</div>
      <div class="who-when">Host</div>
    </div>
    ${description ? html`<p class="prewrap">${linkify(description)}</p>` : nothing}
    ${
      status === 'ended'
        ? html`<section class="well stack">
            <h3>This session has ended</h3>
            <p>Thank you for joining your community.</p>
            ${summary ? html`<p class="prewrap">${linkify(summary)}</p>` : nothing}
            ${nextMeetingAt ? html`<p>Next meeting: <b>${fmtHere(nextMeetingAt)}</b></p>` : nothing}
          </section>`
        : nothing
    }
    <div class="row-of">
      <button class="btn small" type="button" data-action="share-live" data-id=${id}>Share</button>
      ${
        hasProfile() && !isMine(hostId)
          ? html`<button class="btn plain small" type="button" data-action="report-open" data-type="live" data-id=${id}>Report</button>`
          : nothing
      }
    </div>
    ${added('report', 'live', id)}
  </article>`
}

export async function shareSession(id: string): Promise<void> {
  if (!isMine(sessionNamed(id)?.hostId)) return toast('Ask the host for the meeting invitation.')
  const title = 'Private Tavro meeting'
  const text = `${title} · on Tavro Arkelo`
  const url = `${publicUrl()}/#live-${id}`
  if ((await shareSheet({ title, text, url })) === 'unavailable') {
    open(whatsApp(`${text}\n${url}`), '_blank', 'noopener')
  }
}
