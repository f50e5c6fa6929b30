import './account.css'
import { parts } from '../parts'
import { copyMembers, renderMembers } from './members'
import { renderNotice } from './notice'
import { closeRegister, forgetRegistration, openRegister, renderRegister } from './registration'
import { closeSignIn, codeBack, openSignIn } from './sign-in'
import { closeMfa, openMfa } from './two-step'

// The panels in which people sign in, register and confirm who they are. They load after the first drawing.
Object.assign(parts, {
  openSignIn,
  closeSignIn,
  codeBack,
  openRegister,
  closeRegister,
  forgetRegistration,
  renderRegister,
  openMfa,
  closeMfa,
  renderNotice,
  renderMembers,
  copyMembers,
})
