/**
 * Puts an emoji where the caret is, in place of a selection, or at the end of a text that was never touched. Says
 * whether it fitted. The box tells its own listeners as if the emoji had been typed.
 */
export function insert(box: HTMLTextAreaElement, emoji: string): boolean {
  const end = box.value.length
  const [from, to] = box.dataset.ceUsed ? [box.selectionStart ?? end, box.selectionEnd ?? end] : [end, end]
  box.dataset.ceUsed = '1'
  if (box.maxLength >= 0 && end - (to - from) + emoji.length > box.maxLength) return false
  box.setRangeText(emoji, from, to, 'end')
  box.dispatchEvent(new Event('input', { bubbles: true }))
  box.focus({ preventScroll: true })
  return true
}
