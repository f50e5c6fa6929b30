import { generateKeyPairSync, randomBytes } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { parseEnv } from 'node:util'
import { kept } from '../kept.ts'
import { PAYMENTS } from '../payments.ts'
import { QUESTIONS } from '../questions.ts'
import { ROOMS } from '../rooms/server.ts'

interface Place {
  backendUrl: string
  project: string
  dataDir: string
}

/**
 * What server functions read by `Deno.env.get` beside the project's own address and keys: where this town stands in for
 * a service outside, then `functions/.env`, then what was given at the start.
 */
export async function secretsOf(
  { backendUrl, project, dataDir }: Place,
  given: Record<string, string> = {},
): Promise<Record<string, string | undefined>> {
  const file = join(project, 'functions/.env')
  const pushKeys = JSON.parse(await kept(dataDir, 'push-keys.json', newPushKeys))
  return {
    // Takes letters as the mail service does, `{to, subject, html}`, with the vault's `resend_api_key`.
    MAIL_URL: `${backendUrl}/outbox`,
    ...pushKeys,
    LIVEKIT_URL: `${backendUrl}${ROOMS}`,
    LIVEKIT_API_KEY: 'stand-in',
    LIVEKIT_API_SECRET: randomBytes(32).toString('base64url'),
    ALOC_URL: `${backendUrl}${QUESTIONS}`,
    ALOC_TOKEN: randomBytes(32).toString('base64url'),
    PAYSTACK_URL: `${backendUrl}${PAYMENTS}`,
    PAYSTACK_SECRET_KEY: randomBytes(32).toString('base64url'),
    VAPID_SUBJECT: 'mailto:moderator@arkelo.example',
    ...(existsSync(file) && parseEnv(readFileSync(file, 'utf8'))),
    ...given,
  }
}

/** A key pair for web pushes, as browsers and the library `web-push` write it. */
function newPushKeys(): string {
  const { x, y, d } = generateKeyPairSync('ec', { namedCurve: 'P-256' }).privateKey.export({ format: 'jwk' })
  const point = Buffer.concat([Buffer.of(4), Buffer.from(x!, 'base64url'), Buffer.from(y!, 'base64url')])
  return JSON.stringify({ VAPID_PUBLIC_KEY: point.toString('base64url'), VAPID_PRIVATE_KEY: d })
}
