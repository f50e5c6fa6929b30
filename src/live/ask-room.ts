import { askServer } from '../core/backend/ask-server'

/**
 * Asks the server function that opens the rooms of live classes. Why it failed may be shown to the member. It may hear
 * everything twice.
 */
export const askRoom = <Answer extends object>(
  action: string,
  session: string,
  values: object = {},
  otherwise = 'Tavro Live is not available right now. Try again in a moment.',
): Promise<Answer> => askServer('tavro-live', { action, session, ...values }, otherwise, { repeats: true })
