/**
 * Lets only the newest answer through, and only while what it was asked for still holds: the same member, the same view.
 *
 *     const newest = latestAnswer(() => state.session?.user.id)
 *     await newest(fetchRows(), (rows) => { … })   // dropped when it comes too late
 *
 * Resolves to whether the answer was taken, once no newer one is on its way: whoever waits finds what stands now. A failure
 * that comes too late is dropped as well. Whoever changes something calls `newest.outdate()`: what was asked before does
 * not know of it.
 */
export function latestAnswer(asked: () => unknown) {
  let ticket = 0
  let newest: Promise<unknown> = Promise.resolve()

  async function hear<T>(request: PromiseLike<T>, take: (answer: T) => void): Promise<boolean> {
    const mine = ++ticket
    const context = asked()
    const stillWanted = () => mine === ticket && context === asked()
    try {
      const answer = await request
      if (!stillWanted()) return false
      take(answer)
      return true
    } catch (error) {
      if (!stillWanted()) return false
      throw error
    }
  }

  const ask = async <T>(request: PromiseLike<T>, take: (answer: T) => void): Promise<boolean> => {
    const heard = hear(request, take)
    newest = heard.catch(() => {})
    const isTaken = await heard
    for (let last = newest; ; last = newest) {
      await last
      if (last === newest) return isTaken
    }
  }
  return Object.assign(ask, { outdate: () => void ticket++ })
}
