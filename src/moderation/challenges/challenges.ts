import { dropPhotos } from '../../core/backend/files'
import type { Feature, Tap } from '../../core/features/feature'
import { go, renderPlace } from '../../core/page/frame'
import { requireWrite } from '../../core/people/rights'
import { state } from '../../core/state'
import { byId } from '../../ui/draw'
import { during } from '../../ui/during'
import { settle } from '../../ui/settle'
import { toast } from '../../ui/toast'
import { closeAdmin, moderatorTaps } from './admin'
import { board, loadChallenges, loadEntries, opened, shown } from './board'
import { takeVoteBack, vote, withdraw } from './data'
import { forgetEntry } from './form'
import { drawChallenge } from './view'

function enter(): Promise<void> {
  closeAdmin()
  state.reporting = null
  return loadChallenges()
}

/** The default challenge, and from there down to those that are over. */
async function showPast(): Promise<void> {
  go('challenge')
  await loadChallenges()
  byId('chPast')?.scrollIntoView({ behavior: 'smooth' })
}

async function castVote(entry: string, button: HTMLElement): Promise<void> {
  const challenge = shown()
  const below = opened()
  if (!challenge || !below || !requireWrite()) return
  const isTakenBack = below.myVote === entry
  const problem = await during(
    button,
    isTakenBack
      ? takeVoteBack(challenge.id).then((done) => (done ? null : 'That did not work. Try again.'))
      : vote(challenge.id, entry),
  )
  if (problem) {
    await loadEntries()
    // Unless only the answer got lost.
    if ((opened()?.myVote === entry) === isTakenBack) return toast(problem)
  } else {
    below.myVote = isTakenBack ? null : entry
    renderPlace()
  }
  toast(
    isTakenBack
      ? 'Vote removed. You can vote for another entry.'
      : 'Vote counted. You can change it until the challenge closes.',
  )
}

async function takeBack(id: string, button: HTMLElement): Promise<void> {
  const photo = opened()?.entries.find((one) => one.id === id)?.photo
  const isWithdrawn = await during(button, withdraw(id))
  await loadEntries()
  if (!isWithdrawn && opened()?.entries.every((one) => one.id !== id) !== true) {
    return toast('It was not withdrawn. Try again.')
  }
  if (photo) void dropPhotos([photo])
  toast("Entry withdrawn. You can enter again while it's open.")
}

const forModerators = Object.fromEntries(
  Object.entries(moderatorTaps).map(([name, tap]): [string, Tap] => [
    name,
    (id, button) => (state.isModerator ? tap(id, button) : undefined),
  ]),
)

const newEntries = settle(() => state.view === 'challenge' && void loadEntries(), 400)

export default {
  draw: { challenge: drawChallenge },
  enter: { challenge: enter },
  news: { challenge_entries: newEntries },
  taps: { 'ch-past': showPast, 'ch-vote': castVote, 'ch-withdraw': takeBack, ...forModerators },
  signedOut() {
    closeAdmin()
    forgetEntry()
    board.opened = null
  },
} satisfies Feature
