import type { Feature } from '../../core/features/feature'
import { state } from '../../core/state'
import { runCountdowns } from '../../ui/countdown'
import { settle } from '../../ui/settle'
import { board, loadChallenges } from './board'
import { countdown, slimCard } from './card'
import { currentOf } from './rules'

// This week's challenge, over the posts.

function strip() {
  const current = currentOf(board.list)
  return current && slimCard(current)
}

runCountdowns(countdown, loadChallenges)

export default {
  refresh: loadChallenges,
  news: {
    challenges: settle(() => void loadChallenges(), 400),
    // Entries that wait for a moderator are listed elsewhere.
    challenge_entries: ({ old, new: entry }) =>
      state.isModerator &&
      dispatchEvent(new CustomEvent('tavro-entry-changed', { detail: { ...old, ...entry } })),
  },
  adds: { 'home-top': [20, strip], 'list-top': () => (state.cat === 'challenges' ? strip() : undefined) },
} satisfies Feature
