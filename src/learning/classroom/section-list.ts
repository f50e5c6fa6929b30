import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { teachesHere } from './record'

/** The button by which the teacher adds something to a section. */
export const addButton = (act: string, label: string) =>
  teachesHere()
    ? html`<div><button class="btn primary" type="button" data-dc=${act}>${label}</button></div>`
    : nothing

/** What a section holds, or the sentence that there is nothing yet. */
export const cards = <Row extends { id: string }>(rows: Row[], card: (row: Row) => unknown, none: string) =>
  rows.length ? repeat(rows, ({ id }) => id, card) : html`<p class="card soft">${none}</p>`
