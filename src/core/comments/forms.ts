import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { attributes } from '../../ui/attributes'
import { emojiButton } from '../../ui/emoji-button'
import { icon } from '../../ui/icon'
import { toast } from '../../ui/toast'
import { PHOTOS } from '../forms/picker'
import { hasProfile } from '../people/rights'
import type { Comment, Marked, Talk } from './talk'
import {
  answerField,
  commentField,
  endAnswer,
  type Field,
  letterIn,
  send,
  turnToComment,
  underWay,
  write,
} from './writing'

interface Box {
  id: string
  rows: number
  hint: string
}

/** Drawn with what was typed, so nothing is lost when the page draws it anew. The same text behind it makes it grow. */
function textBox(field: Field, { id, rows, hint }: Box) {
  const text = letterIn(field)?.text ?? ''
  const typed = ({ target }: Event) => {
    const { value, parentElement } = target as HTMLTextAreaElement
    parentElement!.dataset.text = value
    write(field, value)
  }
  return html`<span class="grows" data-text=${live(text)}
    ><textarea
      id=${id}
      rows=${rows}
      maxlength=${field.talk.longest}
      placeholder=${hint}
      .value=${live(text)}
      ?readonly=${underWay(field).busy}
      @input=${typed}
    ></textarea
  ></span>`
}

export const marks = (talk: Talk, name: Marked, about: string, one?: Comment) =>
  attributes(talk.marks?.[name]?.(about, one) ?? {})

const waits = (word: string) => `Your ${word} is waiting for a moderator to check it.`

// ---- The page of what is talked about: a form at the end, and one below the comment that is being answered

export function commentForm(talk: Talk, about: string) {
  const field = commentField(talk, about)
  const { busy, problem, photos } = underWay(field)
  const id = talk.fieldId ?? `${talk.name}-body`
  const {
    label,
    hint,
    send,
    rows = 3,
  } = talk.words ?? { label: 'Add a comment', hint: 'Write a comment…', send: 'Post comment' }
  const empty = talk.photos ? 'Write something or add a photo.' : 'Write your comment first.'
  return html`<form id="${talk.name}Form" class="stack" novalidate @submit=${submit(field, 'comment', empty)} ${marks(talk, 'form', about)}>
    <div class="field">
      <label for=${id}>${label}</label>${textBox(field, { id, rows, hint })}
    </div>
    ${photos.thumbs({ locked: busy, marks: talk.marks?.photos?.(about) })}
    <p class="err-line" role="alert" ${marks(talk, 'problem', about)}>${talk.calls ? '' : problem}</p>
    <div class="row-of">
      ${
        talk.photos
          ? html`<label class="btn">
              ${icon('photo')}Add photo
              <input id="${talk.name}-photos" class="sr" type="file" accept=${PHOTOS} multiple @change=${photos.choose} />
            </label>`
          : nothing
      }${emojiButton(id)}
      <button class="btn primary push" type="submit" ?disabled=${busy} ${marks(talk, 'send', about)}>
        ${busy ? (photos.count ? 'Uploading…' : 'Posting…') : send}
      </button>
    </div>
  </form>`
}

export function answerForm(talk: Talk, about: string, one: Comment, to: string) {
  const field = answerField(talk, about)
  const { busy, problem } = underWay(field)
  const id = `${talk.name}Inline`
  return html`<form class="stack" novalidate @submit=${submit(field, 'reply', 'Write your reply first.')} ${marks(talk, 'answerForm', about, one)}>
    <div class="field">
      <label for=${id}>Your reply to ${to}</label>${textBox(field, { id, rows: 2, hint: talk.calls ? 'Reply…' : 'Write a reply…' })}
    </div>
    <p class="err-line" role="alert">${talk.calls ? '' : problem}</p>
    <div class="actions">
      ${emojiButton(id)}<span class="push"></span>
      <button class="btn" type="button" ?disabled=${busy} @click=${() => endAnswer(talk, about)} ${marks(talk, 'endAnswer', about, one)}>Cancel</button>
      <button class="btn primary" type="submit" ?disabled=${busy}>${busy ? 'Posting…' : 'Reply'}</button>
    </div>
  </form>`
}

const submit = (field: Field, word: 'comment' | 'reply', empty: string) => async (event: Event) => {
  event.preventDefault()
  const form = event.currentTarget as HTMLElement
  const { calls } = field.talk
  const sent = await send(field, word, calls ? '' : empty)
  const { problem } = underWay(field)
  if (calls) return problem ? toast(problem) : undefined
  if (sent) toast(sent === 'held' ? waits(word) : word === 'reply' ? 'Reply posted' : 'Comment posted')
  // Who has gone on to something else is told as well.
  else if (problem && !form.offsetParent) toast(problem)
  else if (problem) form.querySelector('textarea')?.focus()
}

// ---- A card: one small form for both, and a line that tells what became of it

export function shortForm(talk: Talk, about: string, id: string) {
  if (!hasProfile()) {
    return html`<p class="row-of">
      Sign in to add a comment. <button class="btn small" type="button" data-action="me">Sign in</button>
    </p>`
  }
  const to = letterIn(answerField(talk, about))?.to
  const field = to ? answerField(talk, about) : commentField(talk, about)
  const { busy, problem, photos } = underWay(field)
  const word = to ? 'reply' : 'comment'
  const usual = { label: `Your ${word}`, hint: `Write a ${word}…`, send: `Post ${word}` }
  const { label, hint, send } = (!to && talk.words) || usual
  return html`
    ${
      to
        ? html`<p class="row-of">
            <small>Replying to ${to.name}</small>
            <button class="btn plain small" type="button" ?disabled=${busy} @click=${() => turnToComment(talk, about)} ${marks(talk, 'endAnswer', about)}>
              Cancel reply
            </button>
          </p>`
        : photos.thumbs({ locked: busy })
    }
    <form class="say" novalidate @submit=${submitShort(field)} ${marks(talk, 'form', about)}>
      <label class="sr" for=${id}>${label}</label>${textBox(field, { id, rows: 1, hint })}
      ${emojiButton(id, busy)}
      <button class="btn primary" type="submit" ?disabled=${busy}>${send}</button>
    </form>
    <p class="status" role="status">${busy ? 'Posting…' : problem || underWay(commentField(talk, about)).news}</p>`
}

const submitShort = (field: Field) => async (event: Event) => {
  event.preventDefault()
  const { talk, about } = field
  const form = event.currentTarget as HTMLElement
  const stay = keepOnScreen(form.parentElement!)
  const now = underWay(commentField(talk, about))
  now.news = ''
  const sent = await send(field, 'comment', talk.words ? '' : 'Write your comment first.')
  if (sent) {
    now.news = sent === 'held' ? waits('comment') : 'Comment posted.'
    talk.redraw()
  }
  // Who writes elsewhere by now must not be pulled back.
  const { activeElement } = document
  if (activeElement === document.body || form.contains(activeElement)) {
    form.querySelector('textarea')?.focus({ preventScroll: true })
  }
  stay()
}

/** Notes where a talk stands. The answer moves it back there, unless the member has scrolled meanwhile. */
function keepOnScreen(talk: Element): () => void {
  const top = talk.getBoundingClientRect().top
  const scrolled = scrollY
  return () => {
    const moved = talk.getBoundingClientRect().top - top
    if (talk.isConnected && Math.abs(scrollY - scrolled) < 60 && Math.abs(moved) > 1) scrollBy(0, moved)
  }
}
