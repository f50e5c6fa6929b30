/*
 * Plays calls between members from the first ring to the log, mostly through the SQL functions and
 * once through the HTTP function that hands out tokens for a room. The tests share the town but
 * make their own members, with `someone`, `friendsOf` and `ringing`, so they do not depend on each
 * other. Nothing sleeps: `wait` moves the stored times of a call into the past, and `about`
 * compares durations with some room for a slow machine.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { signToken } from '../../platform/tokens.ts'
import { openTown, signedIn, type Town } from './town.ts'

let town: Town
beforeAll(async () => {
  town = await openTown()
})
afterAll(() => town.close())

/**
 * `call` is an SQL expression whose placeholders count from the first of `values`. The answer is
 * taken for a string unless a caller names another type, since many of these functions return an
 * id.
 */
const ask = <Answer = string>(id: string, call: string, ...values: unknown[]) =>
  town.ask<Answer>(signedIn(id), call, ...values)
const act = (id: string, call: string, action: string) =>
  ask(id, 'tav_call_group_action($1, $2)', call, action)
/**
 * Turns success and failure into plain text, so that several attempts can be compared in one list
 * and a failing test shows the message.
 */
const refusal = (attempt: Promise<unknown>) =>
  attempt.then(
    () => 'allowed',
    (error: Error) => error.message,
  )
const someone = async () => (await town.member()).id

/** Accepted chats of the first with each of the others. */
async function friendsOf(member: string, ...others: string[]) {
  const chats: string[] = []
  // One after the other, so the chats come back in the order of `others`.
  for (const other of others) {
    const chat = await ask(member, `tav_chat_direct_action('request', $1)`, other)
    // The other one has to accept, and names `thread` because the argument for a peer is skipped.
    await ask(other, `tav_chat_direct_action('accept', thread => $1)`, chat)
    chats.push(chat)
  }
  return chats
}

/** Two friends, and the first calls the second. */
async function ringing() {
  // The call is handed over unanswered. A test that needs a running call lets `bola` accept it
  // first.
  const [ada, bola] = [await someone(), await someone()]
  const [chat] = await friendsOf(ada, bola)
  return { ada, bola, chat: chat!, call: await ask(ada, 'tav_call_start($1)', chat) }
}

interface Info {
  status: string
  recording_state: string
  recording_by: string | null
  members: { id: string; status: string; consented: boolean }[]
}
const info = (id: string, call: string) => ask<Info>(id, 'tav_call_info($1)', call)
const inbox = (id: string) => ask<{ id: string; name: string; group: boolean }[]>(id, 'tav_call_inbox()')
const pass = (id: string, call: string) => refusal(ask(id, 'tav_call_pass($1)', call))
interface Row {
  direction: string
  answered: boolean
  duration_secs: number | null
  outcome: string
  thread_id: string | null
}
/**
 * Leaves out the thread, which differs from run to run, and makes each row a short list that can
 * be compared at a glance.
 */
const log = async (id: string) => {
  const rows = await ask<Row[]>(id, 'tav_call_log(40)')
  return rows.map(({ direction, answered, duration_secs, outcome }) => [
    direction,
    answered,
    duration_secs,
    outcome,
  ])
}
let begun: number
beforeEach(() => {
  begun = performance.now()
})
/** The test's own calls take time too, on a busy machine many seconds. */
const about = (seconds: number) => ({
  // Vitest calls `asymmetricMatch` on an expected value instead of comparing it, which lets
  // `about(75)` stand inside `toEqual`. Three seconds into a test it accepts 74 to 79.
  asymmetricMatch: (found: number) =>
    found >= seconds - 1 && found <= seconds + 1 + (performance.now() - begun) / 1000,
})
/** Lets time pass for one call. */
const wait = async (call: string, seconds: number) => {
  // All times of the call move by the same amount, so the distances between them stay as they
  // were. A time that is still null stays null, and an unanswered call stays unanswered.
  await town.sql(
    `update app.calls set created_at = created_at - $2 * interval '1 second', ended_at = ended_at - $2 * interval '1 second',
       answered_at = answered_at - $2 * interval '1 second' where id = $1`,
    [call, seconds],
  )
  // The people need the same shift as the call, or their times would no longer fit it. As
  // `seen_at` moves too, everybody also looks as if they had been silent for that long.
  await town.sql(
    `update app.call_people set since = since - $2 * interval '1 second', seen_at = seen_at - $2 * interval '1 second',
       answered_at = answered_at - $2 * interval '1 second', left_at = left_at - $2 * interval '1 second' where call_id = $1`,
    [call, seconds],
  )
}

test('a call rings, is answered once, and ends for everybody when the caller hangs up', async () => {
  const { ada, bola, call, chat } = await ringing()
  expect(await inbox(bola)).toMatchObject([{ id: call, group: false }])
  expect((await info(ada, call)).status).toBe('ringing')
  // Being called is not enough to enter the room; `bola` gets a pass after accepting.
  expect(await pass(bola, call)).toBe('This call is not available.')

  await act(bola, call, 'accept')
  expect(await refusal(act(bola, call, 'accept'))).toBe('You have answered this call on another page.')
  expect(await inbox(bola)).toEqual([])
  expect((await info(ada, call)).status).toBe('accepted')
  expect([await pass(ada, call), await pass(bola, call)]).toEqual(['allowed', 'allowed'])

  await wait(call, 75)
  expect(await refusal(ask(bola, `tav_call_action($1, 'end')`, call))).toContain('Only the caller')
  await ask(ada, `tav_call_action($1, 'end')`, call)
  // Hanging up twice raises no error, so a repeated request does no harm.
  await ask(ada, `tav_call_action($1, 'end')`, call)
  expect((await info(bola, call)).status).toBe('ended')
  expect(await pass(bola, call)).toBe('This call is not available.')
  expect(await log(ada)).toEqual([['out', true, about(75), 'answered']])
  expect(await log(bola)).toEqual([['in', true, about(75), 'answered']])
  expect((await ask<Row[]>(bola, 'tav_call_log()'))[0]!.thread_id).toBe(chat)
})

test('what nobody answers, is declined or is left without a word comes to an end by itself', async () => {
  const missed = await ringing()
  // Nobody ends this call. After 46 seconds without an answer it reads as ended, cannot be
  // accepted any more and is logged as missed.
  await wait(missed.call, 46)
  expect(await inbox(missed.bola)).toEqual([])
  expect((await info(missed.ada, missed.call)).status).toBe('ended')
  expect(await refusal(act(missed.bola, missed.call, 'accept'))).toBe('This call is over.')
  expect(await log(missed.ada)).toEqual([['out', false, null, 'missed']])

  const declined = await ringing()
  await act(declined.bola, declined.call, 'decline')
  // Who is out of a call does not go on reading who comes.
  expect(await info(declined.bola, declined.call)).toMatchObject({ members: [] })
  expect((await info(declined.ada, declined.call)).status).toBe('declined')
  expect(await log(declined.ada)).toEqual([['out', false, null, 'declined']])
  // Each side reads the outcome from its own view: `declined` for the caller, `you declined` for
  // the one who did it.
  expect(await log(declined.bola)).toEqual([['in', false, null, 'you declined']])

  const lost = await ringing()
  await act(lost.bola, lost.call, 'accept')
  await wait(lost.call, 121)
  // After the shift both were last seen 121 seconds ago. Setting `ada` back to now leaves `bola`
  // as the only silent one, who then counts as having left.
  await town.sql('update app.call_people set seen_at = now() where call_id = $1 and member_id = $2', [
    lost.call,
    lost.ada,
  ])
  expect((await info(lost.ada, lost.call)).members.map(({ status }) => status)).toEqual(['accepted', 'left'])
  // With `bola` gone, the last one leaving ends the call.
  await act(lost.ada, lost.call, 'leave')
  expect((await info(lost.ada, lost.call)).status).toBe('ended')
})

// `bola` leaves after 10 seconds and `ada` ends the call after 20. The 300 seconds that pass
// before the log is read again must be added to neither.
test('the log counts until each one hung up, also when it is read later', async () => {
  const { ada, bola, call } = await ringing()
  await act(bola, call, 'accept')
  await wait(call, 10)
  await act(bola, call, 'leave')
  expect(await log(bola)).toEqual([['in', true, about(10), 'answered']])
  await wait(call, 10)
  await ask(ada, `tav_call_action($1, 'end')`, call)
  await wait(call, 300)
  expect(await log(bola)).toEqual([['in', true, about(10), 'answered']])
  expect(await log(ada)).toEqual([['out', true, about(20), 'answered']])
})

test('two who call each other at the same moment are in one call', async () => {
  const { ada, bola, chat, call } = await ringing()
  // Starting a call in a chat where the other one is ringing accepts that call and returns its id,
  // instead of opening a second one.
  expect(await ask(bola, 'tav_call_start($1)', chat)).toBe(call)
  expect((await info(ada, call)).status).toBe('accepted')
  // A lost answer is asked for again by the name of the call.
  const own = crypto.randomUUID()
  await ask(ada, 'tav_call_start($1, $2)', chat, own)
  // The second start with the same id returns the call that exists, so a page may safely repeat a
  // request whose answer it never got.
  expect(await ask(ada, 'tav_call_start($1, $2)', chat, own)).toBe(own)
})

test('strangers, blocked and suspended members call nobody and enter no call', async () => {
  const { ada, bola, chat, call } = await ringing()
  await act(bola, call, 'accept')
  const stranger = await someone()
  const cannot = 'You can call each other once you have both accepted the chat.'
  expect(await refusal(ask(stranger, 'tav_call_start($1)', chat))).toBe(cannot)
  for (const question of ['tav_call_info($1)', 'tav_call_pass($1)', `tav_call_group_action($1, 'accept')`]) {
    expect(await refusal(ask(stranger, question, call))).toBe('This call is not available.')
  }
  // A request that `ada` has not accepted gives the stranger a chat, but no right to call.
  const asked = await ask(stranger, `tav_chat_direct_action('request', $1)`, ada)
  expect(await refusal(ask(stranger, 'tav_call_start($1)', asked))).toBe(cannot)

  // Blocking ends the call that is under way.
  await ask(bola, `tav_chat_direct_action('block', thread => $1)`, chat)
  expect((await info(ada, call)).status).toBe('ended')
  expect(await refusal(ask(ada, 'tav_call_start($1)', chat))).toBe(cannot)
  // The call stays in the log after the block, without the thread that would lead back to the
  // chat.
  expect((await ask<Row[]>(ada, 'tav_call_log()'))[0]!.thread_id).toBe(null)

  const other = await ringing()
  await act(other.bola, other.call, 'accept')
  // The ban alone is enough: without any further action the banned member gets no pass and is
  // shown to the others as having left.
  await town.sql(`insert into bans (user_id, reason) values ($1, 'Insults')`, [other.bola])
  expect(await pass(other.bola, other.call)).toBe('This call is not available.')
  expect((await info(other.ada, other.call)).members.map(({ status }) => status)).toEqual([
    'accepted',
    'left',
  ])
})

test('up to four take part, and only friends of those inside are asked in', async () => {
  const { ada, bola, call } = await ringing()
  const [chidi, dayo, efe] = [await someone(), await someone(), await someone()]
  await friendsOf(ada, chidi, dayo)
  await friendsOf(bola, efe)
  const invite = (by: string, whom: string) => refusal(ask(by, 'tav_call_invite($1, $2)', call, whom))
  expect(await invite(ada, chidi)).toBe('You can add members once the call is answered.')
  await act(bola, call, 'accept')
  const candidates = await ask<{ id: string }[]>(ada, 'tav_call_candidates($1)', call)
  // `bola` is a friend too but in the call already, and `efe` is a friend of `bola` alone. Both
  // sides are sorted because the ids are random.
  expect(candidates.map(({ id }) => id).sort()).toEqual([chidi, dayo].sort())
  expect(await invite(ada, efe)).toBe('You can add members whose chat with you is accepted.')
  expect([await invite(ada, chidi), await invite(ada, dayo)]).toEqual(['allowed', 'allowed'])
  // An invitation takes a place before it is answered: `ada`, `bola`, `chidi` and `dayo` make
  // four, so `efe` would be the fifth.
  expect(await invite(bola, efe)).toBe('Up to four people can take part in a call.')
  expect(await inbox(chidi)).toMatchObject([{ id: call, group: true }])
  await act(chidi, call, 'accept')
  // Whoever declines leaves the call as it is, and frees a place.
  await act(dayo, call, 'decline')
  expect((await info(ada, call)).status).toBe('accepted')
  expect(await invite(bola, efe)).toBe('allowed')
})

// The order is to ask, to get a yes from the others, and then to start. `chidi` is invited but has
// not answered, so the yes of `bola` is enough until `chidi` comes in.
test('a recording needs everybody’s yes, and whoever comes in later stops it', async () => {
  const { ada, bola, call } = await ringing()
  const chidi = await someone()
  await friendsOf(ada, chidi)
  await act(bola, call, 'accept')
  await ask(ada, 'tav_call_invite($1, $2)', call, chidi)
  const state = async () => (await info(bola, call)).recording_state

  expect(await refusal(act(ada, call, 'record-start'))).toBe('Ask everyone in the call before you record it.')
  await act(ada, call, 'record-request')
  expect(await refusal(act(bola, call, 'record-request'))).toContain('Somebody has asked')
  expect(await refusal(act(ada, call, 'record-start'))).toContain('must agree')
  await act(bola, call, 'record-decline')
  expect(await state()).toBe('off')

  await act(ada, call, 'record-request')
  await act(bola, call, 'record-consent')
  // `bola` has agreed but did not ask, and only the one who asked can start.
  expect(await refusal(act(bola, call, 'record-start'))).toContain('Ask everyone')
  await act(ada, call, 'record-start')
  expect(await state()).toBe('recording')
  // This raises no error and changes nothing either: the recording belongs to `ada`.
  await act(bola, call, 'record-stop')
  expect(await state()).toBe('recording')

  // `chidi` never agreed to be recorded, so coming in switches the recording off and clears who
  // made it.
  await act(chidi, call, 'accept')
  expect(await info(ada, call)).toMatchObject({ recording_state: 'off', recording_by: null })
  // Stopping what has stopped already must not fail, as the page of `ada` may not know about it
  // yet.
  await act(ada, call, 'record-stop')

  // Who leaves takes their recording along.
  await act(bola, call, 'record-request')
  await act(bola, call, 'leave')
  expect(await state()).toBe('off')
})

test('the voice call of a group is for those who can write there, with the microphone alone', async () => {
  const [ada, bola] = [await someone(), await someone()]
  const { id } = await ask<{ id: string }>(ada, `member_group_action('create', null, $1)`, {
    name: 'Choir',
    colour: 'gold',
    members: [],
  })
  // Nobody starts this call: the id of the group takes the place of the id of a call, and also
  // names the room.
  expect(await ask(ada, 'tav_call_pass($1)', id)).toMatchObject({ room: `call-${id}`, may: ['microphone'] })
  expect(await pass(bola, id)).toBe('This call is not available.')
  // An id that does not exist is refused in the same words as a group one is not in, so the answer
  // does not tell which it was.
  expect(await pass(ada, crypto.randomUUID())).toBe('This call is not available.')
})

test('past the page, too, only those in a call get into its room', async () => {
  const { ada, bola, call } = await ringing()
  await act(bola, call, 'accept')
  // Signs a token for the member and sends it over HTTP, so the request takes the way of a browser
  // and not the direct one of `ask`. The status and the fields of the answer are merged into one
  // object.
  const knock = async (id: string, body: object) => {
    const token = await signToken(town.ground.settings.jwtSecret, signedIn(id).claims, 600)
    const answer = await fetch(`${town.backendUrl}/functions/v1/tavro-calls`, {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    })
    return { status: answer.status, ...(await answer.json()) }
  }
  expect(await knock(bola, { action: 'join', call })).toMatchObject({
    status: 200,
    token: expect.any(String),
  })
  expect(await knock(await someone(), { action: 'join', call })).toEqual({
    status: 403,
    error: 'This call is not available.',
  })
  // The same rule as in `tav_call_action`: being in the call does not allow `bola` to end it for
  // everybody.
  expect(await knock(bola, { action: 'end', call })).toMatchObject({ status: 403 })
  expect(await knock(ada, { action: 'end', call })).toEqual({ status: 200 })
  // `toString` is a name that ordinary JavaScript objects inherit. If actions were looked up in
  // such an object without care, it would be found; it has to be refused like any unknown action.
  expect(await knock(ada, { action: 'toString' })).toMatchObject({ status: 400 })
})

// A caller may choose the id of a new call, and rooms are named after ids. A call with the id of a
// group would therefore share the room of that group. The chat itself is accepted, so the refusal
// is due to the id alone.
test('nobody calls under the id of a voice room, and so gets into it or keeps its members out', async () => {
  const [ada, bola] = [await someone(), await someone()]
  const [chat] = await friendsOf(ada, bola)
  const [square] = await town.as<{ id: string }>(
    signedIn(ada),
    `select id from chat_groups where slug = 'area-soriba'`,
  )
  for (const id of [square!.id, chat])
    expect(await refusal(ask(ada, 'tav_call_start($1, $2)', chat, id))).toBe('This call is not available.')
})
