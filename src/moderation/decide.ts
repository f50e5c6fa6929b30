import { rowsChanged } from '../core/backend/backend'
import { explain } from '../core/backend/call'
import { CHANGED_MEANWHILE } from '../core/backend/vocabulary'
import { readAgain } from '../core/posts/forum'
import { state } from '../core/state'
import { byId } from '../ui/draw'
import { toast } from '../ui/toast'
import { loadReview, resolveReports } from './queue'
import { filterWord } from './rules'

// What a moderator decides on the review page and beside posts and comments.

/** Approves or hides a post or comment. */
export async function setStatus({ dataset }: HTMLElement): Promise<void> {
  const { type, id, status } = dataset as { type: string; id: string; status: 'visible' | 'hidden' }
  const table = type === 'thread' ? 'threads' : 'replies'
  if (status === 'visible' && !(await isAsShown(table, id))) {
    return toast(CHANGED_MEANWHILE)
  }
  const result = await state.sb!.from(table).update({ status }).eq('id', id).select('id')
  if (!rowsChanged(result)) {
    return toast(explain(result.error, 'That did not work. Make sure safety.sql has been run.'))
  }
  if (status === 'hidden') await resolveReports(type, id)
  await Promise.all([readAgain({ [table]: [id] }), loadReview()])
  toast(status === 'hidden' ? 'Hidden from members' : 'Approved. Everyone can see it now.')
}

/** The author may have changed the words since the moderator read them. */
async function isAsShown(table: 'threads' | 'replies', id: string): Promise<boolean> {
  const words = () => {
    const item = state[table].find((one) => one.id === id)
    return JSON.stringify([item && 'title' in item ? item.title : '', item?.body, item?.images])
  }
  const shown = words()
  await readAgain({ [table]: [id] })
  return words() === shown
}

export async function dismissReports({ dataset }: HTMLElement): Promise<void> {
  const [type = '', id = ''] = dataset.key!.split(':')
  await resolveReports(type, id)
  await loadReview()
  const isLeft = state.reports.some((one) => one.target_type === type && one.target_id === id)
  toast(isLeft ? 'That did not work. Please try again.' : 'Report dismissed')
}

export async function addWord(event: Event): Promise<void> {
  event.preventDefault()
  const input = byId<HTMLInputElement>('word-new')!
  const word = filterWord(input.value)
  if (!word) {
    input.focus()
    return toast('Use letters, spaces or apostrophes only (2 to 40 characters).')
  }
  const { error } = await state.sb!.from('blocked_words').insert({ word })
  if (error && error.code !== '23505') return toast(explain(error, 'Could not add that word.'))
  input.value = ''
  await loadReview()
}

export async function removeWord({ dataset }: HTMLElement): Promise<void> {
  const word = dataset.word!
  await state.sb!.from('blocked_words').delete().eq('word', word)
  await loadReview()
  if (state.words.includes(word)) toast('Could not remove that word.')
}
