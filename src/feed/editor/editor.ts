import { expose } from '../../ui/expose'
import { toast } from '../../ui/toast'

let editing = false

/** The photo and video editor. It is large, so it arrives with the first file. */
const TavroMediaEditor = {
  /** The file to use instead, or nothing: the original stays. Also nothing while another file is being edited. */
  async edit(file: File): Promise<File | undefined> {
    if (editing) return undefined
    editing = true
    try {
      const { openEditor } = await import('./dialog').catch(() => ({ openEditor: cannotOpen }))
      return await openEditor(file)
    } finally {
      editing = false
    }
  },
}

async function cannotOpen(_file: File): Promise<undefined> {
  toast('The editor did not open. Check your connection and try again.')
}

declare global {
  /** Other parts of the composer may add their own to it. */
  interface MediaEditor {
    edit?(file: File): Promise<File | undefined>
  }
  interface Window {
    TavroMediaEditor?: MediaEditor
  }
}
expose('TavroMediaEditor', TavroMediaEditor)
