/**
 * Lets only the newest answer through, and only while what it was asked for still holds: the same member, the same view.
 *
 *     const newest = latestAnswer(() => state.session?.user.id)
 *     await newest(fetchRows(), (rows) => { … })   // dropped when it comes too late
 *
 * Resolves to whether the answer was taken. A failure that comes too late is dropped as well.
 */
export function latestAnswer(asked: () => unknown) {
  let ticket = 0
  return async <T>(request: PromiseLike<T>, take: (answer: T) => void): Promise<boolean> => {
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
}
