/** Where the row goes on beyond the screen, its end fades. */
function fade(row: Element): void {
  row.classList.toggle('goes-on', row.scrollWidth - row.clientWidth - row.scrollLeft > 4)
}
document.addEventListener(
  'scroll',
  ({ target }) => target instanceof Element && target.matches('.tabs') && fade(target),
  { capture: true, passive: true },
)

const inSight = new WeakMap<Element, Element>()

/** On a phone not all tabs have room: the chosen one comes into the middle of its row. */
export function showChosenTabs(place: Element): void {
  for (const row of place.querySelectorAll('.tabs')) {
    const chosen = row.querySelector('[aria-pressed="true"], [aria-selected="true"]')
    fade(row)
    if (!chosen || inSight.get(row) === chosen || !row.clientWidth) continue
    inSight.set(row, chosen)
    row.scrollLeft += middle(chosen) - middle(row)
  }
}

// Browsers leave a tab where it is when some of it can be seen: the Tab key would end on half a word.
document.addEventListener('focusin', ({ target }) => {
  const row = target instanceof Element && target.matches('.tabs :focus-visible') && target.closest('.tabs')
  if (row) row.scrollLeft += middle(target) - middle(row)
})

function middle(element: Element): number {
  const { left, width } = element.getBoundingClientRect()
  return left + width / 2
}
