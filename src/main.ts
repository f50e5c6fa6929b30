import './core/api'
import './feed/feed'
import { listenForActions } from './core/actions'
import { publishHeaderHeight, startClock } from './core/clock'
import { watchPanelFocus } from './core/focus'
import { featuresLoaded, firstSight, render } from './core/frame'
import { startMenu } from './core/menu'
import { bringLater } from './core/parts'
import { measurePanelRoom } from './core/room'
import { begin, start } from './core/start'
import { state } from './core/state'
import { startCountdowns } from './core/ticker'
import { guardVisitors } from './core/visitors'

// Panels that a tap may ask for before their code has come.
const account = () => import('./core/account/account')
bringLater(account, 'openSignIn', 'openRegister', 'openMfa')
const composer = () => import('./feed/composer/composer')
bringLater(composer, 'openComposer', 'fillDraft')
const moderation = () => import('./moderation/moderation')
bringLater(moderation, 'safetyAction')

guardVisitors()
listenForActions()
startMenu()
startClock()
publishHeaderHeight()
watchPanelFocus()
measurePanelRoom()
startCountdowns()

begin()
render()
start().catch((error) => {
  console.error('The page could not start.', error)
  state.status = 'error'
  render()
})

// Everything that the first sight of the home page does not need.
const LATER: (() => Promise<unknown>)[] = [
  account,
  () => import('./core/shell/shell'),
  () => import('./core/search/search'),
  () => import('./core/feedback'),
  () => import('./feed/later'),
  composer,
  moderation,
  () => import('./games/games'),
]
// On a slow line they would take the room of the first posts. Whoever comes for another place needs them at once.
const calm = state.view === 'list' ? firstSight : Promise.resolve()
calm.then(() => Promise.allSettled(LATER.map((load) => load()))).then(featuresLoaded)

addEventListener('tavro-birthdays', render)
