import type { Feature } from '../../core/features/feature'
import { whenTold } from '../../core/news/told'
import { go } from '../../core/page/frame'
import { profileComplete } from '../../core/people/rights'
import { state } from '../../core/state'
import { SECOND } from '../../lib/time'
import { openDialog } from '../../ui/dialog'
import { expose } from '../../ui/expose'
import { dialog, newSheet, type Sheet } from './record'
import { openGroup, redraw, refresh, show, tap } from './steps'
import { body, headOf, mayRun } from './view'
import '../../ui/talk.css'
import './groups.css'

/** Members' own groups: a dialog over the chats. */
export const TavroMemberGroups = {
  /** Opens a group's settings; who does not run it finds its members there. */
  async manage(id: string): Promise<void> {
    const sheet = open(null)
    if (!sheet) return
    await openGroup(sheet, id)
    if (sheet.snapshot) show(sheet, mayRun(sheet.snapshot) ? 'manage' : 'members')
  },
}

declare global {
  interface Window {
    TavroMemberGroups?: typeof TavroMemberGroups
  }
}

expose('TavroMemberGroups', TavroMemberGroups)

function open(room: string | null): Sheet | null {
  if (!profileComplete()) {
    window.TavroCommunity.signIn()
    return null
  }
  dialog.sheet?.dialog.close()
  const stop = [whenTold('groups', refresh, 4 * SECOND), whenTold('talk', refresh, 4 * SECOND)]
  const sheet: Sheet = {
    ...newSheet(room),
    draw: () => sheet.dialog.draw(body(sheet), headOf(sheet)),
    dialog: openDialog(
      {
        title: 'Member groups',
        closeLabel: 'Close groups',
        className: 'mg-dialog',
        onClose() {
          for (const end of stop) end()
          if (dialog.sheet === sheet) dialog.sheet = null
        },
      },
      '',
    ),
  }
  dialog.sheet = sheet
  redraw(sheet)
  void refresh()
  return sheet
}

// ---- Links

let isAskedFor = false

/** Opens the member's groups over the chats, as soon as it is known who is here. */
function openGroups(): void {
  isAskedFor = true
  whenKnown()
}

function whenKnown(): void {
  if (!isAskedFor || !profileComplete()) return
  isAskedFor = false
  if (state.view !== 'chat') go('chat')
  open(null)
}

export default {
  taps: {
    'data-member-groups-all': () => open(null),
    'data-member-groups-room': (room) => open(room),
    'data-tav-open-groups': openGroups,
    'data-mg': tap,
  },
  links: { '#groups': openGroups },
  everywhere: whenKnown,
  close() {
    dialog.sheet?.dialog.close()
    return false
  },
} satisfies Feature
