import { html } from 'lit-html'
import { draw } from '../../ui/draw'
import { keepsRoom } from '../../ui/kept-room'
import { added, keptAdded } from '../features/features'
import { state } from '../state'

const FEED = new Set(['home', 'all', 'discussion'])
export const hasAdvertColumn = () => state.view === 'list' && FEED.has(state.cat)

/** The column beside the feed on wide screens: what the town is asked to join, and its businesses. */
export function drawAdverts(): void {
  const shown = hasAdvertColumn()
  document.body.classList.toggle('desktop-feed-columns', shown)
  if (!shown) return
  const adverts = added('adverts')
  draw(
    'advertRail',
    html`<div ${keepsRoom(`column-${state.cat}`, state.cat === 'home' ? 546 : 250)}>
        <div class="stack">${keptAdded('column')}</div>
      </div>
      <h2>Advert Corner</h2>
      <div ${keepsRoom('adverts', 250)}>
        <div class="stack">
          ${adverts.length ? adverts : html`<p>Show your business to the Tavro community.</p>`}${added('supporters')}
        </div>
      </div>
      <button class="btn" type="button" data-action="advertise">Advertise your business</button>`,
  )
}
