import { html } from 'lit-html'

/** What could not be read, and the way to ask for it once more. */
export const failed = (sentence: string, again: () => unknown) =>
  html`<div class="fail" role="alert">
    <span>${sentence}</span><button class="btn" type="button" data-again @click=${() => again()}>Try again</button>
  </div>`

// Nobody has to ask again for what only waited for the line: it comes by itself once it is in sight.
addEventListener('online', () => {
  const inSight = new IntersectionObserver((sightings) => {
    for (const { target, isIntersecting } of sightings) {
      if (!isIntersecting) continue
      inSight.unobserve(target)
      ;(target as HTMLElement).click()
    }
  })
  for (const button of document.querySelectorAll('.fail [data-again]')) inSight.observe(button)
})
