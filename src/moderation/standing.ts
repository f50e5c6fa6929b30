import { rowsChanged } from '../core/backend/backend'
import { explain } from '../core/backend/call'
import { dropPhotos } from '../core/backend/files'
import { render } from '../core/page/frame'
import { nameOf } from '../core/people/people'
import { readRegistered } from '../core/people/register'
import { readAgain } from '../core/posts/forum'
import { state } from '../core/state'
import { toast } from '../ui/toast'

// What moderators change about a member. The buttons stand in the members register; they carry the member's id and,
// where something is given or taken, `data-on`.

const backend = () => state.sb!

const isGranted = (button: HTMLElement) => button.dataset.on === 'true'

async function redraw(member: string): Promise<void> {
  await readRegistered(member)
  render()
}

export async function liftSuspension({ dataset }: HTMLElement): Promise<void> {
  const id = dataset.id!
  const result = await backend().from('bans').delete().eq('user_id', id).select('user_id')
  if (!rowsChanged(result)) return toast(explain(result.error, 'Could not lift the suspension.'))
  await redraw(id)
  toast(`${nameOf(id)}'s suspension has been lifted`)
}

export async function removePhoto({ dataset }: HTMLElement): Promise<void> {
  const id = dataset.id!
  const path = state.people.get(id)?.avatarPath
  if (!path || !confirm(`Remove ${nameOf(id)}'s profile photo? They can add a new one.`)) return
  const result = await backend().from('profiles').update({ avatar_path: null }).eq('id', id).select('id')
  if (!rowsChanged(result)) return toast(explain(result.error, 'That did not work. Please try again.'))
  dropPhotos([path])
  await readAgain({ profiles: [id] })
  toast(`${nameOf(id)}'s profile photo has been removed`)
}

export async function verify(button: HTMLElement): Promise<void> {
  const id = button.dataset.id!
  const verified = isGranted(button)
  const result = await backend().from('profiles').update({ verified }).eq('id', id).select('id')
  if (!rowsChanged(result)) {
    return toast(explain(result.error, 'That did not work. Make sure safety.sql has been run.'))
  }
  await readAgain({ profiles: [id] })
  toast(verified ? `${nameOf(id)} is now verified` : `Verification removed from ${nameOf(id)}`)
}

export async function appointHost(button: HTMLElement): Promise<void> {
  const id = button.dataset.id!
  const granted = isGranted(button)
  const result = await (granted
    ? backend().from('hosts').insert({ user_id: id }).select('user_id')
    : backend().from('hosts').delete().eq('user_id', id).select('user_id'))
  if (!rowsChanged(result)) {
    const refusal = granted ? 'Only verified members aged 18+ can be hosts.' : 'Could not remove host.'
    return toast(explain(result.error, refusal))
  }
  await redraw(id)
  toast(`${nameOf(id)} ${granted ? 'can now schedule and host Tavro Live classes' : 'is no longer a host'}`)
}

const ROLES: Record<string, string | undefined> = {
  admin: 'an admin',
  support: 'a support moderator',
  writer: 'a question writer',
}

export async function giveRole(button: HTMLElement): Promise<void> {
  const { id, role } = button.dataset as { id: string; role: string }
  const granted = isGranted(button)
  const result = await (granted
    ? backend().from('staff_roles').insert({ user_id: id, role }).select('user_id')
    : backend().from('staff_roles').delete().eq('user_id', id).eq('role', role).select('user_id'))
  if (!rowsChanged(result)) {
    const refusal = !granted
      ? 'Could not remove that role.'
      : role === 'writer'
        ? 'Question writers must be registered adults.'
        : 'Only moderators can be given this role, and only by an admin.'
    return toast(explain(result.error, refusal))
  }
  await redraw(id)
  toast(
    granted
      ? `${nameOf(id)} is now ${ROLES[role]}. It unlocks once they use two-step login.`
      : `${nameOf(id)} is no longer ${ROLES[role]}`,
  )
}

export async function appointModerator(button: HTMLElement): Promise<void> {
  const id = button.dataset.id!
  const granted = isGranted(button)
  const result = await (granted
    ? backend().from('admins').insert({ user_id: id }).select('user_id')
    : backend().from('admins').delete().eq('user_id', id).select('user_id'))
  if (!rowsChanged(result)) {
    return toast(`That did not work: ${explain(result.error, 'nothing was changed.')}`)
  }
  await redraw(id)
  toast(
    granted
      ? `${nameOf(id)} is now a moderator. Their tools unlock once they set up two-step login.`
      : `${nameOf(id)} is no longer a moderator`,
  )
}
