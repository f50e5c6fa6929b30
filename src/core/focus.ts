import { byId } from '../ui/draw'

/** While the sign-in or registration panel is open, only that panel shows under the header. */
export function watchPanelFocus(): void {
  const register = byId('registerPanel')
  const signIn = byId('authPanel')
  if (!register || !signIn) return
  const apply = () => {
    const registering = !register.hidden
    const signingIn = !signIn.hidden && !registering
    document.body.classList.toggle('signup-focus', registering)
    document.body.classList.toggle('signin-focus', signingIn)
    if (registering || signingIn) {
      for (const video of document.querySelectorAll<HTMLVideoElement>('.main video')) video.pause()
    }
  }
  const watcher = new MutationObserver(apply)
  for (const panel of [register, signIn])
    watcher.observe(panel, { attributes: true, attributeFilter: ['hidden'] })
  apply()
}
