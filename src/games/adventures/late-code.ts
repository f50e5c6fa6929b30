/**
 * Some browsers never ask again for code that once did not come. Where it fails a second time although the device is online,
 * the page is loaded anew: while a game is on its way there is nothing to lose.
 */
export function lateCode<Code>(load: () => Promise<Code>): () => Promise<Code> {
  let hasFailed = false
  return () =>
    load().catch((error) => {
      if (hasFailed && navigator.onLine) location.reload()
      hasFailed = true
      throw error
    })
}
