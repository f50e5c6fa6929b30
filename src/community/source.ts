/** The address of a source in its usual form, where it is one that members may be led to; else nothing. */
export function sourceOf(text: string): string {
  try {
    const { protocol, username, password, href } = new URL(text)
    return protocol === 'https:' && !username && !password ? href : ''
  } catch {
    return ''
  }
}
