import type { Feature } from '../../core/features/feature'
import { whenTold } from '../../core/news/told'
import { profileComplete } from '../../core/people/rights'
import { SECOND } from '../../lib/time'
import { TavroNotify } from '../notify'
import { watching } from '../watching'
import { readCards } from './data'

const invitations = watching(
  async () => (await readCards(null)).filter(({ my_status }) => my_status === 'invited'),
  ({ id }) =>
    TavroNotify.show({
      key: `invite-${id}`,
      icon: '✉️',
      title: 'Private group invitation',
      text: 'Open your groups to review the invitation.',
      action: { label: 'View invitation', attrs: { 'data-tav-open-groups': '' } },
      sound: true,
      sticky: true,
    }),
)

let ending: (() => void) | null = null

function begin(): void {
  if (ending || !profileComplete()) return
  ending = whenTold('groups', invitations.look, 12 * SECOND)
}

/** Awake on every page: tells a member who is invited to a group. */
export default {
  everywhere: begin,
  signedOut() {
    ending?.()
    ending = null
    invitations.forget()
  },
} satisfies Feature
