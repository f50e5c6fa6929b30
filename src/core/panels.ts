// The panels in which people sign in, register and confirm who they are. Their code comes with the first call.

const account = () => import('./account/account')

/** `linkFailed`: the member came by a used or expired link and is told so. */
export const openSignIn = (options?: { linkFailed?: boolean }) =>
  account().then((panel) => panel.openSignIn(options))

/** Registration, which is also the member's own account page. `required` when a write waits for it. */
export const openRegister = (options?: { required?: boolean }) =>
  account().then((panel) => panel.openRegister(options))

/** Whether the member says that this account, to which a link leads, is theirs. */
export const confirmAccount = (email: string) => account().then((panel) => panel.confirmAccount(email))

export const openMfa = () => account().then((panel) => panel.openMfa())
