import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { hearTold, whenTold } from '../../src/core/news/told.ts'
import { state } from '../../src/core/state.ts'
import { type DatabaseTown, openTown } from '../support/database.ts'

// A page as far as this needs one.
const page = Object.assign(new EventTarget(), { hidden: false })
const site = new EventTarget()
vi.stubGlobal('document', page)
vi.stubGlobal('addEventListener', site.addEventListener.bind(site))
vi.stubGlobal('navigator', { onLine: true })

let town: DatabaseTown
let ada: string
let other: string
beforeAll(async () => {
  town = await openTown()
  const member = await town.member()
  ada = member.id
  other = (await town.member()).id
  state.sb = (await town.as(member)) as unknown as typeof state.sb
  state.session = { user: { id: ada } } as typeof state.session
  await state.sb!.realtime.setAuth()
  const channel = state.sb!.channel('safety')
  const lineIsDown = hearTold(channel, ada)
  channel.subscribe((status) => status !== 'SUBSCRIBED' && lineIsDown())
})
afterAll(async () => {
  await state.sb?.removeAllChannels()
  await town.close()
})
beforeEach(() => asked.splice(0))

const asked: string[] = []
let heard = () => {}
const asks = (name: string) => (isNews: boolean) => {
  asked.push(isNews ? `${name}, just now` : name)
  heard()
}
/** However long the town takes to answer. */
async function untilAsked(...names: string[]): Promise<void> {
  while (asked.length < names.length) {
    await new Promise<void>((done) => {
      heard = done
    })
  }
  expect(asked).toEqual(names)
}
const tell = (topic: string, ...members: string[]) => town.sql('select app.tell($1, $2)', [members, topic])
const pause = (time: number) => new Promise((done) => setTimeout(done, time))

test('a page asks at first, then only what was told to its member, once for many tellings', async () => {
  whenTold('chat', asks('chat'), 60_000)
  whenTold('call', asks('call'), 60_000, { inBackground: true })
  await untilAsked('chat', 'call')
  await tell('call', ada)
  await untilAsked('chat', 'call', 'call, just now')

  asked.splice(0)
  await tell('chat', other)
  await tell('inbox', ada)
  await Promise.all([tell('chat', ada, other), tell('chat', ada), tell('chat', ada, ada)])
  await untilAsked('chat, just now')
  await pause(300)
  expect(asked).toHaveLength(1)
})

test('what concerns few is asked for by those who were told of it, who hear whether it is news', async () => {
  const few = { asksFirst: false }
  const ends = ['inbox', 'hands'].map((topic) => whenTold(topic, asks(topic), 60_000, few))
  await untilAsked('inbox')
  await tell('hands', ada)
  await untilAsked('inbox', 'hands, just now')
  for (const end of ends) end()
})

test('in the background a page asks only what cannot wait, and the rest when it is seen again', async () => {
  page.hidden = true
  await town.sql(`select app.tell(array[$1::uuid], 'chat'), app.tell(array[$1::uuid], 'call')`, [ada])
  await untilAsked('call, just now')
  page.hidden = false
  page.dispatchEvent(new Event('visibilitychange'))
  await untilAsked('call, just now', 'chat, just now')
})

test('after the database was put back to an earlier hour an open page goes on hearing', async () => {
  const [earlier] = await town.sql<{ topics: object }>('select topics from tav_told where member_id = $1', [
    ada,
  ])
  for (let times = 0; times < 2; times++) {
    await tell('call', ada)
    await untilAsked('call, just now')
    asked.splice(0)
  }
  await town.ground.database.asService(async (query) => {
    // A backup is loaded without a word to anybody.
    await query('set local session_replication_role = replica')
    await query('update tav_told set topics = $2 where member_id = $1', [ada, earlier!.topics])
  })
  await tell('call', ada)
  await untilAsked('call, just now')
})

test('without the change feed a page hears as soon as its most urgent topic wants', async () => {
  const end = whenTold('groups', asks('groups'), 100)
  await untilAsked('groups')
  await state.sb!.realtime.disconnect()
  await tell('chat', ada)
  await untilAsked('groups', 'chat, just now')
  end()
})

test('nobody reads what is told to another member', async () => {
  const own = await state.sb!.from('tav_told').select('member_id')
  const visitors = await town.visitor.from('tav_told').select('member_id')
  expect([own.data, visitors.error?.code]).toEqual([[{ member_id: ada }], '42501'])
})
