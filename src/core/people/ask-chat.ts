import { during } from '../../ui/during'
import { NO_LINE } from '../backend/call'
import { NotLoaded } from '../page/not-loaded'
import type { MemberId } from '../state'

/**
 * Opens the chat with this member, or asks for one, with words that wait in the message box. Gives the reason when it does
 * not open. The control rests meanwhile.
 */
export async function askForChat(control: HTMLElement, peer: MemberId, words = ''): Promise<string> {
  try {
    await during(control, window.TavroChat!.contact(peer, words))
    return ''
  } catch (error) {
    if (!navigator.onLine) return NO_LINE
    if (error instanceof NotLoaded || !window.TavroChat) return 'Chat is loading. Please try again.'
    return (error as Error).message || 'Could not open chat.'
  }
}
