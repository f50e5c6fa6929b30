/**
 * Works something out again only when one of the values that it is made from has changed; until then the same comes back.
 *
 *     const sorted = remembered((posts: Post[], by: string) => …)
 *     sorted(state.threads, state.sort)
 */
export function remembered<From extends unknown[], Made>(make: (...from: From) => Made) {
  let last: { from: From; made: Made } | undefined
  return (...from: From): Made => {
    if (!last || from.some((value, index) => value !== last!.from[index]))
      last = { from, made: make(...from) }
    return last.made
  }
}
