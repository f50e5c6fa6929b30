import './account.css'
import { parts } from '../parts'
import { copyMembers, renderMembers } from './members'
import { renderNotice } from './notice'
import { closeRegister, forgetRegistration, openRegister } from './registration'
import { closeSignIn, codeBack, openSignIn, signOut } from './sign-in'
import { closeMfa, openMfa } from './two-step'

// The panels in which people sign in, register and confirm who they are. They load after the first drawing.
Object.assign(parts, {
  openSignIn,
  closeSignIn,
  codeBack,
  signOut,
  openRegister,
  closeRegister,
  forgetRegistration,
  openMfa,
  closeMfa,
  renderNotice,
  renderMembers,
  copyMembers,
})
