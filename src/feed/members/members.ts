import { html, nothing } from 'lit-html'
import { openMenu } from '../../core/menu'
import { nameOf, person, uid } from '../../core/people'
import { profileComplete } from '../../core/rights'
import { type MemberId, type Person, state, type Thread } from '../../core/state'
import { fmtDate, SECOND } from '../../lib/time'
import { type Dialog, openDialog } from '../../ui/dialog'
import { expose } from '../../ui/expose'
import { toast } from '../../ui/toast'
import { hasTitle, isVisible } from '../rules'
import { askForNewcomers } from '../social/news'
import { followers, followStatus } from '../social/record'
import './members.css'
import { watchPictures } from './taps'

const MOST_MEMBERS = 200
const MOST_POSTS = 20

/** The members' directory and the public side of each member, in one dialog. */
export const TavroMembers = {
  open(id: MemberId) {
    if (mayLook()) show(id)
  },
  directory() {
    if (!mayLook()) return
    query = ''
    show(null)
  },
}

declare global {
  interface Window {
    TavroMembers?: typeof TavroMembers
  }
}

let sheet: Dialog | null = null
/** The member shown; null for the directory. */
let member: MemberId | null = null
let query = ''
let timer: ReturnType<typeof setInterval> | undefined

function mayLook(): boolean {
  openMenu(false)
  if (profileComplete()) return true
  window.TavroCommunity.signIn()
  return false
}

function show(id: MemberId | null): void {
  member = id
  if (!sheet) {
    sheet = openDialog({ title: '', className: 'public-member-dialog', onClose: closed }, nothing)
    // Followers and posts go on arriving while it is open.
    timer = setInterval(draw, 2 * SECOND)
  }
  draw()
  sheet.element.scrollTop = 0
}

function closed(): void {
  sheet = null
  clearInterval(timer)
}

function draw(): void {
  if (!sheet) return
  if (!uid()) sheet.close()
  else if (member === null) {
    sheet.draw(directory(), { title: 'Member profiles', closeLabel: 'Close member profiles' })
  } else {
    const label = `${nameOf(member)} · member profile`
    sheet.draw(profile(member), { title: 'Member profile', label, closeLabel: 'Close profile' })
  }
  askForNewcomers()
}

const followersText = (id: MemberId) => followers(id)?.toLocaleString() ?? '…'

// ---- The directory

function directory() {
  const wanted = query.toLowerCase()
  const found = [...state.people].filter(([, one]) =>
    `${one.displayName} ${one.area}`.toLowerCase().includes(wanted),
  )
  return html`
    <p class="soft">Phone numbers, emails and private registration details are not shown.</p>
    <div class="field">
      <label for="memberSearch">Find a member</label>
      <input
        id="memberSearch"
        type="search"
        placeholder="Search by display name or community"
        autocomplete="off"
        .value=${query}
        @input=${search}
      />
    </div>
    <p class="status" role="status">
      ${found.length > MOST_MEMBERS ? `Showing ${MOST_MEMBERS} of ${found.length} members` : `${found.length} members`}
    </p>
    ${found.length ? nothing : html`<p>No members found. Try another name.</p>`}
    <div class="mb-list">${found.slice(0, MOST_MEMBERS).map(row)}</div>`
}

function search(event: Event): void {
  query = (event.target as HTMLInputElement).value
  draw()
}

const row = ([id, { displayName, area }]: [MemberId, Person]) => html`
  <button class="mb-row" type="button" data-member-profile=${id}>
    <img class="avatar" src=${person(id).avatarUrl} alt="" width="44" height="44" loading="lazy" />
    <span><b>${displayName}</b><small>${area ? `${area} · ` : ''}${followersText(id)} followers</small></span>
    <span class="glyph" aria-hidden="true">›</span>
  </button>`

// ---- One member

const FOLLOW = {
  '': ['request', 'Request to follow'],
  pending: ['cancel', 'Request sent · cancel'],
  approved: ['unfollow', 'Following ✓ · unfollow'],
} as const

function profile(id: MemberId) {
  const one = state.people.get(id)
  if (!one) {
    return html`<p>This profile is not available.</p>
      <div><button class="btn" type="button" @click=${close}>Close</button></div>`
  }
  const posts = state.threads.filter((post) => post.authorId === id && isVisible(post))
  return html`
    <div><button class="btn plain" type="button" data-members-directory>← Members</button></div>
    <div class="mb-head">
      <img class="avatar l" src=${person(id).avatarUrl} alt="${one.displayName} profile photo" width="72" height="72" />
      <div>
        <h3>${one.displayName}</h3>
        ${one.verified ? html`<span class="tag good">✓ Verified</span>` : nothing}
        ${one.area ? html`<p>${one.area}</p>` : nothing}
        <p><b>${followersText(id)} followers</b></p>
        ${one.joinedAt ? html`<p class="soft">Joined ${fmtDate(one.joinedAt, { month: 'long', year: 'numeric' }, 'en-NG')}</p>` : nothing}
      </div>
    </div>
    ${id === uid() ? nothing : contact(id)}
    ${
      one.interests.length
        ? html`<section class="mb-part">
            <h3>Interests</h3>
            <p class="row-of">${one.interests.map((interest) => html`<span class="chip">${interest}</span>`)}</p>
          </section>`
        : nothing
    }
    <section class="mb-part">
      <h3>Published posts · ${posts.length}</h3>
      ${posts.length ? posts.slice(0, MOST_POSTS).map(postButton) : html`<p>No published posts yet.</p>`}
    </section>
    <p class="soft">Phone number, email, birthday and private registration details are hidden.</p>`
}

function contact(id: MemberId) {
  const [action, label] = FOLLOW[followStatus(id)]
  return html`<div class="actions">
    <button class="btn" type="button" data-social-follow=${id} data-follow-action=${action}>${label}</button>
    <button class="btn primary" type="button" @click=${askToChat}>Request private chat</button>
  </div>`
}

const postButton = (post: Thread) => html`
  <button class="mb-row" type="button" data-open=${post.id} @click=${close}>
    <span
      ><b>${hasTitle(post) ? post.title : 'Community update'}</b
      ><small>${fmtDate(post.createdAt, {}, 'en-NG')} · Open post →</small></span
    >
  </button>`

const close = () => sheet?.close()

interface Chat {
  contact(member: MemberId): Promise<void>
}

async function askToChat(event: Event): Promise<void> {
  const button = event.target as HTMLButtonElement
  const peer = member!
  button.disabled = true
  close()
  try {
    await (window as { TavroChat?: Chat }).TavroChat?.contact(peer)
  } catch (error) {
    toast((error as Error).message || 'Could not open chat.')
  }
  button.disabled = false
}

addEventListener('tavro-follow-changed', draw)
addEventListener('tavro-social-news', draw)
addEventListener('tavro-auth-changed', draw)

expose('TavroMembers', TavroMembers)
watchPictures()
