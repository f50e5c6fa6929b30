import { parts } from './parts'
import { state } from './state'

const IN_MENU = '#mobileCategoryPanel, .desktop-category-nav'
const OPEN_IN_MENU = new Set(['home', 'sign-in', 'register', 'sign-out', 'auth-close', 'privacy', 'rules'])
const FOR_MEMBERS = new Set(
  (
    'vantu live chat family viveverove dj learn professional shop-counter market advertise me staff review activity ' +
    'members sponsors prizes games classroom ground arena voting voice talent calendar home-abroad artisans feedback install'
  ).split(' '),
)

/**
 * A visitor's tap on something for members opens sign-in instead. It is caught on its way down to the control,
 * so no feature needs to ask.
 */
export function guardVisitors(): void {
  document.addEventListener(
    'click',
    (event) => {
      if (state.session) return
      const tapped = (event.target as Element).closest<HTMLElement>(
        '[data-action], [data-cat], [data-dc-open], [data-feedback-open]',
      )
      if (!tapped || !isForMembers(tapped)) return
      event.preventDefault()
      event.stopImmediatePropagation()
      parts.openSignIn?.()
    },
    true,
  )
}

function isForMembers(tapped: HTMLElement): boolean {
  const { action, cat, dcOpen, feedbackOpen } = tapped.dataset
  if (cat !== undefined || dcOpen !== undefined || feedbackOpen !== undefined) return true
  if (action === undefined) return false
  return FOR_MEMBERS.has(action) || (!OPEN_IN_MENU.has(action) && tapped.closest(IN_MENU) !== null)
}
