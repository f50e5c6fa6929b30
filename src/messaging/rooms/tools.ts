import type { Feature } from '../../core/features/feature'
import { render } from '../../core/page/frame'
import { nameOf } from '../../core/people/people'
import { fmtHere, HOUR } from '../../lib/time'
import { during } from '../../ui/during'
import { toast } from '../../ui/toast'
import { dismissReports, pause, remove, report } from './data'
import { dropMsg } from './messages'
import { ask, chat } from './record'

/** What members and moderators do with a message. */
export const messageTaps: Feature['taps'] = {
  'chat-select'(id) {
    chat.active = chat.active === id ? null : id
    ask()
  },
  'chat-ask-delete': (id) => ask('delete', id),
  'chat-ask-mute': (id) => ask('mute', id),

  async 'chat-report'(id, control) {
    if (!(await during(control, report(id)))) return toast('Your report was not sent. Try again.')
    chat.myReports.add(id)
    render()
    toast('Reported. A moderator will review it.')
  },

  async 'chat-delete'(id, control) {
    if (!(await during(control, remove(id)))) return toast('The message was not deleted. Try again.')
    dropMsg(id)
    ask()
    toast('Message deleted')
  },

  async 'chat-mute'(id, control) {
    const message = [...chat.msgs.values()].flat().find((one) => one.id === id)
    if (!message) return
    const until = Date.now() + Number(control.dataset.hours) * HOUR
    if (!(await during(control, pause(message.authorId, until)))) {
      return toast('Could not pause this member. Try again.')
    }
    ask()
    toast(`${nameOf(message.authorId)} can't send chat messages until ${fmtHere(until)}.`)
  },

  async 'chat-clear-reports'(id, control) {
    if (!(await during(control, dismissReports(id)))) return toast('Could not dismiss the report.')
    chat.reports.delete(id)
    render()
  },
}
