import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { soon } from '../../platform/testing/soon.ts'
import { openPushService } from '../support/push-service.ts'
import { openTown, signedIn, type Town } from './town.ts'

describe.each([
  ['new', false],
  ['old', true],
])('with keys of the %s kind', (_, oldKeys) => {
  let town: Town
  beforeAll(async () => {
    town = await openTown({ oldKeys })
  })
  afterAll(() => town.close())

  test('the database gets everything sent, and nobody else does', async () => {
    const service = await openPushService()
    const { id, email, signIn } = await town.member()
    const { access_token } = await signIn()
    const save = 'select push_save($1, $2, $3, null, true, true)'
    await town.as(signedIn(id), save, [service.url, service.p256dh, service.auth])

    // Nothing leaves before everybody else has tried.
    for (const outbox of ['mail_outbox', 'push_outbox', 'room_orders'])
      await town.sql(`alter table app.${outbox} disable trigger start_sender`)
    await town.sql(`select app.mail_member($1, 'comments', 'A comment', 'Good morning')`, [id])
    await town.sql(`select app.queue_push($1, 'want_chat', '{"title": "A message"}')`, [id])
    await town.sql(`select app.send_out('call-1', $1)`, [id])
    const waiting = async () => {
      const [row] = await town.sql(
        `select (select count(*) from app.mail_outbox where sent_at is null) as mails,
           (select count(*) from app.push_outbox) as pushes, (select count(*) from app.room_orders where done_at is null) as orders`,
      )
      return row
    }

    const functions = ['tavro-mail', 'tavro-push', 'tavro-rooms']
    const strangers: Record<string, string>[] = [
      {},
      { apikey: town.anonKey },
      { apikey: town.anonKey, authorization: `Bearer ${access_token}` },
    ]
    for (const name of functions)
      for (const headers of strangers) {
        const answer = await fetch(`${town.backendUrl}/functions/v1/${name}`, { method: 'POST', headers })
        expect(answer.status).toBe(403)
      }
    expect(await waiting()).toEqual({ mails: 1, pushes: 1, orders: 1 })

    for (const name of functions) await town.sql('select app.call_server($1)', [name])
    await soon(async () => {
      expect(await waiting()).toEqual({ mails: 0, pushes: 0, orders: 0 })
      expect((await town.outbox()).map(({ to }) => to)).toContain(email)
      expect(service.heard).toHaveLength(1)
    })
    service.close()
  })
})
