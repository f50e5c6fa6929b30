import { readdir } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { foldersOf } from '../../platform/storage/files.ts'
import { gate } from '../support/gate.ts'
import type { Member } from '../support/members.ts'
import { town } from './busy-town.ts'

const filesOnDisk = async () => {
  const { kept, incoming } = foldersOf(town.ground.settings)
  return [...(await readdir(kept)), ...(await readdir(incoming))].length
}

type Sender = (body?: BodyInit, name?: string) => Promise<string>

/** Puts files into the folder of a member, each under a name of its own unless one is given. */
async function sender({ id, signIn }: Member): Promise<Sender> {
  const { access_token } = await signIn()
  return async (body = new Uint8Array(10), name = crypto.randomUUID()) => {
    const answer = await fetch(`${town.backendUrl}/storage/v1/object/photos/${id}/${name}.png`, {
      method: 'POST',
      headers: {
        apikey: town.anonKey,
        authorization: `Bearer ${access_token}`,
        'content-type': 'image/png',
      },
      body,
      duplex: 'half',
    } as RequestInit)
    return answer.ok ? 'stored' : (await answer.json()).message
  }
}

test('a file that others have seen is not exchanged by an upload that began before it', async () => {
  const ada = await town.member()
  const send = await sender(ada)
  const held = gate()
  const before = await filesOnDisk()
  const second = send(
    new ReadableStream({
      async start(body) {
        body.enqueue(new TextEncoder().encode('an insult'))
        await held.opened
        body.close()
      },
    }),
    'market',
  )
  await expect.poll(filesOnDisk).toBe(before + 1)
  expect(await send('yams', 'market')).toBe('stored')
  held.open()
  expect(await second).toBe('The resource already exists')

  const shown = await fetch(`${town.backendUrl}/storage/v1/object/public/photos/${ada.id}/market.png`)
  expect(await shown.text()).toBe('yams')
  expect(await filesOnDisk()).toBe(before + 1)
})

test('of files sent at once a member keeps no more than of those sent one after the other', async () => {
  const [ada, bola] = [await town.member(), await town.member()]
  // However long a busy machine takes for all of them.
  await town.sql(`update app.paces set count = 0, ends_at = 'infinity'`)
  const [flood, other] = [await sender(ada), await sender(bola)]

  const before = await filesOnDisk()
  const uploads = Array.from({ length: 130 }, () => flood())
  expect(await other()).toBe('stored')
  const answers = await Promise.all(uploads)

  expect(answers.filter((answer) => answer === 'stored')).toHaveLength(100)
  expect(new Set(answers)).toEqual(new Set(['stored', 'You are going too fast. Wait a little, then go on.']))
  expect(await filesOnDisk()).toBe(before + 101)
})
