import { html, nothing } from 'lit-html'
import type { Fault } from '../../core/backend/backend'
import { explain, hintOf } from '../../core/backend/call'
import { COLOUR_NAMES, GROUP_COLOURS } from '../../core/backend/vocabulary'
import { render } from '../../core/page/frame'
import { isSiteAdminMe } from '../../core/people/rights'
import { during, isResting } from '../../ui/during'
import { toast } from '../../ui/toast'
import { cards } from './card'
import { addRoom, retire } from './data'
import { chat, loadGroups } from './record'

// Site admins add rooms, retire them and bring them back.

export async function setRetired(id: string, retired: boolean): Promise<void> {
  const room = chat.groups.find((room) => room.id === id)
  if (!room || !isSiteAdminMe()) return
  const changed = await retire(id, retired)
  chat.confirm = null
  toast(
    changed
      ? `${room.name} is ${retired ? 'retired' : 'back'}.`
      : 'That didn’t work. Check you have two-step login on.',
  )
  if (changed) await loadGroups()
  render()
}

export function adminTools() {
  const retired = chat.groups.filter((room) => room.archived && room.kind === 'legend')
  return html`
    <form id="groupAddForm" class="card stack" novalidate @submit=${addGroup}>
      <h2>Add a community room (admins only)</h2>
      <p>
        Use the name of a community or location. <b>Names can never be changed or reused</b>, so check the spelling and
        accents first. Retire a room when it is no longer needed.
      </p>
      <input
        name="group-name"
        aria-label="Community or location name"
        placeholder="Community or location name"
        maxlength="60"
        autocomplete="off"
      />
      <div class="cr-colours">
        ${GROUP_COLOURS.map(
          (colour, place) => html`<label class="g-${colour}" title=${COLOUR_NAMES[colour]}>
            <input class="sr" type="radio" name="group-colour" value=${colour} ?checked=${place === 0} />Aa
            <span class="sr">${COLOUR_NAMES[colour]}</span>
          </label>`,
        )}
      </div>
      <div><button class="btn primary" type="submit">Add group</button></div>
    </form>
    ${retired.length ? html`<h2>Retired (only admins see these)</h2>${cards(retired)}` : nothing}`
}

async function addGroup(event: SubmitEvent): Promise<void> {
  event.preventDefault()
  const form = event.target as HTMLFormElement
  const typed = form.elements.namedItem('group-name') as HTMLInputElement
  const add = form.querySelector('button')!
  const name = typed.value.replace(/\s+/g, ' ').trim()
  if (!isSiteAdminMe() || isResting(add)) return
  if (name.length < 2) {
    toast('Type the community or location name.')
    return typed.focus()
  }
  const { error } = await during(add, addRoom(name, String(new FormData(form).get('group-colour'))))
  if (error) return toast(whyNotAdded(error, name))
  toast(`${name} has been added.`)
  typed.value = ''
  await loadGroups()
  render()
}

function whyNotAdded(error: Fault, name: string): string {
  if (hintOf(error) === 'taken') return `There is already a group called ${name}. Names can't be reused.`
  const mayNot = error.code === '42501'
  return explain(
    error,
    mayNot ? 'Only admins with two-step login can add groups.' : 'The group was not added. Try again.',
  )
}
