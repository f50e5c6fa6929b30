/**
 * A loader that never runs twice at the same time: whoever asks while it runs gets one more pass,
 * and all callers wait for the same end. `pass` answers false to end without the further pass.
 */
export function merged(pass: () => Promise<boolean | undefined>, afterwards: () => void = () => {}) {
  let running: Promise<void> | null = null
  let again = false

  const run = async () => {
    try {
      do {
        again = false
        if ((await pass()) === false) break
      } while (again)
    } finally {
      running = null
      afterwards()
    }
  }

  return (): Promise<void> => {
    if (running) again = true
    else running = run()
    return running
  }
}
