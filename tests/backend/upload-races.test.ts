import { readdir } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { foldersOf } from '../../platform/storage/files.ts'
import { town } from './busy-town.ts'

const filesOnDisk = async () => {
  const { kept, incoming } = foldersOf(town.ground.settings)
  return [...(await readdir(kept)), ...(await readdir(incoming))].length
}

test('of files sent at once a member keeps no more than of those sent one after the other', async () => {
  const [ada, bola] = [await town.member(), await town.member()]
  await town.sql('delete from app.paces')
  const sender = async (member: typeof ada) => {
    const { access_token } = await member.signIn()
    return async () => {
      const path = `photos/${member.id}/${crypto.randomUUID()}.png`
      const answer = await fetch(`${town.backendUrl}/storage/v1/object/${path}`, {
        method: 'POST',
        headers: {
          apikey: town.anonKey,
          authorization: `Bearer ${access_token}`,
          'content-type': 'image/png',
        },
        body: new Uint8Array(10),
      })
      return answer.ok ? 'stored' : (await answer.json()).message
    }
  }
  const [flood, other] = [await sender(ada), await sender(bola)]

  const before = await filesOnDisk()
  const uploads = Array.from({ length: 130 }, flood)
  expect(await other()).toBe('stored')
  const answers = await Promise.all(uploads)

  expect(answers.filter((answer) => answer === 'stored')).toHaveLength(100)
  expect(new Set(answers)).toEqual(new Set(['stored', 'You are going too fast. Wait a little, then go on.']))
  expect(await filesOnDisk()).toBe(before + 101)
})
