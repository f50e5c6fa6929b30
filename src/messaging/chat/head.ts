import { html } from 'lit-html'
import { person, profileOf } from '../../core/people/people'
import { avatar } from '../../lib/initials'
import { icon } from '../../ui/icon'
import type { Thread } from './rules'

export const backButton = html`
  <button class="icon-btn tc-back" type="button" data-tc="back" aria-label="Back to chats">
    <span class="sr">←</span>${icon('back')}
  </button>`

/** The picture of the other member, or the sign of a group. */
export const face = ({ scope, peer_id, name }: Pick<Thread, 'scope' | 'peer_id' | 'name'>) =>
  scope === 'group'
    ? html`<span class="avatar tc-sign" aria-hidden="true">👥</span>`
    : html`<img class="avatar" src=${pictureOf(peer_id ?? '', name)} alt="" width="48" height="48" loading="lazy" />`

const pictureOf = (id: string, name: string) =>
  profileOf(id) ? person(id).avatarUrl : `${avatar(id, name)}#m=${id}`
