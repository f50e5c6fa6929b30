/**
 * Lets members into the room of a live class, and carries into it what the database decides: who may speak, who has to
 * leave, when it is over.
 */
import { type Ask, forPages } from '../_shared/pages.ts'
import {
  closeRoom,
  type Guest,
  grant,
  isElsewhere,
  passFor,
  peopleIn,
  type Source,
  sendOut,
} from '../_shared/rooms.ts'

const roomOf = (session: string) => `live-${session}`

/** What a function of the database leaves to do in the room. */
interface Changes {
  /** By session and member. */
  may?: Record<string, Record<string, Source[]>>
  out?: string[]
  closed?: boolean
  ended?: boolean
}

/** Asks the database for a change and brings it into the room before the page hears that it is done. */
async function change(ask: Ask, session: string, name: string, values: object = {}): Promise<Changes> {
  const changes = await ask<Changes>(name, { p_session: session, ...values })
  const room = roomOf(session)
  if (changes.closed) await closeRoom(room)
  const rights = Object.entries(changes.may ?? {}).flatMap(([id, members]) =>
    Object.entries(members).map(([member, may]) => grant(roomOf(id), member, may)),
  )
  await Promise.all([...rights, ...(changes.out ?? []).map((id) => sendOut(room, id))])
  return changes
}

/** Every page in a session asks how many are there: the room service is asked once for all of them. */
const counts = new Map<string, { at: number; people: Promise<string[]> }>()
function peopleNow(session: string): Promise<string[]> {
  const known = counts.get(session)
  if (known && Date.now() - known.at < 4000) return known.people
  for (const [id, { at }] of counts) if (Date.now() - at > 60_000) counts.delete(id)
  const people = peopleIn(roomOf(session))
  counts.set(session, { at: Date.now(), people })
  people.catch(() => counts.delete(session))
  return people
}

Deno.serve(
  forPages({
    async join({ session }, ask) {
      const { room, publish, ...guest } = await ask<Guest & { room: string; publish: boolean }>(
        'tav_live_pass',
        {
          p_session: session,
        },
      )
      return { ...(await passFor(room, guest)), publish }
    },
    place: isElsewhere,

    end: ({ session }, ask) => change(ask, session, 'tav_live_close'),

    async 'hall-state'({ session }, ask) {
      const host = await ask<string>('tav_live_host', { p_session: session })
      return { listeners: (await peopleNow(session)).filter((id) => id !== host).length }
    },

    async 'refresh-media'({ session }, ask) {
      await change(ask, session, 'tav_live_my_rights')
      return { updated: true }
    },

    async 'hall-turn'({ session, target, turn }, ask) {
      await change(ask, session, 'tav_live_turn', { p_target: target, p_turn: turn })
      return { updated: true }
    },

    async 'moderate-audio'({ session, target, allow, all }, ask) {
      // Only those who are in a session get it looked up.
      if (all) await ask('tav_live_host', { p_session: session })
      const members = all ? await peopleIn(roomOf(session)) : [target]
      await change(ask, session, 'tav_live_lock', { p_members: members, p_locked: !allow })
      return { updated: true }
    },

    async 'meeting-control'({ session, command, target, role, value }, ask) {
      const { ended } = await change(ask, session, 'tav_meeting_control', {
        p_command: command,
        p_target: target,
        p_role: role,
        p_value: value,
      })
      return ended ? { ended } : { updated: true }
    },
  }),
)
