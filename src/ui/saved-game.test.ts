import { expect, test } from 'vitest'
import { savedGame } from './saved-game'
import { keep } from './storage'

interface Round {
  cards: number
}

test('members who share a device each find their own game again', () => {
  let member = ''
  const check = (saved: unknown) => {
    const { cards } = saved as Round
    return cards ? { cards } : null
  }
  const save = savedGame(
    () => 'round',
    check,
    () => member,
  )
  // An older page did not say whose it is.
  keep('round', '{"cards":5}')
  const turns: [who: string, finds: number | undefined, leaves: number][] = [
    ['ada', 5, 4],
    ['bola', undefined, 9],
    ['ada', 4, 3],
    ['chidi', undefined, 7],
    ['bola', 9, 8],
    ['ada', 3, 2],
    ['bola', 8, 1],
  ]
  for (const [who, finds, leaves] of turns) {
    member = who
    expect(save.load()?.cards, who).toBe(finds)
    save.store({ cards: leaves })
    // What the page still does after the sign-out changes nobody's game.
    member = ''
    expect(save.load()).toBeNull()
    save.store({ cards: 99 })
  }
})
