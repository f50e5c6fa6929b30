import { html, nothing } from 'lit-html'
import { added } from '../../core/features/features'
import { isMine } from '../../core/people/people'
import { canModerate, hasProfile } from '../../core/people/rights'
import { type Reply, state } from '../../core/state'

/** What moderators may do to a post or comment in its present state. */
export const setStatus = (type: 'thread' | 'reply', id: string, status: string, look = '') => {
  const button = (to: string, label: string) => html`
    <button class="btn small ${look}" type="button" data-action="mod-status" data-type=${type} data-id=${id} data-status=${to}>${label}</button>`
  return [
    status === 'held' ? button('visible', 'Approve') : nothing,
    status === 'hidden' ? button('visible', 'Unhide') : button('hidden', 'Hide'),
  ]
}

/** Whether the member is being asked about deleting this. */
export const isAsked = (type: 'thread' | 'reply', id: string) =>
  state.confirm?.type === type && state.confirm.id === id

export const confirmation = (question: string, deletion: unknown) => html`
  <div class="notice err" role="alertdialog" aria-label="Delete">
    <span>${question}</span>
    <div class="actions">
      <button class="btn" type="button" data-action="cancel-confirm">Keep it</button>${deletion}
    </div>
  </div>`

// ---- On a comment

export const commentTools = ({ id, authorId, status }: Reply) => [
  hasProfile() && !isMine(authorId)
    ? html`<button class="btn plain small" type="button" data-action="report-open" data-type="reply" data-id=${id}>Report</button>`
    : nothing,
  canModerate(authorId)
    ? html`<button class="btn plain small" type="button" data-action="ask-delete-reply" data-id=${id}>Delete</button>`
    : nothing,
  state.isModerator ? html`<span class="mod">${setStatus('reply', id, status, 'plain')}</span>` : nothing,
]

export const belowComment = ({ id, parentId }: Reply, answers: number) => [
  added('report', 'reply', id),
  isAsked('reply', id)
    ? confirmation(
        parentId ? 'Delete this reply?' : `Delete this comment${answers ? ' and its replies' : ''}?`,
        html`<button class="btn danger primary" type="button" data-action="delete-reply" data-id=${id}>Delete</button>`,
      )
    : nothing,
]
