import { tellNotLoaded } from './not-loaded'

// The panels in which people sign in, register and confirm who they are. Their code comes with the first call.

type Panels = typeof import('../account/account')

const open = (show: (panels: Panels) => unknown): Promise<unknown> =>
  import('../account/account').then(show, tellNotLoaded)

/** `linkFailed`: the member came by a used or expired link and is told so. */
export const openSignIn = (options?: { linkFailed?: boolean }) => open((panels) => panels.openSignIn(options))

/** Registration, which is also the member's own account page. `required` when a write waits for it. */
export const openRegister = (options?: { required?: boolean }) =>
  open((panels) => panels.openRegister(options))

/** Whether the member says that this account, to which a link leads, is theirs. */
export const confirmAccount = async (email: string) =>
  (await open((panels) => panels.confirmAccount(email))) === true

export const openMfa = () => open((panels) => panels.openMfa())
