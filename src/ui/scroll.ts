/** Whether the reader has the latest messages before them, give or take a line. */
export const isAtEnd = (list: HTMLElement | null, within = 100) =>
  !list || list.scrollHeight - list.scrollTop - list.clientHeight <= within

export function toEnd(list: HTMLElement | null): void {
  if (list) list.scrollTop = list.scrollHeight
}
