/**
 * Rooms for calls, classes and shows: who may enter and what they may send there. Only server functions hold the key.
 *
 * Secrets: `LIVEKIT_URL`, `LIVEKIT_API_KEY` and `LIVEKIT_API_SECRET` of the room service.
 */
import { SignJWT } from 'npm:jose@6'

export type Source = 'microphone' | 'camera' | 'screen_share' | 'screen_share_audio'

export interface Guest {
  /** The member's id: one person is in a room once, and the newest page wins. */
  id: string
  name: string
  may: Source[]
}

const url = Deno.env.get('LIVEKIT_URL')!

/** Opens the room for one member. It holds for a minute: the page enters at once, and keeps its place by other means. */
export async function passFor(room: string, { id, name, may }: Guest) {
  const video = { room, roomJoin: true, canSubscribe: true, canPublishData: false, ...publishing(may) }
  return { url, token: await signed({ sub: id, name, video }, '60s') }
}

/** What a member may send from now on. Whatever is no longer granted stops at once. */
export async function grant(room: string, id: string, may: Source[]): Promise<void> {
  const { canPublish, canPublishSources } = publishing(may)
  const permission = {
    can_subscribe: true,
    can_publish: canPublish,
    can_publish_sources: canPublishSources.map((source) => source.toUpperCase()),
  }
  await ask('UpdateParticipant', { room, identity: id, permission })
}

/** The ids of those inside. */
export async function peopleIn(room: string): Promise<string[]> {
  const answer = await ask('ListParticipants', { room })
  return (answer?.participants ?? []).map(({ identity }: { identity: string }) => identity)
}

export const sendOut = (room: string, id: string) => ask('RemoveParticipant', { room, identity: id })

/** Ends it for everybody inside. */
export const closeRoom = (room: string) => ask('DeleteRoom', { room })

/** An empty list of sources would mean all of them. */
const publishing = (may: Source[]) => ({ canPublish: may.length > 0, canPublishSources: may })

/** Whoever is not there, and a room that nobody is in, need nothing done. */
async function ask(method: string, body: { room: string; identity?: string; permission?: object }) {
  const token = await signed({ video: { room: body.room, roomAdmin: true, roomCreate: true } }, '60s')
  const answer = await fetch(`${url.replace(/^ws/, 'http')}/twirp/livekit.RoomService/${method}`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: JSON.stringify(body),
  })
  if (answer.status === 404) return null
  if (!answer.ok) throw new Error(`The room service answered ${answer.status}: ${await answer.text()}`)
  return answer.json()
}

const signed = (claims: object, lifetime: string): Promise<string> =>
  new SignJWT({ ...claims })
    .setProtectedHeader({ alg: 'HS256' })
    .setIssuer(Deno.env.get('LIVEKIT_API_KEY')!)
    .setIssuedAt()
    .setExpirationTime(lifetime)
    .sign(new TextEncoder().encode(Deno.env.get('LIVEKIT_API_SECRET')!))
