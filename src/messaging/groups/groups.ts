import type { Feature } from '../../core/features/feature'
import { whenTold } from '../../core/news/told'
import { go, renderPlace } from '../../core/page/frame'
import { isMeKnown, profileComplete, whenMeKnown } from '../../core/people/rights'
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
    const sheet = await open(null)
    if (!sheet) return
    await openGroup(sheet, id)
    if (sheet.snapshot) show(sheet, mayRun(sheet.snapshot) ? 'manage' : 'members')
  },

  /** Closes the dialog where it does not belong. A change of member has closed it by itself. */
  sync(): void {
    if (state.view !== 'chat') dialog.sheet?.dialog.close()
  },
}

declare global {
  interface Window {
    TavroMemberGroups?: typeof TavroMemberGroups
  }
}

expose('TavroMemberGroups', TavroMemberGroups)

async function open(room: string | null): Promise<Sheet | null> {
  if (!isMeKnown()) await whenMeKnown()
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
        closedBy: { 'data-mg': 'close' },
        className: 'mg-dialog',
        onClose() {
          for (const end of stop) end()
          if (dialog.sheet === sheet) dialog.sheet = null
          // What was typed here stands in the chats too, unless it is on its way.
          if (!sheet.busy) renderPlace()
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
  void open(null)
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
