/*
 * Words the cards that the hills game shows when nobody is running: while loading, at a pause,
 * after a win or a loss, and when the 3D view fails. Each card is plain data, with its buttons as
 * pairs of an action and a label, so nothing here carries out an action.
 */
import { type Run, TavroHillsEngine } from './engine'
import type { View } from './scene'
import type { Card } from './view'

const { count, level } = TavroHillsEngine
const EXIT = ['exit', 'Exit'] as [string, string]

export const loading: Card = {
  title: 'Opening the cocoa trail…',
  text: 'Loading your 3D landscape.',
  buttons: [EXIT],
}

export const pause = (reason: string, view: View): Card => ({
  title: 'Paused',
  text: reason,
  buttons: [
    ['exit', 'Save & exit'],
    ['camera', `View: ${view === 'classic' ? 'Classic' : 'Cinematic'}`],
    ['resume', 'Resume'],
  ],
})

/**
 * Levels count from 0, so with a `count` of 10 the last is 9. That one offers a replay, as no next
 * trail follows.
 */
export function won(run: Run): Card {
  const { name, coins, pods } = level(run.level)
  const isLast = run.level === count - 1
  return {
    title: isLast ? 'You brought the rhythm home!' : 'Trail complete!',
    text: `${name} · ${run.coinsCollected.size}/${coins.length} coins · ${run.collected.size}/${pods.length} cocoa pods · ${run.score.toLocaleString()} game points.`,
    buttons: [EXIT, isLast ? ['replay', 'Play again'] : ['next', 'Next trail →']],
  }
}

export const heartsOut: Card = {
  title: 'A new run awaits.',
  text: 'Your hearts ran out. Retry for free, or return to Games.',
  buttons: [EXIT, ['retry', 'Retry trail']],
}

export const connectionLost: Card = {
  title: '3D view paused',
  text: 'Your graphics connection stopped. Reload at your safe checkpoint or exit.',
  buttons: [EXIT, ['reload', 'Reload 3D trail']],
}

/**
 * `isLine` tells a lost connection from a device that cannot draw the view.
 */
export const failed = (isLine: boolean): Card => ({
  title: 'The 3D view could not start',
  text: isLine
    ? 'Check your connection, then try again.'
    : 'Try Balanced graphics in a modern browser with WebGL 2 enabled. Your other Tavro games are still available.',
  buttons: [['exit', 'Return to Games']],
})
