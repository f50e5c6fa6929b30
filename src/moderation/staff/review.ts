import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { REASONS, REPORTED } from '../../core/backend/vocabulary'
import { closeGaps } from '../../lib/text'
import { choice } from '../../ui/field'
import { type PostRow, type ReportRow, work } from './data'
import { type Area, reload } from './desk'
import { listHead } from './list-head'
import { media } from './media'
import { change } from './reason'

interface Work {
  posts: PostRow[]
  reports: ReportRow[]
}

let status = 'held'

/** Posts and reports, for those who hold the duty without being moderators. */
export const content: Area<Work> = {
  async load() {
    const [posts, reports] = await Promise.all([
      work<PostRow[]>('posts', { status }),
      work<ReportRow[]>('reports'),
    ])
    return { posts, reports }
  },
  draw: ({ posts, reports }) => html`
    <section class="card stack">
      ${listHead('content')}
      <p>Recent posts, up to 50. Review the content before deciding. Give a short reason for every action.</p>
      <div @change=${show}>${choice({
        name: 'staffPostFilter',
        label: 'Show',
        value: status,
        options: [
          ['held', 'Awaiting review'],
          ['all', 'All recent posts'],
          ['visible', 'Visible'],
          ['hidden', 'Hidden'],
        ],
      })}</div>
      ${repeat(posts, ({ id }) => id, postItem)}
      ${posts.length ? nothing : html`<p class="soft">No matching items.</p>`}
    </section>
    <section class="card stack">
      <h2>Unresolved reports</h2>
      ${repeat(reports, ({ id }) => id, reportItem)}
      ${reports.length ? nothing : html`<p class="soft">No unresolved reports.</p>`}
    </section>`,
}

function show(event: Event): void {
  status = (event.target as HTMLSelectElement).value
  reload()
}

const postItem = ({
  id,
  author,
  status,
  pinned,
  title,
  body,
  images,
}: PostRow) => html`<article class="st-row">
  <p class="soft">${author} · ${status}${pinned ? ' · Pinned' : nothing}</p>
  <h3>${title}</h3>
  <p class="as-written">${closeGaps(body)}</p>
  ${media(images)}
  <div class="row-of st-acts">
    ${change('Approve', 'post_status', { id, status: 'visible', title, body, images })}${change('Hide', 'post_status', { id, status: 'hidden' })}
    ${status === 'visible' ? change(pinned ? 'Unpin post' : 'Pin post', 'post_pin', { id, pinned: !pinned }) : nothing}
  </div>
</article>`

function reportItem(report: ReportRow) {
  const { id, target_type, target_id, reason, details, target_title, target_body } = report
  const hide =
    target_type === 'thread'
      ? change('Hide reported post', 'post_status', { id: target_id, status: 'hidden' })
      : target_type === 'reply'
        ? change('Hide reported comment', 'reply_status', { id: target_id, status: 'hidden' })
        : nothing
  return html`<article class="st-row">
    <h3>${REPORTED[target_type] ?? target_type} · ${REASONS[reason] ?? reason}</h3>
    ${details ? html`<p class="as-written">${closeGaps(details)}</p>` : nothing}
    ${target_title ? html`<p>Reported content: ${target_title}</p>` : nothing}
    <p class="as-written">${
      closeGaps(target_body) ||
      (target_title ? '' : 'Content is no longer available or needs a full moderator review.')
    }</p>
    <div class="row-of st-acts">${hide}${change('Mark report reviewed', 'report_resolve', { id, details })}</div>
  </article>`
}
