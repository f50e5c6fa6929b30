interface Turn {
  since: number
  take(): Promise<unknown>
}

const longWait = 1000

/**
 * Lets one work after the other. Whoever is patient lets the others go first; after a second's wait every other turn is
 * theirs.
 */
export function takeTurns() {
  const hasty: Turn[] = []
  const patient: Turn[] = []
  let busy = false
  let lastWasPatient = false

  function next(): Turn | undefined {
    const waitsLong = !lastWasPatient && patient[0] && Date.now() - patient[0].since > longWait
    lastWasPatient = waitsLong || !hasty.length
    return (lastWasPatient ? patient : hasty).shift()
  }

  async function go() {
    if (busy) return
    busy = true
    for (let turn = next(); turn; turn = next()) await turn.take()
    busy = false
  }

  return <T>(work: () => Promise<T>, isPatient = false): Promise<T> =>
    new Promise((done, fail) => {
      const take = () => work().then(done, fail)
      ;(isPatient ? patient : hasty).push({ since: Date.now(), take })
      void go()
    })
}
