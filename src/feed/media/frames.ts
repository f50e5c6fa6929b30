/**
 * Two helpers for the whole page. A photo or video that does not load leaves its frame saying so, and a post that has
 * the focus opens by key. Failures to load do not travel up the page, so they are caught on their way down.
 */
export function watchPhotosAndKeys(): void {
  document.addEventListener(
    'error',
    ({ target }) => {
      if (target instanceof HTMLImageElement) target.closest('.ph')?.classList.add('broken')
      // Without a line every file fails.
      else if (target instanceof HTMLVideoElement && navigator.onLine) target.classList.add('dead')
    },
    true,
  )
  document.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    const post = event.target as HTMLElement
    if (!post.matches('[data-open]:is(.row, .row-content, .bf-tap, .bf-foot)')) return
    event.preventDefault()
    post.click()
  })
}
