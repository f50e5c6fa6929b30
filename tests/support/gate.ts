/** Holds something back in a test: whoever awaits `opened` goes on once `open()` was called. */
export function gate() {
  let open = () => {}
  const opened = new Promise<void>((done) => {
    open = done
  })
  return { open, opened }
}
