/** Gives numbers from 0 up to, but never, 1. Whoever needs chance is handed one of these. */
export type Random = () => number

/** The next state of the seeded generator. A game that is saved keeps the state in its record. */
export const nextState = (state: number) => (Math.imul(state, 1664525) + 1013904223) >>> 0

/** The same seed always gives the same numbers, so a game can be played again from its seed. */
export function seeded(seed: number): Random {
  let state = seed >>> 0
  return () => {
    state = nextState(state)
    return state / 2 ** 32
  }
}

/** Numbers that nobody can foresee. */
export const unforeseen: Random = () => crypto.getRandomValues(new Uint32Array(1))[0]! / 2 ** 32

/** One face of a fair die that nobody can foresee. */
export function throwDie(): number {
  const byte = crypto.getRandomValues(new Uint8Array(1))[0]!
  // 252 is the last multiple of six: the four bytes above it would favour the low faces.
  return byte < 252 ? (byte % 6) + 1 : throwDie()
}

/** A new list in an order in which every order is equally likely. */
export function shuffle<T>(list: readonly T[], random: Random): T[] {
  const mixed = [...list]
  for (let i = mixed.length - 1; i > 0; i--) {
    const j = Math.floor(random() * (i + 1))
    ;[mixed[i], mixed[j]] = [mixed[j]!, mixed[i]!]
  }
  return mixed
}
