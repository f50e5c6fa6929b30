import { rowsChanged } from '../core/backend/backend'
import { explain } from '../core/backend/call'
import { toReply, toThread } from '../core/backend/rows'
import { CHANGED_MEANWHILE } from '../core/backend/vocabulary'
import { readAgain } from '../core/posts/forum'
import { type Reply, state, type Thread } from '../core/state'
import { byId } from '../ui/draw'
import { toast } from '../ui/toast'
import { latestReport, loadReview, resolveReports } from './queue'
import { filterWord } from './rules'

// What a moderator decides on the review page and beside posts and comments.

/** Approves or hides a post or comment. */
export async function setStatus({ dataset }: HTMLElement): Promise<void> {
  const { type, id, status } = dataset as { type: string; id: string; status: 'visible' | 'hidden' }
  const table = type === 'thread' ? 'threads' : 'replies'
  const wanted = state.sb!.from(table).update({ status }).eq('id', id)
  if (status === 'visible') {
    const read = await asShown(table, id)
    if (!read) return toast(CHANGED_MEANWHILE)
    // A change that comes between the reading and this leaves nothing to approve.
    wanted.eq('created_at', read.created_at)
    if (read.edited_at) wanted.eq('edited_at', read.edited_at)
    else wanted.is('edited_at', null)
  }
  const result = await wanted.select('id')
  if (!rowsChanged(result)) {
    if (status === 'visible' && !result.error && !(await asShown(table, id))) return toast(CHANGED_MEANWHILE)
    return toast(explain(result.error, 'That did not work. Make sure safety.sql has been run.'))
  }
  if (status === 'hidden') await resolveReports(type, id)
  await Promise.all([readAgain({ [table]: [id] }), loadReview()])
  toast(status === 'hidden' ? 'Hidden from members' : 'Approved. Everyone can see it now.')
}

/** The row, if it still says what the moderator has read. Else the page shows the new words. */
async function asShown(table: 'threads' | 'replies', id: string) {
  const words = (item?: Thread | Reply) =>
    JSON.stringify([item && 'title' in item ? item.title : '', item?.body, item?.images])
  const shown = words(state[table].find((one) => one.id === id))
  const { data } = await state.sb!.from(table).select('*').eq('id', id)
  const [row] = data ?? []
  if (row && words(table === 'threads' ? toThread(row) : toReply(row)) === shown) return row
  await readAgain({ [table]: [id] })
  return null
}

export async function dismissReports({ dataset }: HTMLElement): Promise<void> {
  const [type = '', id = ''] = dataset.key!.split(':')
  const read = latestReport(type, id)
  await resolveReports(type, id)
  await loadReview()
  const left = latestReport(type, id)
  if (!left) return toast('Report dismissed')
  toast(left === read ? 'That did not work. Please try again.' : 'Somebody has reported this once more.')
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
