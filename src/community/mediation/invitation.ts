import type { Feature } from '../../core/features/feature'
import { go } from '../../core/page/frame'
import { state } from '../../core/state'
import { invitationIn } from './rules'

// A reviewer's e-mail leads to `/?review=<invitation>`: on to the private rooms, for a visitor by way of the sign-in. The
// address keeps the invitation until it is accepted, so whoever signs in with another account is led there again.

const lead = () => invitationIn(location.search) && go('ground')
addEventListener('tavro-auth-changed', () => state.session && lead())
lead()

export default {} satisfies Feature
