import { createHash } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import { networkInterfaces } from 'node:os'
import type { Duplex } from 'node:stream'
import { Hono } from 'hono'
import { type WebSocket, WebSocketServer } from 'ws'
import { type FromPage, type FromServer, PLACE_KEPT } from '../../src/ui/room/direct-words.ts'
import type { Source } from '../../src/ui/room/tracks.ts'
import type { Ground } from '../ground.ts'
import { readToken, signToken } from '../tokens.ts'
import { type Entry, Rooms, type Seat } from './rooms.ts'

/** Where the rooms lie behind the backend's address; the page knows the stand-in by it. */
export const ROOMS = '/rooms/v1'
const SOURCES: Source[] = ['microphone', 'camera', 'screen_share', 'screen_share_audio']

/**
 * Stands in for the hosted room service: the same passes, and the same requests of server functions. Sound and pictures
 * do not come through here; pages send them to each other.
 */
export function roomServer({ settings }: Ground) {
  const sockets = new WebSocketServer({ noServer: true })
  const rooms = new Rooms(PLACE_KEPT)
  const closing = new AbortController()
  const grants = async (token: string) => {
    const claims = await readToken(settings.secrets.LIVEKIT_API_SECRET!, token)
    return { ...claims, name: String(claims.name ?? ''), video: (claims.video ?? {}) as Grants }
  }

  /** Requests of server functions, which hold a key of their own. */
  const service = new Hono().post('/twirp/livekit.RoomService/:name', async ({ req }) => {
    const { room, identity = '', permission } = await req.json<Asked>()
    const { video } = await grants(req.header('authorization')?.slice(7) ?? '').catch(() => ({
      video: {} as Grants,
    }))
    const isAdmin =
      req.param('name') === 'DeleteRoom' ? video.roomCreate : video.roomAdmin && video.room === room
    if (!isAdmin)
      return Response.json({ code: 'unauthenticated', msg: 'permissions denied' }, { status: 401 })

    const seat = rooms.seat(room, identity)
    const missing = () =>
      Response.json({ code: 'not_found', msg: 'participant does not exist' }, { status: 404 })
    switch (req.param('name')) {
      case 'ListParticipants':
        return Response.json({
          participants: rooms.peopleIn(room).map(({ entry }) => ({ identity: entry.id, name: entry.name })),
        })
      case 'UpdateParticipant':
        if (!seat) return missing()
        rooms.grant(seat, rightsOf(permission?.can_publish ?? false, permission?.can_publish_sources))
        return Response.json({ identity })
      case 'RemoveParticipant':
        if (!seat) return missing()
        rooms.remove(seat)
        return Response.json({})
      case 'DeleteRoom':
        rooms.close(room)
        return Response.json({})
    }
    return Response.json({ code: 'bad_route', msg: 'no such method' }, { status: 404 })
  })

  async function entryOf(token: string): Promise<Entry | undefined> {
    const { sub, name, iat = 0, video } = await grants(token)
    if (!sub || !video.roomJoin || !video.room) return undefined
    const rights = rightsOf(video.canPublish, video.canPublishSources)
    return { room: video.room, id: sub, name, rights, since: iat }
  }

  /** The project hears of every newcomer, and sends those out whose pass is older than its verdict. */
  async function tellOf({ entry: { room, id, name }, rights }: Seat) {
    const permission = {
      canPublish: rights.length > 0,
      canPublishSources: rights.map((one) => one.toUpperCase()),
    }
    const event = {
      event: 'participant_joined',
      room: { name: room },
      participant: { identity: id, name, permission },
    }
    const body = JSON.stringify(event)
    const { LIVEKIT_API_KEY: iss, LIVEKIT_API_SECRET: secret } = settings.secrets
    const authorization = await signToken(
      secret!,
      { iss, sha256: createHash('sha256').update(body).digest('base64') },
      300,
    )
    const headers = { authorization, 'content-type': 'application/webhook+json' }
    const url = `${settings.backendUrl}/functions/v1/tavro-entered`
    const answer = await fetch(url, { method: 'POST', headers, body, signal: closing.signal })
    if (!answer.ok) throw new Error(`The project answered ${answer.status}: ${await answer.text()}`)
  }

  function converse(page: WebSocket) {
    let seat: Seat | undefined
    const say = (words: FromServer) =>
      page.readyState === page.OPEN && page.send(JSON.stringify(words).replace(HIDDEN, here))

    async function hear(words: FromPage) {
      if (words.say === 'enter') {
        // A call outlasts the pass that opened it.
        const entry = words.place
          ? rooms.entryAt(words.place)
          : await entryOf(words.token).catch(() => undefined)
        // The page may have gone while its pass was read.
        if (page.readyState !== page.OPEN) return
        const entered = entry
          ? rooms.enter(entry, words.place, words.tracks, say)
          : 'This pass does not hold.'
        if (typeof entered !== 'string') {
          seat = entered
          if (!words.place) {
            tellOf(seat).catch((error) => closing.signal.aborted || console.error('Rooms:', error))
          }
        } else {
          say({ say: 'refused', why: entered })
          page.close(4001)
        }
      }
      if (!seat) return
      if (words.say === 'publish') rooms.publish(seat, words.track)
      if (words.say === 'unpublish') rooms.unpublish(seat, words.track)
      if (words.say === 'mute') rooms.mute(seat, words.track, words.muted)
      if (words.say === 'speaking') rooms.speaks(seat, words.on)
      if (words.say === 'leave') rooms.leave(seat)
      if (words.say === 'signal') rooms.signal(seat, words.to, words.signal)
    }
    // One after the other: what follows a greeting waits until it has been read.
    let work: Promise<unknown> = Promise.resolve()
    page.on('message', (data) => {
      work = work.then(() => hear(JSON.parse(String(data)))).catch((error) => console.error('Rooms:', error))
    })
    page.on('close', (code) => {
      // Another socket may have taken the seat up already.
      if (!seat || seat.say !== say) return
      // A page that was closed says so; a line that broke cannot.
      if (code === 1000 || code === 1001) rooms.leave(seat)
      else rooms.lose(seat)
    })
  }

  return {
    service,
    accept(request: IncomingMessage, socket: Duplex, head: Buffer) {
      sockets.handleUpgrade(request, socket, head, converse)
    },
    /** Breaks every line, as a hole in the network does. */
    breakLines() {
      for (const page of sockets.clients) page.terminate()
    },
    close() {
      closing.abort()
      rooms.closeAll()
      for (const page of sockets.clients) page.terminate()
      sockets.close()
    },
  }
}

/**
 * Browsers hide the address of their machine behind a name that only a search in the local network resolves: slowly, and
 * in some networks never. All pages of this server are on this machine, so it knows the address.
 */
const HIDDEN = /[0-9a-f]{8}-[0-9a-f-]{27}\.local/g
const here =
  Object.values(networkInterfaces())
    .flat()
    .find((one) => one?.family === 'IPv4' && !one.internal)?.address ?? '127.0.0.1'

interface Grants {
  room?: string
  roomJoin?: boolean
  roomAdmin?: boolean
  roomCreate?: boolean
  canPublish?: boolean
  canPublishSources?: Source[]
}

interface Asked {
  room: string
  identity?: string
  permission?: { can_publish?: boolean; can_publish_sources?: string[] }
}

/** No list of sources means all of them. Passes write the names in small letters, requests in capitals. */
function rightsOf(canPublish = true, sources: string[] = []): Source[] {
  if (!canPublish) return []
  const named = sources.map((source) => source.toLowerCase())
  return named.length ? SOURCES.filter((source) => named.includes(source)) : SOURCES
}
