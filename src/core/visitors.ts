import { collected, features } from './features'
import { openSignIn } from './panels'
import { placeNamed } from './places'
import { state } from './state'
import { controlAt } from './taps'

const memberTaps = new Set(features.flatMap(({ about }) => about.memberTaps ?? []))
const entries = collected('entries')

/**
 * A visitor's tap on something for members opens sign-in instead. It is caught on its way down to the control,
 * so no feature needs to ask.
 */
export function guardVisitors(): void {
  document.addEventListener(
    'click',
    (event) => {
      if (state.session) return
      const tapped = controlAt(event.target)
      if (!tapped || !isForMembers(tapped.name)) return
      event.preventDefault()
      event.stopImmediatePropagation()
      void openSignIn()
    },
    true,
  )
}

function isForMembers(tap: string): boolean {
  if (memberTaps.has(tap)) return true
  const facts = placeNamed(tap) ?? entries.get(tap)?.facts
  return facts !== undefined && facts.who !== 'everybody'
}
