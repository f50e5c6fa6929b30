import { html } from 'lit-html'
import { answerTo } from '../../core/backend/call'
import type { Feature } from '../../core/features/feature'
import { state } from '../../core/state'
import { byId } from '../../ui/draw'
import { during } from '../../ui/during'
import { play } from './santa'
import { greet, type SantaEvent } from './watch'

/** Moderators try the greeting on their own screen, or let everybody see it. */
export const santaPanel = html`<section class="mod santa-panel">
  <h2>Santa greeting</h2>
  <p class="soft">
    Preview Santa on this screen or play a greeting for online visitors. Live calls, chat, open forms and menus are left
    undisturbed. Browsers may require a tap for sound.
  </p>
  <div>
    <button class="btn small" type="button" data-santa-preview>Preview here with sound</button>
    <button class="btn small" type="button" data-santa-broadcast>Play Santa for everyone online</button>
  </div>
  <p id="santaStatus" class="status" role="status"></p>
</section>`

const attempt = (work: () => Promise<string>) => async (_: string, control: HTMLElement) => {
  if (!state.isModerator) return
  const said = await during(
    control,
    work().catch(({ message }) => message || 'Could not play the greeting. Please try again.'),
  )
  const status = byId('santaStatus')
  if (status) status.textContent = said
}

export default {
  taps: {
    'data-santa-preview': attempt(async () => {
      await play({ sound: true })
      return 'Preview started. If sound is blocked, tap the music button on Santa’s greeting.'
    }),
    'data-santa-broadcast': attempt(async () => {
      await greet((await answerTo(state.sb!.rpc('tav_santa_broadcast'))) as unknown as SantaEvent)
      return 'Greeting requested. Online visitors will receive it within 15 seconds on an available page.'
    }),
  },
} satisfies Feature
