import { html, nothing } from 'lit-html'
import { commentForm, wholeTalk } from '../../core/comments/comments'
import { hasProfile } from '../../core/people/rights'
import { commentCount } from '../../core/posts/forum'
import { state } from '../../core/state'
import { count } from '../../lib/text'
import { postTalk } from '../comments'

/** Everything said under a post, and the form for more. */
export const talk = (postId: string) => {
  const comments = commentCount(postId)
  const none = postTalk.said(postId) ? 'No comments yet' : 'Comments'
  return html`
    <h2>${comments ? count(comments, 'comment') : none}</h2>
    ${wholeTalk(postTalk, postId)}${comments ? html`<hr />` : nothing}${
      hasProfile() ? commentForm(postTalk, postId) : invitation()
    }`
}

const invitation = () => html`
  <div class="stack">
    <h3>Join the conversation</h3>
    ${
      state.session
        ? html`<p>Finish your quick registration to comment.</p>
            <div><button class="btn primary" type="button" data-action="me">Finish registering</button></div>`
        : html`<p>Sign in to comment, like and share photos.</p>
            <div><button class="btn primary" type="button" data-action="me">Sign in to comment</button></div>`
    }
  </div>`
