import { whenTalkBegins } from '../../ui/playing'

/**
 * A game rests while the player is elsewhere, so that nobody loses a heart to a phone call. `pause` gets the reason in
 * words.
 */
export function onInterruption(pause: (reason: string) => void): void {
  addEventListener('blur', () => pause(AWAY))
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) pause(HIDDEN)
  })
  whenTalkBegins(() => pause('Paused for your call.'))
}

export const AWAY = 'Paused while you were away.'
export const HIDDEN = 'Paused while this tab was hidden.'
