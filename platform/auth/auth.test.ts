/*
 * Drives the sign-in backend through the real client library: e-mailed links and codes, sessions
 * and their renewal, authenticator apps, limits, project settings and the outbox. One town serves
 * most tests; letter asks for an e-mail and picks out its code and link, and open follows a link
 * one step and reads what the address carries back. Time is mostly moved by changing dates in the
 * database instead of waiting. The tests for limits and settings open a town of their own, because
 * they need other rules.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { decodeJwt } from 'jose'
import { Secret, TOTP } from 'otpauth'
import { afterAll, beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest'
import { openTestTown } from '../test-town.ts'
import { returnAddress } from './return.ts'

/**
 * Shared by the tests below, with its accounts and mails left in place, so each test takes
 * addresses of its own. Some tests age whole tables, which works only while the tests run one
 * after another.
 */
let town: Awaited<ReturnType<typeof openTestTown>>
beforeAll(async () => {
  town = await openTestTown()
})
afterAll(() => town.close())

/** Asks for an e-mail and gives what it holds. */
async function letter(email: string, options?: { emailRedirectTo?: string; data?: object }) {
  const { error } = await town.browser().auth.signInWithOtp({ email, options })
  expect(error).toBeNull()
  // The outbox gives the newest mail first, so this is the one just asked for.
  const [mail] = await town.outbox()
  return {
    to: mail!.to,
    code: mail!.text.match(/\b\d{6}\b/)![0],
    link: mail!.text.match(/http\S+/)![0],
  }
}

/** Opens a link as a browser would and gives the address it is sent to. */
async function open(link: string) {
  // Without manual, fetch would follow the redirect, and the address with its tokens could not be
  // read.
  const answer = await fetch(link, { redirect: 'manual' })
  expect(answer.status).toBe(303)
  const address = new URL(answer.headers.get('location')!)
  // The answer, tokens or error alike, travels behind the # of the address; slice drops that sign
  // so the rest parses like a query.
  return { address, found: Object.fromEntries(new URLSearchParams(address.hash.slice(1))) }
}

describe('the e-mailed link and code', () => {
  it('make an account that keeps what was sent along the first time only', async () => {
    // The capitals are deliberate: the mail and the account must both come out in lower case.
    const first = await letter('Ada@Arkelo.example', { data: { tavro_referral: 'first' } })
    expect(first.to).toBe('ada@arkelo.example')
    const { client, user } = await town.signedIn('ada@arkelo.example')
    // The account exists by now, so this data must not replace what the first request stored.
    await letter('ada@arkelo.example', { data: { tavro_referral: 'second' } })

    const { data } = await client.auth.getUser()
    expect(data.user).toMatchObject({
      id: user.id,
      email: 'ada@arkelo.example',
      phone: '',
      role: 'authenticated',
      user_metadata: { tavro_referral: 'first' },
      identities: [{ provider: 'email' }],
    })
    expect(data.user!.factors).toBeUndefined()
  })

  it('are one secret: either ends both, and a newer e-mail ends the older one', async () => {
    const email = 'bola@arkelo.example'
    // Each call takes a new browser, so no session from an earlier step can help it.
    const verify = (token: string) => town.browser().auth.verifyOtp({ email, token, type: 'email' })
    const older = await letter(email)
    const newer = await letter(email)
    // A refused old link must leave the newer one usable, which the next step proves by opening
    // it.
    expect((await open(older.link)).found.error_code).toBe('otp_expired')

    const { found } = await open(newer.link)
    expect(found).toMatchObject({ token_type: 'bearer', expires_in: '3600', type: 'signup' })
    const { data } = await town.browser().auth.getUser(found.access_token)
    expect(data.user!.email_confirmed_at).toBeTruthy()

    // The code was never typed in, but opening the link from the same mail has already spent it.
    const { error } = await verify(newer.code)
    expect(error).toMatchObject({
      status: 403,
      code: 'otp_expired',
      message: 'Token has expired or is invalid',
    })
    // Compares all that the address carries, so an added or missing field fails here too.
    expect((await open(newer.link)).found).toEqual({
      error: 'access_denied',
      error_code: 'otp_expired',
      error_description: 'Email link is invalid or has expired',
      sb: '',
    })
  })

  it('open a session where the letter brings the link to the site', async () => {
    const { link } = await letter('badmus@arkelo.example')
    // The site can spend the link's token itself, without a visit to the link. The second call
    // shows that this way, too, uses it up.
    const verify = () =>
      town.browser().auth.verifyOtp({ token_hash: new URL(link).searchParams.get('token')!, type: 'email' })
    expect((await verify()).data.user!.email).toBe('badmus@arkelo.example')
    expect((await verify()).error!.code).toBe('otp_expired')
  })

  it('run out after an hour', async () => {
    const { code, link } = await letter('chike@arkelo.example')
    // Moves the creation date back instead of waiting. There is no condition, so every token still
    // open in the shared town ages with it.
    await town.sql(`update auth.one_time_tokens set created_at = now() - interval '61 minutes'`)
    const check = { email: 'chike@arkelo.example', token: code, type: 'email' as const }
    expect((await town.browser().auth.verifyOtp(check)).error!.code).toBe('otp_expired')
    expect((await open(link)).found.error_code).toBe('otp_expired')
  })

  it('outlive a program that only looks whether the link leads somewhere', async () => {
    const { link } = await letter('dayo@arkelo.example')
    // Mail programs may probe a link with HEAD. It is refused without spending the token, so the
    // person's own click still works.
    expect((await fetch(link, { method: 'HEAD' })).status).toBe(405)
    expect((await open(link)).found.access_token).toBeTruthy()
  })

  it('leads to the site where a changed link asks for another place', async () => {
    const link = new URL(
      (await letter('efe@arkelo.example', { emailRedirectTo: `${town.siteUrl}/?ref=0123` })).link,
    )
    expect(link.searchParams.get('redirect_to')).toBe(`${town.siteUrl}/?ref=0123`)
    // The address in the link can be edited by whoever holds it, so it is checked again on opening
    // and not only when the mail is asked for.
    link.searchParams.set('redirect_to', 'https://elsewhere.example/')
    expect((await open(link.href)).address.origin).toBe(town.siteUrl)
  })

  // The refused cases each miss by one thing: an allowed name that only begins a foreign host, a
  // foreign host outright, the right host under a scheme other than http, and text that is no
  // address. The local address passes although its port differs from the site's.
  it.each([
    ['http://localhost:3000/?ref=0123#posts', true],
    ['http://127.0.0.1:5173/', true],
    ['https://new.arkelo.example/deep/page?a=b', true],
    ['https://arkelo.example.elsewhere.example/', false],
    ['https://elsewhere.example/', false],
    ['javascript://localhost/%0aalert(1)', false],
    ['no address', false],
  ])('may lead back to %s: %s', (asked, allowed) => {
    const site = 'http://localhost:3000'
    // An allowed address comes back unchanged, query and fragment included; any other is replaced
    // by the site's own and raises no error.
    expect(returnAddress(asked, site, ['https://*.arkelo.example/**'])).toBe(allowed ? asked : site)
  })
})

it('an account changes its address once the old and the new one have confirmed', async () => {
  const { client } = await town.signedIn('emeka@arkelo.example')
  const address = async () => (await client.auth.getUser()).data.user!.email
  expect((await client.auth.updateUser({ email: 'Obi@arkelo.example' })).error).toBeNull()
  // Two letters leave together, one to each address. Their order is not relied on, so the
  // addresses are sorted before they are compared.
  const letters = (await town.outbox()).slice(0, 2)
  expect(letters.map(({ to }) => to).sort()).toEqual(['emeka@arkelo.example', 'obi@arkelo.example'])

  const [first, second] = letters.map(({ text }) => text.match(/http\S+/)![0])
  // Whichever letter is opened first brings only a message and no session, and the account keeps
  // its old address until the second is opened.
  expect((await open(first!)).found.message).toContain('confirm link sent to the other email')
  expect(await address()).toBe('emeka@arkelo.example')
  expect((await open(second!)).found.access_token).toBeTruthy()
  expect(await address()).toBe('obi@arkelo.example')
})

describe('a session', () => {
  // The browser is new each time, so the token handed over is all that the renewal can go by.
  const renew = (refresh_token: string) => town.browser().auth.refreshSession({ refresh_token })

  it('is renewed with a new token each time, and ends when an old one is used again', async () => {
    const { session } = await town.signedIn('funke@arkelo.example')
    const second = (await renew(session.refresh_token)).data.session!
    expect(second.refresh_token).not.toBe(session.refresh_token)

    // However long a busy machine took for the steps before.
    const justNow = () => town.sql('update auth.refresh_tokens set updated_at = now()')
    // The time allowed for a repeated token is counted from updated_at, so setting it to now puts
    // the next call well inside.
    await justNow()
    // Stands for a browser that never received its answer: it repeats the old token and is given
    // the one already issued, not yet another.
    const lostAnswer = (await renew(session.refresh_token)).data.session!
    expect(lostAnswer.refresh_token).toBe(second.refresh_token)

    const third = (await renew(second.refresh_token)).data.session!
    await justNow()
    // The first token is two renewals old by now. Within the allowed time it still leads to the
    // newest token, so a slow tab does not end the session.
    const otherTab = (await renew(session.refresh_token)).data.session!
    expect(otherTab.refresh_token).toBe(third.refresh_token)

    // Eleven seconds lie just outside the allowed time, so the same repeat now counts as misuse.
    await town.sql(`update auth.refresh_tokens set updated_at = now() - interval '11 seconds'`)
    expect((await renew(session.refresh_token)).error).toMatchObject({
      status: 400,
      code: 'refresh_token_already_used',
    })
    // The misuse ends the whole session: even the newest refresh token, which nobody had used, is
    // gone.
    expect((await renew(third.refresh_token)).error!.code).toBe('refresh_token_not_found')
    // The access token has not run out by its own date; it fails because the session behind it is
    // looked up.
    expect((await town.browser().auth.getUser(third.access_token)).error!.name).toBe(
      'AuthSessionMissingError',
    )
  })

  it('cannot be renewed with what the database holds', async () => {
    await town.signedIn('gbenga@arkelo.example')
    const rows = await town.sql('select token from auth.refresh_tokens')
    // Whoever reads the table gets nothing to renew with: the stored value is not the token that a
    // browser presents.
    for (const { token } of rows)
      expect((await renew(String(token))).error!.code).toBe('refresh_token_not_found')
  })

  // The places in left are the three devices in order, and the first one signs out. With others,
  // for instance, it alone stays signed in.
  it.each([
    { scope: 'local' as const, left: [false, true, true] },
    { scope: 'others' as const, left: [true, false, false] },
    { scope: 'global' as const, left: [false, false, false] },
  ])('ends by a $scope sign-out on the right devices', async ({ scope, left }) => {
    const devices = []
    for (let i = 0; i < 3; i++) devices.push(await town.signedIn('halima@arkelo.example'))
    expect((await devices[0]!.client.auth.signOut({ scope })).error).toBeNull()
    const found = []
    for (const { session } of devices) {
      // Asks the server with the bare access token, since the client that signed out would say so
      // from its own memory.
      found.push((await town.browser().auth.getUser(session.access_token)).error === null)
    }
    expect(found).toEqual(left)
  })

  it('is refused with a token that is forged, or a key that is no member', async () => {
    const { session } = await town.signedIn('ife@arkelo.example')
    // The first token keeps its content but has the end of its signature overwritten; the second
    // is the town's public key, which names no member.
    for (const token of [`${session.access_token.slice(0, -4)}AAAA`, town.anonKey]) {
      expect((await town.browser().auth.getUser(token)).error).toMatchObject({ status: 403, code: 'bad_jwt' })
    }
  })
})

describe('an authenticator app', () => {
  const enrolment = { factorType: 'totp', friendlyName: 'Tavro Arkelo', issuer: 'Tavro Arkelo' } as const
  // A code holds for thirty seconds, so steps picks a neighbouring one: -3 gives the code of
  // ninety seconds ago.
  const digits = (secret: string, steps = 0) =>
    new TOTP({ secret: Secret.fromBase32(secret) }).generate({ timestamp: Date.now() + steps * 30_000 })

  it('raises the session to the second level and ends those without', async () => {
    const email = 'jide@arkelo.example'
    // Opened before the factor exists, to see at the end what happens to a session that stayed on
    // the first level.
    const elsewhere = await town.signedIn(email)
    const { client, session } = await town.signedIn(email)
    const { mfa } = client.auth

    const { data: factor } = await mfa.enroll(enrolment)
    expect(factor!.totp.uri).toContain('issuer=Tavro%20Arkelo')
    // A # inside the data address would start a fragment and cut the picture off, so the pattern
    // forbids it.
    expect(factor!.totp.qr_code).toMatch(/^data:image\/svg\+xml;utf-8,<svg [^#]+<\/svg>$/)
    // Even a factor that is not yet verified holds its name.
    expect((await mfa.enroll(enrolment)).error!.code).toBe('mfa_factor_name_conflict')
    expect((await mfa.listFactors()).data!.all).toMatchObject([{ id: factor!.id, status: 'unverified' }])

    const factorId = factor!.id
    // Three steps back is more than a slow clock is forgiven. The refusal leaves the factor in
    // place, so the right code works next.
    const late = await mfa.challengeAndVerify({ factorId, code: digits(factor!.totp.secret, -3) })
    expect(late.error).toMatchObject({ status: 422, message: 'Invalid TOTP code entered' })
    expect((await mfa.challengeAndVerify({ factorId, code: digits(factor!.totp.secret) })).error).toBeNull()

    expect((await mfa.getAuthenticatorAssuranceLevel()).data).toMatchObject({
      currentLevel: 'aal2',
      nextLevel: 'aal2',
    })
    const { data: raised } = await client.auth.getSession()
    // The newest method stands first. The list must match in length as well, so the sign-in by
    // mail and the app are each there once.
    expect(decodeJwt(raised.session!.access_token)).toMatchObject({
      sub: session.user.id,
      aal: 'aal2',
      email,
      aud: 'authenticated',
      amr: [{ method: 'totp' }, { method: 'otp' }],
    })
    expect((await elsewhere.client.auth.getUser()).error!.name).toBe('AuthSessionMissingError')
  })

  it('can be changed only by who has used it', async () => {
    const email = 'kemi@arkelo.example'
    const strong = (await town.signedIn(email)).client.auth
    const { data: factor } = await strong.mfa.enroll(enrolment)
    await strong.mfa.challengeAndVerify({ factorId: factor!.id, code: digits(factor!.totp.secret) })

    // Signed in after the factor was verified, so this session is not ended but starts on the
    // first level, with the second still to reach.
    const weak = (await town.signedIn(email)).client.auth
    expect((await weak.mfa.getAuthenticatorAssuranceLevel()).data).toMatchObject({
      currentLevel: 'aal1',
      nextLevel: 'aal2',
    })
    // The other name rules out a name conflict, so the refusal can only come from the level.
    expect((await weak.mfa.enroll({ ...enrolment, friendlyName: 'Other' })).error!.code).toBe(
      'insufficient_aal',
    )
    expect((await weak.mfa.unenroll({ factorId: factor!.id })).error!.code).toBe('insufficient_aal')

    const stranger = (await town.signedIn('lola@arkelo.example')).client.auth
    // Another account is told that there is no such factor, not that its level is too low.
    expect((await stranger.mfa.unenroll({ factorId: factor!.id })).error!.status).toBe(404)

    expect((await strong.mfa.unenroll({ factorId: factor!.id })).error).toBeNull()
    // The level is read from the access token, so the client shows the old one until it has
    // fetched a new token.
    await strong.refreshSession()
    expect((await strong.mfa.getAuthenticatorAssuranceLevel()).data).toMatchObject({
      currentLevel: 'aal1',
      nextLevel: 'aal1',
    })
  })

  it('answers a challenge of the last five minutes, and each once', async () => {
    const { mfa } = (await town.signedIn('musa@arkelo.example')).client.auth
    const { data: factor } = await mfa.enroll(enrolment)
    // Gives the error's code, or undefined when the answer was accepted. The digits are worked out
    // anew for each call, so a stale code is not what fails.
    const answer = async (challengeId: string) => {
      const code = digits(factor!.totp.secret)
      return (await mfa.verify({ factorId: factor!.id, challengeId, code })).error?.code
    }
    const { data: old } = await mfa.challenge({ factorId: factor!.id })
    await town.sql(`update auth.mfa_challenges set created_at = now() - interval '6 minutes'`)
    expect(await answer(old!.id)).toBe('mfa_challenge_expired')
    const { data: fresh } = await mfa.challenge({ factorId: factor!.id })
    // The two calls run in turn, not together: the first uses the challenge up, and the second
    // finds nothing although its digits are right.
    expect([await answer(fresh!.id), await answer(fresh!.id)]).toEqual([undefined, 'mfa_factor_not_found'])
  })
})

describe('limits', () => {
  it('hold back a second e-mail within a minute, and the 31st code and renewal at once', async () => {
    // The only town here opened with rateLimits; the others can be asked as often as the tests
    // need.
    const strict = await openTestTown({ rateLimits: true })
    const { auth } = strict.browser()
    const email = 'ngozi@arkelo.example'
    // Taken before the first request, so the time measured is never shorter than what the server
    // has seen pass.
    const asked = performance.now()
    expect((await auth.signInWithOtp({ email })).error).toBeNull()
    const { error } = await auth.signInWithOtp({ email })
    expect(error).toMatchObject({ status: 429, code: 'over_email_send_rate_limit' })
    const [, wait] = /^For security purposes, you can only request this after (\d+) seconds\.$/.exec(
      error!.message,
    )!
    expect(Number(wait)).toBeLessThanOrEqual(60)
    // If 1.3 seconds have gone by, the bound is 58.7, and an answer of 59 or 60 passes. A fixed
    // number would fail on a slow machine.
    expect(Number(wait)).toBeGreaterThanOrEqual(60 - (performance.now() - asked) / 1000)

    // One more is free every ten seconds, which a busy machine may take: the limits' clock stands still.
    vi.useFakeTimers({ toFake: ['Date'] })
    // Registered before the next check, so the real clock returns even when one fails. Only Date
    // is held; timers run on.
    onTestFinished(() => void vi.useRealTimers())
    const codes = []
    for (let i = 0; i < 31; i++) {
      codes.push((await auth.verifyOtp({ email, token: 'wrong', type: 'email' })).error!.code)
    }
    // Counted from zero, so 30 means that thirty wrong codes got an ordinary refusal and the 31st
    // met the limit.
    expect(codes.indexOf('over_request_rate_limit')).toBe(30)

    // Everybody behind one address renews on the same account.
    const renewals = await Promise.all(
      Array.from({ length: 40 }, () => strict.browser().auth.refreshSession({ refresh_token: 'unknown' })),
    )
    // Thirty of the forty would leave ten refused; the check asks for more than five and so does
    // not hang on the exact number.
    expect(renewals.filter(({ error }) => error!.status === 429).length).toBeGreaterThan(5)
    await strict.close()
  })
})

describe("a project's settings", () => {
  it('ask for a solved CAPTCHA, and give the e-mail its words', async () => {
    const project = await mkdtemp(join(tmpdir(), 'project-'))
    await mkdir(join(project, 'templates'))
    await writeFile(
      join(project, 'templates/hello.html'),
      '<a href="{{ .ConfirmationURL }}">In</a> {{ .Token }}',
    )
    // The project folder plays the part of the supabase folder that content_path names, so
    // ./supabase/templates/hello.html is the file written above.
    await writeFile(
      join(project, 'config.toml'),
      `[auth.captcha]
      enabled = true
      secret = "shared"
      [auth.email.template.confirmation]
      subject = "{{ .Token }} is your code"
      content_path = "./supabase/templates/hello.html"`,
    )
    // Kept before the stub takes its place, because all calls but those to the CAPTCHA service
    // still have to go through.
    const ask = globalThis.fetch
    vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
      // Answers as the service would: success needs both the secret from the settings and the one
      // token that counts as solved.
      if (!String(address).includes('turnstile')) return ask(address, init)
      const { secret, response } = Object.fromEntries(init.body as URLSearchParams)
      return Response.json({ success: secret === 'shared' && response === 'solved' })
    })

    const guarded = await openTestTown({ project })
    const request = async (captchaToken?: string) => {
      const { error } = await guarded
        .browser()
        .auth.signInWithOtp({ email: 'ola@arkelo.example', options: { captchaToken } })
      return error?.code
    }
    expect([await request(), await request('made up'), await request('solved')]).toEqual([
      'captcha_failed',
      'captcha_failed',
      undefined,
    ])
    const mails = await guarded.outbox()
    // Three requests but one mail: a refused CAPTCHA must stop the sending, not merely report an
    // error.
    expect(mails).toHaveLength(1)
    expect(mails[0]!.subject).toMatch(/^\d{6} is your code$/)
    // The plain text is made from the template: the link's words, its address, then the code. The
    // & stands unescaped, so the link can be copied as it is.
    expect(mails[0]!.text).toMatch(/^In: http\S+&redirect_to=\S+ \d{6}$/)

    // The tests below call fetch themselves and need the real one back.
    vi.unstubAllGlobals()
    await guarded.close()
    await rm(project, { recursive: true })
  })
})

describe('the outbox', () => {
  it('shows what was sent without running any of it', async () => {
    // The body carries a script and the subject closes a heading before its image, so each would
    // act if the page printed it as it stands.
    const html = '<script>alert(1)</script><p>Your winners</p>'
    const letter = { to: ['owner@arkelo.example'], subject: '</h2><img src=x onerror=alert(1)>', html }
    const post = (key: string) =>
      fetch(`${town.backendUrl}/outbox`, {
        method: 'POST',
        headers: { authorization: `Bearer ${key}` },
        body: JSON.stringify(letter),
      })
    // The public key is turned away, and only the service key may put a mail into the outbox.
    expect((await post(town.anonKey)).status).toBe(401)
    expect((await post(town.serviceKey)).status).toBe(200)

    const [newest] = (await (await fetch(`${town.backendUrl}/outbox.json`)).json()) as object[]
    // The list keeps the HTML as it was sent, while the text drops the script together with its
    // content. The single recipient comes out as a plain string, not a list.
    expect(newest).toMatchObject({
      to: 'owner@arkelo.example',
      subject: letter.subject,
      text: 'Your winners',
      html,
    })
    const page = await (await fetch(`${town.backendUrl}/outbox`)).text()
    expect(page).toContain('&lt;img src=x')
    // Checks the raw page: the escaped form alone would not prove that the same markup is not also
    // there unescaped.
    expect(page).not.toMatch(/<script|<img/)
  })
})
