/**
 * Copies a text; old browsers and pages without the right to the clipboard get the selection way. The clipboard opens for a
 * moment after a tap: a text that has yet to come takes its place there before.
 */
export async function copyText(text: string | Promise<string>): Promise<boolean> {
  try {
    if (typeof text === 'string') await navigator.clipboard.writeText(text)
    else {
      const blob = text.then((words) => new Blob([words], { type: 'text/plain' }))
      // Where the clipboard has refused before it came, nobody else listens.
      blob.catch(() => {})
      await navigator.clipboard.write([new ClipboardItem({ 'text/plain': blob })])
    }
    return true
  } catch {
    return Promise.resolve(text).then(copyBySelection, () => false)
  }
}

function copyBySelection(text: string): boolean {
  const before = document.activeElement
  const field = document.createElement('textarea')
  field.value = text
  field.readOnly = true
  field.className = 'sr'
  // A modal dialog makes everything outside it unselectable.
  const open = [...document.querySelectorAll('dialog[open]')].pop()
  ;(open ?? document.body).append(field)
  field.select()
  try {
    return document.execCommand('copy')
  } catch {
    return false
  } finally {
    field.remove()
    if (before instanceof HTMLElement) before.focus({ preventScroll: true })
  }
}

/** 'shared', 'cancelled' by the member, or 'unavailable' when the device has no share sheet for this. */
export async function shareSheet(data: ShareData): Promise<'shared' | 'cancelled' | 'unavailable'> {
  if (!navigator.share || (data.files && !navigator.canShare?.(data))) return 'unavailable'
  try {
    await navigator.share(data)
    return 'shared'
  } catch (error) {
    return (error as DOMException).name === 'AbortError' ? 'cancelled' : 'unavailable'
  }
}
