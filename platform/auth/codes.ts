import { createHash, createHmac, randomInt } from 'node:crypto'
import type { Query } from '../ground.ts'

/**
 * The six digits and the link of an e-mail. The link's token is worked out from the digits, so that both are one
 * secret and using either ends both. The database holds a digest of it.
 */
export class OneTimeCodes {
  constructor(
    private readonly secret: string,
    private readonly digits: number,
    private readonly seconds: number,
  ) {}

  /** A new code ends the older one of its type. */
  async make(
    query: Query,
    userId: string,
    email: string,
    type: 'sign-in' | 'email_change_token_current' | 'email_change_token_new',
  ): Promise<{ code: string; linkToken: string }> {
    const code = String(randomInt(10 ** this.digits)).padStart(this.digits, '0')
    const linkToken = this.linkToken(email, code)
    await query(
      `insert into auth.one_time_tokens (user_id, token_type, token_hash) values ($1, $3, $2)
       on conflict (user_id, token_type) do update set token_hash = excluded.token_hash, created_at = now()`,
      [userId, digest(linkToken), type],
    )
    return { code, linkToken }
  }

  /** Whose link this is, and of which type. It works once. */
  async redeem(query: Query, linkToken: string): Promise<{ userId: string; type: string } | undefined> {
    const [found] = await query<{ userId: string; type: string }>(
      `delete from auth.one_time_tokens
       where token_hash = $1 and created_at > now() - make_interval(secs => $2)
       returning user_id as "userId", token_type as type`,
      [digest(linkToken), this.seconds],
    )
    return found
  }

  linkToken(email: string, code: string): string {
    return createHmac('sha256', this.secret).update(`sign-in ${email} ${code}`).digest('hex')
  }
}

const digest = (token: string) => createHash('sha256').update(token).digest('hex')
