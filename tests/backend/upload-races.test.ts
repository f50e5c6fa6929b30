import { expect, test } from 'vitest'
import { town } from './busy-town.ts'

/** Begins an upload that goes on until `end` is called: its first bytes travel, the others wait. */
function begin(token: string, path: string) {
  let end = () => {}
  const bytes = new ReadableStream<Uint8Array>({
    start(controller) {
      controller.enqueue(new Uint8Array(10))
      end = () => controller.close()
    },
  })
  const status = fetch(`${town.backendUrl}/storage/v1/object/${path}`, {
    method: 'POST',
    headers: { apikey: town.anonKey, authorization: `Bearer ${token}`, 'content-type': 'video/mp4' },
    body: bytes,
    duplex: 'half',
  } as RequestInit).then((answer) => answer.status)
  return { end: () => end(), status }
}

test('fifty uploads at once are refused but for a few, before they have arrived', async () => {
  const [ada, bola] = [await town.member(), await town.member()]
  const token = (await ada.signIn()).access_token
  const clip = (n: number) => `photos/${ada.id}/clip-${n}-${crypto.randomUUID()}.mp4`

  const uploads = Array.from({ length: 50 }, (_, n) => begin(token, clip(n)))
  const answers: number[] = []
  for (const { status } of uploads) void status.then((code) => answers.push(code))
  await expect.poll(() => answers.length, { timeout: 15_000 }).toBeGreaterThanOrEqual(30)
  expect(new Set(answers)).toEqual(new Set([400]))

  // Nobody else waits for them.
  const other = begin((await bola.signIn()).access_token, `photos/${bola.id}/picture.mp4`)
  other.end()
  expect(await other.status).toBe(200)

  for (const { end } of uploads) end()
  await Promise.all(uploads.map(({ status }) => status))
  const stored = answers.filter((code) => code === 200).length
  expect(stored).toBeGreaterThanOrEqual(12)
  expect(stored).toBeLessThanOrEqual(20)

  // What has arrived counts as large as it is.
  for (let n = 0; n < 30; n++) {
    const small = begin(token, clip(n))
    small.end()
    expect(await small.status).toBe(200)
  }
})
