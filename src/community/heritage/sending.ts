import { html, nothing } from 'lit-html'
import { Refusal } from '../../core/backend/call'
import { NOT_UPLOADED, placeFor, upload } from './data'
import { prepared, WrongFile } from './prepare'
import { change } from './record'

/** One contribution at a time, also when the panel is closed meanwhile. */
export const sending = {
  busy: false,
  status: '',
  /** The field that keeps it from being sent. */
  wrong: '',
  travelling: null as { share: number; stop: AbortController } | null,
}

export function say(status: string, wrong = ''): void {
  Object.assign(sending, { status, wrong })
  change({})
}

/** Files that have arrived, or may have: what is sent again with its contribution does not travel twice. */
const travelled = new WeakMap<File, { entry: string; path: string; ready: Blob; hasArrived?: true }>()

/** Puts a file of this entry into its place, and gives that. */
export async function deliverFile(entry: string, file: File, words: string): Promise<string> {
  const known = travelled.get(file)
  const ready = known?.ready ?? (await prepared(file))
  const one = known?.entry === entry ? known : { entry, ready, path: placeFor(entry, ready) }
  travelled.set(file, one)
  if (one.hasArrived) return one.path
  const travelling = { share: 0, stop: new AbortController() }
  sending.travelling = travelling
  say(words)
  try {
    await upload(one.path, ready, { signal: travelling.stop.signal, onProgress })
  } catch (error) {
    if (error instanceof WrongFile) throw error
    throw new Error(error instanceof Refusal ? `Your text is saved. ${error.message}` : NOT_UPLOADED)
  } finally {
    sending.travelling = null
  }
  one.hasArrived = true
  return one.path
}

function onProgress(share: number): void {
  const { travelling } = sending
  if (!travelling || Math.round(share * 100) === Math.round(travelling.share * 100)) return
  travelling.share = share
  change({})
}

export const stopSending = () =>
  sending.travelling?.stop.abort(new WrongFile('Your text is saved. The files were not sent.'))

export const progress = () =>
  sending.travelling
    ? html`<div class="row-of">
        <progress max="100" .value=${Math.round(sending.travelling.share * 100)} aria-label="Upload"></progress>
        <button class="btn small" type="button" @click=${stopSending}>Stop</button>
      </div>`
    : nothing
