/*
 * Carries row changes from the database to open pages over WebSockets. A connection is taken over
 * once `ground.caller` accepts its key; `converse` then handles its frames and fills the set of
 * channels that the sockets of one feed share. After commits, `tellChanges` takes the waiting
 * changes, groups these channels by caller and sends each channel what `seenBy` let through. A
 * channel enters the shared set as the last step of joining and goes out of it through `leave`.
 */
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'
import { afterCommits } from '../commits.ts'
import type { Caller, Ground } from '../ground.ts'
import { type Change, grouped, publishedTables, seenBy, takeChanges } from './changes.ts'
import { passes } from './filter.ts'

/**
 * Tells open pages which rows have changed. A page joins channels over one socket; each channel names the tables
 * it listens to and carries the token that decides which rows it may hear of.
 */
export function changeFeed(ground: Ground) {
  const sockets = new WebSocketServer({ noServer: true })
  const channels = new Set<Channel>()

  // Taking the changes deletes them, so each is offered in one round only, whether or not anybody
  // listens by then.
  async function tellChanges() {
    const changes = await takeChanges(ground.database)
    // Callers that serialise alike form one audience, so their rights are checked once. A renewed
    // token with another `exp` makes an audience of its own.
    const audiences = grouped(channels, ({ caller }) => JSON.stringify(caller))
      .map((listeners) => ({
        listeners,
        caller: listeners[0]!.caller,
        changes: changes.filter((change) => listeners.some((one) => entriesFor(one, change).length)),
      }))
      .filter((audience) => audience.changes.length)
    // The answer keeps the order of `audiences`, which is why `place` can pair the two.
    const heard = await seenBy(ground.database, audiences)
    audiences.forEach(({ listeners }, place) => {
      for (const [change, data] of heard[place]!) {
        for (const channel of listeners) {
          // An audience's changes are the union of what its channels want, so each channel is
          // matched again before it is told.
          const ids = entriesFor(channel, change)
          if (ids.length) channel.send('postgres_changes', { ids, data })
        }
      }
    })
  }

  const stopTelling = afterCommits(ground.database, tellChanges)

  return {
    /** Takes over a connection that asks for the feed. */
    async accept(request: IncomingMessage, socket: Duplex, head: Buffer) {
      // A request carries only a path, which `URL` cannot read without a base; the host is thrown
      // away.
      const apikey = new URL(request.url ?? '', 'http://localhost').searchParams.get('apikey') ?? ''
      try {
        await ground.caller(apikey)
      } catch {
        // The upgrade has not happened yet, so the refusal is written by hand as plain HTTP.
        socket.end('HTTP/1.1 401 Unauthorized\r\nconnection: close\r\n\r\n')
        return
      }
      sockets.handleUpgrade(request, socket, head, (page) => converse(page, apikey, ground, channels))
    },
    async close() {
      await stopTelling()
      for (const page of sockets.clients) page.terminate()
      sockets.close()
    },
  }
}

/** What travels both ways: `[join_ref, ref, topic, event, payload]`. */
type Frame = [joinRef: string | null, ref: string | null, topic: string, event: string, payload: Payload]
type Payload = Record<string, unknown>

/**
 * `*` stands for any event or table, and a missing table counts as `*`. The schema has no such
 * wildcard.
 */
interface Entry {
  id: number
  event: string
  schema: string
  table?: string
  /** `column=operator.value` */
  filter?: string
}

/**
 * One object serves both `joined` and the shared set, so a caller replaced by `speakFor` counts
 * from the next round on.
 */
interface Channel {
  joinRef: string | null
  caller: Caller
  entries: Entry[]
  /** Ends the channel when its token does. */
  expiry?: NodeJS.Timeout
  send(event: string, payload: unknown): void
}

/**
 * Counts across all channels and sockets, so no two entries share an id.
 */
let lastEntry = 0

/**
 * Frames are not queued: while a join waits for the database, the next frame of the same socket
 * may already be handled.
 */
function converse(page: WebSocket, apikey: string, ground: Ground, channels: Set<Channel>) {
  const joined = new Map<string, Channel>()
  const send = (...frame: unknown[]) => page.readyState === page.OPEN && page.send(JSON.stringify(frame))

  // Clearing the timer matters because `end` goes by topic: a leftover one would end a later
  // channel of the same name. Unknown topics are ignored.
  function leave(topic: string) {
    const channel = joined.get(topic)
    if (!channel) return
    clearTimeout(channel.expiry)
    channels.delete(channel)
    joined.delete(topic)
  }

  function end(topic: string, message: string) {
    const channel = joined.get(topic)
    channel?.send('system', { extension: 'system', status: 'error', message, channel: shortName(topic) })
    channel?.send('phx_close', {})
    leave(topic)
  }

  // If the token is refused, caller and timer stay as they were; `join` then answers with an
  // error, and `hear` ends the channel.
  async function speakFor(topic: string, channel: Channel, token: string) {
    channel.caller = await ground.caller(token)
    clearTimeout(channel.expiry)
    // `exp` counts seconds, the clock milliseconds: an hour left gives 3,600,000. Without `exp`
    // this is NaN, the comparison fails and no timer is set.
    const left = Number(channel.caller.claims.exp) * 1000 - Date.now()
    // A timer holds 24 days at most; the project's own keys last for years.
    if (left < 2 ** 31) channel.expiry = setTimeout(() => end(topic, 'Token has expired'), left).unref()
  }

  async function join([joinRef, ref, topic, , payload]: Frame) {
    const config = (payload.config ?? {}) as { postgres_changes?: Omit<Entry, 'id'>[] }
    // The id is spread last, so one sent by the page is overwritten.
    const entries = (config.postgres_changes ?? []).map((entry) => ({ ...entry, id: ++lastEntry }))
    const channel: Channel = {
      joinRef,
      caller: { role: '', claims: {} },
      entries,
      send: (event, data) => send(event === 'postgres_changes' ? null : joinRef, null, topic, event, data),
    }
    const reply = (status: string, response: unknown) =>
      send(joinRef, ref, topic, 'phx_reply', { status, response })

    let published: Set<string>
    try {
      await speakFor(topic, channel, typeof payload.access_token === 'string' ? payload.access_token : apikey)
      published = await publishedTables(ground.database)
    } catch (error) {
      // The timer may already run if only the reading of published tables failed.
      clearTimeout(channel.expiry)
      return reply('error', { reason: (error as Error).message })
    }
    // An earlier channel on this topic is given up only now, so a failed join leaves it untouched.
    leave(topic)
    joined.set(topic, channel)
    reply('ok', { postgres_changes: entries })
    // If the socket closed during the waits above, its close handler has already run, and nothing
    // would take the channel out of the shared set again.
    if (!entries.length || page.readyState !== page.OPEN) return

    // One table that is not published silences the whole channel, as on the hosted service.
    const missing = entries.find(
      ({ schema, table = '*' }) => table !== '*' && !published.has(`${schema}.${table}`),
    )
    const system = { extension: 'postgres_changes', channel: shortName(topic) }
    // The channel stays in `joined` and can still be left, but is never added to those that hear
    // changes.
    if (missing) {
      const message = `Unable to subscribe to changes with given parameters: table ${missing.schema}.${missing.table} is not in the publication supabase_realtime`
      return channel.send('system', { ...system, status: 'error', message })
    }
    channels.add(channel)
    channel.send('system', { ...system, status: 'ok', message: 'Subscribed to PostgreSQL' })
  }

  async function hear(frame: Frame) {
    const [joinRef, ref, topic, event, payload] = frame
    const channel = joined.get(topic)
    if (event === 'phx_join') return join(frame)
    if (event === 'access_token') {
      if (!channel || typeof payload.access_token !== 'string') return
      return speakFor(topic, channel, payload.access_token).catch((error) => end(topic, error.message))
    }
    // A channel that was joined anew keeps its name: a late farewell to the old one must not end it.
    if (event === 'phx_leave' && channel?.joinRef === joinRef) leave(topic)
    // Whatever else carries a ref is answered with ok, known event or not.
    if (ref) send(joinRef, ref, topic, 'phx_reply', { status: 'ok', response: {} })
  }

  page.on('message', (data, isBinary) => {
    const frame = isBinary ? undefined : readFrame(String(data))
    if (frame) hear(frame).catch((error) => console.error('Change feed:', error))
    else page.close(1003, 'Not understood')
  })
  // Node throws an `error` event that nobody listens to, which would bring down the process.
  page.on('error', () => page.terminate())
  page.on('close', () => [...joined.keys()].forEach(leave))
}

/**
 * Gives undefined for anything but an array with text as topic and event, and the socket is then
 * closed. A missing payload becomes `{}`, so that its properties can be read.
 */
function readFrame(text: string): Frame | undefined {
  try {
    const frame = JSON.parse(text)
    if (!Array.isArray(frame) || typeof frame[2] !== 'string' || typeof frame[3] !== 'string') return
    return [frame[0], frame[1], frame[2], frame[3], frame[4] ?? {}]
  } catch {
    return
  }
}

function entriesFor({ entries }: Channel, { schema, table, type, record }: Change) {
  return (
    entries
      .filter((entry) => entry.schema === schema && ['*', table].includes(entry.table ?? '*'))
      .filter((entry) => ['*', type].includes(entry.event))
      // A removal reaches everybody, whatever they asked for.
      .filter(({ filter }) => !filter || !record || passes(record, filter))
      .map(({ id }) => id)
  )
}

const shortName = (topic: string) => topic.replace(/^realtime:/, '')
