import './account.css'

// The panels in which people sign in, register and confirm who they are.
export { openRegister } from './registration'
export { openSignIn } from './sign-in'
export { openMfa } from './two-step'
