import { html } from 'lit-html'
import { STATUS_TAG } from '../backend/vocabulary'
import type { MemberId } from '../state'
import { nameOf, obadge, person, vbadge } from './people'

/** A member's picture. A tap on it opens the profile. */
export const face = (id: MemberId, small = false) =>
  html`<img
    class="avatar ${small ? 's' : ''}"
    src=${person(id).avatarUrl}
    alt=""
    width=${small ? 34 : 44}
    height=${small ? 34 : 44}
    loading="lazy"
  />`

/** The name with what stands behind it. `words` spells the verified mark out. */
export const nameLine = (id: MemberId, more: unknown = '', words = false) =>
  html`<div class="who-line">
    <button class="name" type="button" data-member-profile=${id} aria-label="View ${nameOf(id)} profile">${nameOf(id)}</button
    >${vbadge(id, words)}${obadge(id)}${more}
  </div>`

/** Who wrote a post: picture, name, badges and one line below. */
export const who = (id: MemberId, below: unknown, words = false) =>
  html`${face(id)}${nameLine(id, '', words)}
    <div class="who-when">${below}</div>`

/** Tells that not everybody sees this post or comment. */
export const statusTag = (status = 'visible') =>
  STATUS_TAG[status]
    ? html`<p><span class="tag ${status === 'held' ? 'wait' : 'stop'}">${STATUS_TAG[status]}</span></p>`
    : ''
