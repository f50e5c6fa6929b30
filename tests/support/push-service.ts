import { createDecipheriv, createECDH, hkdfSync, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

/**
 * A push service on this machine with one browser behind it: takes what the site sends and reads it as that browser
 * would. `answer` is the status that it gives.
 */
export async function openPushService() {
  const browser = createECDH('prime256v1')
  const publicKey = browser.generateKeys()
  const secret = randomBytes(16)
  const heard: { payload: Record<string, string>; authorization: string; urgency: unknown; ttl: number }[] =
    []
  const service = { answer: 201 }

  const server = createServer(async (request, response) => {
    const body = Buffer.concat(await request.toArray())
    heard.push({
      payload: JSON.parse(decrypt(body)),
      authorization: request.headers.authorization ?? '',
      urgency: request.headers.urgency,
      ttl: Number(request.headers.ttl),
    })
    response.writeHead(service.answer, service.answer === 302 ? { location: '/elsewhere' } : {}).end()
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')

  /** One record of RFC 8188 with the keys of RFC 8291. */
  function decrypt(body: Buffer): string {
    const salt = body.subarray(0, 16)
    const keyLength = body[20]!
    const senderKey = body.subarray(21, 21 + keyLength)
    const sealed = body.subarray(21 + keyLength)
    const info = Buffer.concat([Buffer.from('WebPush: info\0'), publicKey, senderKey])
    const shared = Buffer.from(hkdfSync('sha256', browser.computeSecret(senderKey), secret, info, 32))
    const derive = (name: string, length: number) =>
      Buffer.from(hkdfSync('sha256', shared, salt, `Content-Encoding: ${name}\0`, length))
    const opener = createDecipheriv('aes-128-gcm', derive('aes128gcm', 16), derive('nonce', 12))
    opener.setAuthTag(sealed.subarray(-16))
    const text = Buffer.concat([opener.update(sealed.subarray(0, -16)), opener.final()])
    return text.subarray(0, text.lastIndexOf(2)).toString()
  }

  return Object.assign(service, {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/device`,
    p256dh: publicKey.toString('base64url'),
    auth: secret.toString('base64url'),
    heard,
    close: () => server.close(),
  })
}
