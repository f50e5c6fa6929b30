import './core/actions'
import { publishHeaderHeight, startClock } from './core/clock'
import type { Feature } from './core/feature'
import { features, handOver } from './core/features'
import { watchPanelFocus } from './core/focus'
import { firstSight, render } from './core/frame'
import { startMenu } from './core/menu'
import { begin, start } from './core/start'
import { state } from './core/state'
import { listenForTaps } from './core/taps'
import { guardVisitors } from './core/visitors'
import { goOn } from './core/wake'
import { openWaysIn } from './core/ways-in'

// What the first sight of the home page needs. Every other code comes when somebody asks for it.
const first = import.meta.glob<Feature>('./*/first-sight.ts', { eager: true, import: 'default' })
for (const feature of features) {
  const record = first[`./${feature.folder}/first-sight.ts`]
  if (record) handOver(feature, record)
}

guardVisitors()
listenForTaps()
openWaysIn()
startMenu()
startClock()
publishHeaderHeight()
watchPanelFocus()

begin()
render()
start().catch((error) => {
  console.error('The page could not start.', error)
  state.status = 'error'
  render()
})
void firstSight.then(goOn)
