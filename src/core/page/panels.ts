import { tellNotLoaded } from './not-loaded'

// The panels in which people sign in, register and confirm who they are. Their code comes with the first call.

type Panels = typeof import('../account/account')

const open = (show: (panels: Panels) => unknown): Promise<unknown> =>
  import('../account/account').then(show, tellNotLoaded)

/** `anew`: the address to which a new e-mail goes, for the last one is over. */
export const openSignIn = (options?: { anew?: string }) => open((panels) => panels.openSignIn(options))

/** Registration, which is also the member's own account page. `required` when a write waits for it. */
export const openRegister = (options?: { required?: boolean }) =>
  open((panels) => panels.openRegister(options))

export const openMfa = () => open((panels) => panels.openMfa())
