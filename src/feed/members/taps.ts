import { MEMBER } from './early'

/** Pictures that do something else already. */
const OWN_TASK = '.public-member-dialog, #registerPanel, .pp-row, .mobile-menu, .desktop-category-nav'
/** A picture inside these is part of their name; the keyboard reaches them, not it. */
const CONTROLS = 'a, button, label, summary, [role="button"]'

const memberOf = (target: EventTarget | null) =>
  target instanceof HTMLImageElement && !target.closest(OWN_TASK) ? MEMBER.exec(target.src)?.[1] : undefined

/**
 * Every member's picture anywhere on the site leads to that member's profile. The address of the picture names the
 * member, so no feature has to do anything for it. The tap is taken before what lies under the picture can act.
 */
export function watchPictures(): void {
  addEventListener('click', tapped, true)
  addEventListener(
    'keydown',
    (event: KeyboardEvent) => {
      if ((event.key === 'Enter' || event.key === ' ') && memberOf(event.target)) tapped(event)
    },
    true,
  )
  let frame = 0
  new MutationObserver(() => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(prepare)
  }).observe(document.body, { subtree: true, childList: true, attributeFilter: ['src'] })
  prepare()
}

function tapped(event: Event): void {
  const id = memberOf(event.target)
  if (!id) return
  event.preventDefault()
  event.stopImmediatePropagation()
  window.TavroMembers!.open(id)
}

function prepare(): void {
  for (const picture of document.querySelectorAll<HTMLImageElement>('img[src*="#m="]:not([data-pt-ready])')) {
    picture.dataset.ptReady = ''
    if (!memberOf(picture) || picture.closest(CONTROLS)) continue
    picture.tabIndex = 0
    picture.setAttribute('role', 'link')
    picture.alt ||= 'Open profile'
  }
}
