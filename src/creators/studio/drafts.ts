import type { IDBPDatabase } from 'idb'
import { uid } from '../../core/people/people'
import type { Pattern } from './rules'

// One song for each member of this browser, which outlives the sign-out. Nothing of it is sent anywhere.

export interface Draft {
  pattern: Pattern
  tempo: number
  bars: string
  bass: boolean
  title: string
  beat: number
  voice: number
  vocalBlob: Blob | null
  /** Seconds of the take before the first beat; older drafts do not say. */
  lead?: number
}

const NAME = 'tavro-music-studio'
const STORE = 'drafts'
const key = () => uid() ?? 'local'

async function inDrafts<Answer>(work: (drafts: IDBPDatabase) => Promise<Answer>): Promise<Answer> {
  const drafts = await import('idb')
    .then(({ openDB }) => openDB(NAME, 1, { upgrade: (made) => void made.createObjectStore(STORE) }))
    .catch(() => {
      throw new Error('Draft storage is unavailable. Download your song instead.')
    })
  try {
    return await work(drafts)
  } finally {
    drafts.close()
  }
}

export const hasDraft = () => inDrafts(async (drafts) => (await drafts.count(STORE, key())) > 0)

/** The private windows of iPhones keep no files, only their bytes. */
interface BareDraft extends Draft {
  vocalBlob: null
  vocalBytes: ArrayBuffer
  vocalType: string
}

export const readDraft = () =>
  inDrafts<Draft | undefined>(async (drafts) => {
    const draft: Draft | BareDraft | undefined = await drafts.get(STORE, key())
    if (!draft || !('vocalBytes' in draft)) return draft
    const { vocalBytes, vocalType, ...song } = draft
    return { ...song, vocalBlob: new Blob([vocalBytes], { type: vocalType }) }
  })

export const keepSong = (draft: Draft) =>
  inDrafts((drafts) =>
    drafts
      .put(STORE, draft, key())
      .catch(async (error) => {
        if (!draft.vocalBlob) throw error
        const vocalBytes = await draft.vocalBlob.arrayBuffer()
        const bare: BareDraft = { ...draft, vocalBlob: null, vocalBytes, vocalType: draft.vocalBlob.type }
        return drafts.put(STORE, bare, key())
      })
      .catch(() => {
        throw new Error('Draft could not be saved. Your device may be full.')
      }),
  )
