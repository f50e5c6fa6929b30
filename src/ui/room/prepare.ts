/**
 * Fetches the code while a call still rings or a class is about to begin, by where such a page most likely finds its rooms.
 * Says whether it came.
 */
export async function prepareRoom(): Promise<boolean> {
  const isLocal = /^(localhost|127\.0\.0\.1)$/.test(location.hostname)
  const code = isLocal ? import('./direct') : import('./hosted')
  return code.then(
    () => true,
    () => false,
  )
}
