import { html, nothing } from 'lit-html'
import { playerOf } from '../../core/backend/config'
import { storeRow } from '../../core/backend/store-row'
import { choice, field } from '../../ui/field'
import { linkify } from '../../ui/links'
import { added } from './data'
import { openForm } from './form'
import { refresh, room, type Shown, teachesHere } from './record'
import { isLink, KINDS, type Kind, type Lesson, LONGEST, videoOf } from './rules'
import { addButton, cards } from './section-list'
import { loading } from './waiting'

export function lessonList({ lessons }: Shown) {
  if (!lessons) return loading('lessons')
  const teaches = teachesHere()
  return html`
    ${addButton('new-material', '+ Add a lesson')}
    ${cards(lessons, lesson, teaches ? 'No lessons yet. Add notes, a video, a PDF or a link.' : 'No lessons have been added yet.')}`
}

const lesson = (one: Lesson) => html`<article class="card stack">
  <div class="dc-title">
    <h2>${one.title}</h2>
    ${
      teachesHere()
        ? html`<button
            class="btn small danger"
            type="button"
            data-dc="del-material"
            data-id=${one.id}
            aria-label="Delete lesson"
          >Delete</button>`
        : nothing
    }
  </div>
  ${one.body ? html`<p class="as-written">${linkify(one.body)}</p>` : nothing}${medium(one)}
</article>`

function medium(one: Lesson) {
  const video = videoOf(one)
  if (video)
    return html`<iframe
      class="dc-video"
      src=${playerOf(video)}
      title=${one.title}
      loading="lazy"
      allow="encrypted-media; picture-in-picture; fullscreen"
      allowfullscreen
      referrerpolicy="strict-origin-when-cross-origin"
    ></iframe>`
  if (!one.url) return nothing
  return html`<div>
    <a class="btn" href=${one.url} target="_blank" rel="noopener noreferrer">${KINDS[one.kind as Kind][1]}</a>
  </div>`
}

export function addLesson(): void {
  const id = room.route.id!
  openForm({
    title: 'Add a lesson',
    send: 'Add lesson',
    place: `lesson ${id}`,
    start: { title: '', kind: 'note', body: '', url: '' },
    body: ({ values, wrong }) => html`
      ${field({
        name: 'title',
        id: 'dc-title',
        label: 'Title',
        value: values.title,
        most: LONGEST.lesson.title,
        placeholder: 'e.g. Lesson 1: Adding fractions',
        wrong: wrong('title'),
      })}
      ${choice({
        name: 'kind',
        id: 'dc-kind',
        label: 'Type',
        value: values.kind,
        options: Object.entries(KINDS).map(([kind, [label]]) => [kind, label] as const),
      })}
      ${
        values.kind === 'note'
          ? field({
              name: 'body',
              id: 'dc-body',
              label: 'Notes',
              value: values.body,
              lines: 5,
              most: LONGEST.lesson.body,
              placeholder: 'Type the lesson, or an explanation',
              wrong: wrong('body'),
            })
          : field({
              name: 'url',
              id: 'dc-url',
              label: 'Link (YouTube, Google Drive, etc.)',
              type: 'url',
              value: values.url,
              most: LONGEST.lesson.url,
              placeholder: 'https://',
              wrong: wrong('url'),
            })
      }`,
    problem({ title, kind, body, url }) {
      if (!title.trim()) return { field: 'title', message: 'Please give the lesson a title.' }
      if (kind === 'note') return body.trim() ? null : { field: 'body', message: 'Please type the lesson.' }
      return isLink(url)
        ? null
        : { field: 'url', message: 'Please paste a valid link (starting with https://).' }
    },
    async store({ title, kind, body, url }, row) {
      const lesson = {
        id: row,
        class_id: id,
        title: title.trim(),
        kind,
        body: body.trim() || null,
        url: kind === 'note' ? null : url.trim(),
        position: room.shown?.lessons?.length ?? 0,
      }
      await added('Could not add.', storeRow('dc_materials', lesson))
      void refresh()
    },
  })
}
