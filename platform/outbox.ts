/*
 * Letters go into the table platform.outbox through send and come back through mails, which feeds
 * both the JSON route and the HTML page. Server functions reach send by posting to the service,
 * once their bearer token has proved to be the service key. The page adds the current digits of
 * the authenticator apps and reloads itself when those run out. Nothing is kept in memory between
 * requests: each view reads the database anew.
 */
import { randomUUID } from 'node:crypto'
import { Hono } from 'hono'
import { currentCode } from './auth/factors.ts'
import type { Ground } from './ground.ts'
import { escapeHtml, plainText } from './text.ts'
import { bearerOf } from './tokens.ts'

/**
 * Both forms are always filled: where a server function posts just one of them, the post route
 * makes the other from it.
 */
export interface Letter {
  to: string
  subject: string
  text: string
  html: string
}

export interface Mail extends Letter {
  sentAt: string
}

export type Outbox = ReturnType<typeof openOutbox>

/** Keeps every e-mail that the site sends, where a person and the tests can read it. */
export function openOutbox({ database, settings, caller }: Ground) {
  const service = new Hono()

  // One call stores one row for one address. The insert names neither id nor sent_at, though mails
  // reads both, so the table has to fill them in.
  async function send({ to, subject, text, html }: Letter): Promise<void> {
    await database.asService((query) =>
      query('insert into platform.outbox (recipient, subject, text, html) values ($1, $2, $3, $4)', [
        to,
        subject,
        text,
        html,
      ]),
    )
  }

  /** The latest 200, newest first. */
  async function mails(): Promise<Mail[]> {
    const rows = await database.asService((query) =>
      query<Letter & { sent: Date | string }>(
        `select recipient as "to", subject, text, html, sent_at as sent
         from platform.outbox order by id desc limit 200`,
      ),
    )
    // The time may arrive as a Date or as text, and new Date takes either. The result is ISO in
    // UTC, like 2024-05-01T09:30:00.000Z, and article relies on that form when it cuts the string
    // after 19 characters.
    return rows.map(({ sent, ...letter }) => ({ ...letter, sentAt: new Date(sent).toISOString() }))
  }

  /** The authenticator apps of every account, with the digits that they show now. */
  async function authenticators(): Promise<{ email: string; code: string }[]> {
    const rows = await database.asService((query) =>
      query<{ email: string; secret: string }>(
        `select email, secret from auth.mfa_factors join auth.users on users.id = user_id
         where secret is not null order by email, mfa_factors.created_at`,
      ),
    )
    // The secret stays on the server; only the digits worked out from it at this moment go on to
    // the page.
    return rows.map(({ email, secret }) => ({ email, code: currentCode(secret) }))
  }

  service.get('/outbox.json', async (c) => c.json(await mails()))

  service.get('/outbox', async (c) => {
    // Scripts and outside resources are shut out, while the inline style element still works. The
    // frames with the letters inherit this policy, so remote pictures in a letter do not load.
    c.header('content-security-policy', "default-src 'none'; style-src 'unsafe-inline'")
    return c.html(page(settings.siteUrl, await mails(), await authenticators()))
  })

  // Server functions hand their e-mails in here, as they would to a mail service.
  service.post('/outbox', async (c) => {
    // When caller rejects, whatever the cause, there is no sender, and the request ends in the 401
    // below instead of an error.
    const sender = await caller(bearerOf(c.req.raw.headers) ?? '').catch(() => undefined)
    if (sender?.role !== 'service_role') return c.json({ message: 'Only the service key sends e-mails' }, 401)

    // A body that is not JSON becomes an empty object, so it fails the check for "to" and gets the
    // 422.
    const { to, subject, text, html } = await c.req.json().catch(() => ({}))
    // A single address and a list are treated alike: 'a' becomes ['a'], and ['a', 'b'] stays as it
    // is.
    const recipients = [to].flat()
    if (!to || ![...recipients, subject, html ?? text].every((value) => typeof value === 'string')) {
      return c.json({ message: 'An e-mail needs "to", "subject", and "html" or "text"' }, 422)
    }
    // Each recipient gets a letter of their own, stored one after the other, so the ids follow the
    // order of the list.
    for (const recipient of recipients) {
      // Plain text is escaped before it goes into the markup, so "a < b" still reads that way in
      // the frame.
      const words = html ?? `<pre>${escapeHtml(text)}</pre>`
      await send({ to: recipient, subject, text: text ?? plainText(html), html: words })
    }
    // The id is made for this answer alone and stored nowhere, so no letter can be found by it.
    return c.json({ id: randomUUID() })
  })

  return { send, mails, service }
}

function page(siteUrl: string, mails: Mail[], authenticators: { email: string; code: string }[]): string {
  // Seconds until Unix time reaches the next multiple of 30, from 30 down to 1. At second 65 the
  // remainder is 5, so 25 are left, and the page reloads after 26, when the new digits are there.
  const secondsLeft = 30 - (Math.floor(Date.now() / 1000) % 30)
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta http-equiv="refresh" content="${secondsLeft + 1}">
<title>Outbox</title>
<style>${styles}</style>
<header>
  <h1>Outbox</h1>
  <p>Every e-mail that the site sent, newest first. Nothing leaves this machine. <a href="${escapeHtml(siteUrl)}">To the site</a></p>
</header>
<main>
${authenticators.length ? digits(authenticators, secondsLeft) : ''}
${mails.map(article).join('\n') || '<article><p>No e-mails yet. Ask for a sign-in code on the site, then look here.</p></article>'}
</main>`
}

const digits = (authenticators: { email: string; code: string }[], secondsLeft: number) => `<article>
  <h2>Authenticator apps</h2>
  <p class="soft">What the accounts' apps show now, for another ${secondsLeft} s.</p>
  <dl>${authenticators.map(({ email, code }) => `<dt>${escapeHtml(email)}</dt><dd class="code">${escapeHtml(code)}</dd>`).join('')}</dl>
</article>`

function article({ to, subject, text, html, sentAt }: Mail): string {
  // The first run of 6 to 8 digits that stands alone; a number of 9 digits gives no match.
  const code = text.match(/\b\d{6,8}\b/)?.[0]
  // The last character must not be punctuation, so a link written as ".../confirm)." ends at
  // "confirm".
  const link = text.match(/https?:\/\/\S*[^\s.,;:!?)]/)?.[0]
  // The letter's HTML is escaped once to fit into srcdoc, and the browser undoes that. The sandbox
  // keeps its scripts from running; the base element sends its links to a new window, which needs
  // allow-popups, and the second permission frees the opened page from the sandbox.
  return `<article>
  <p class="soft">To ${escapeHtml(to)} · <time datetime="${sentAt}">${sentAt.slice(0, 19).replace('T', ' ')} UTC</time></p>
  <h2>${escapeHtml(subject)}</h2>
  <p class="glance">${code ? `<span class="code">${code}</span>` : ''}${link ? `<a class="button" href="${escapeHtml(link)}">Open the link</a>` : ''}</p>
  <details><summary>The e-mail</summary><iframe sandbox="allow-popups allow-popups-to-escape-sandbox" title="The e-mail" srcdoc="${escapeHtml(`<base target="_blank">${html}`)}"></iframe></details>
  <details><summary>Its plain text</summary><pre>${escapeHtml(text)}</pre></details>
</article>`
}

/**
 * The 21.25rem in the header's padding is half of main's 42.5rem, which lines the header up with
 * the column below. Change both together.
 */
const styles = `
body { margin: 0; font: 1rem/1.55 system-ui, sans-serif; color: #101c30; background: #ecede8 }
header { padding: 1rem max(1rem, 50vw - 21.25rem); color: #fff; background: #0b2447 }
header a { color: #f6b42c }
h1, h2, p { margin: 0 0 .5rem; line-height: 1.35 }
h2 { font-size: 1.125rem }
main { display: grid; gap: 1rem; max-width: 42.5rem; margin: 1rem auto; padding: 0 1rem }
article { min-width: 0; padding: 1rem; background: #fff; border: 1px solid #d3d6d0; border-radius: .75rem }
dl { display: grid; grid-template-columns: 1fr auto; gap: .5rem 1rem; align-items: center; margin: 0 }
dt { overflow-wrap: anywhere }
dd { margin: 0 }
.soft { font-size: .875rem; color: #424d5c }
.glance { display: flex; flex-wrap: wrap; gap: 1rem; align-items: center }
.code { font: 700 1.625rem/1.3 ui-monospace, monospace; letter-spacing: .1em; user-select: all }
.button { padding: .6rem 1rem; color: #fff; background: #0b2447; border-radius: .5rem; text-decoration: none }
summary { padding: .6rem 0; color: #1a4b8c; cursor: pointer }
iframe { width: 100%; height: 30rem; border: 1px solid #d3d6d0 }
pre { white-space: pre-wrap; overflow-wrap: anywhere }
`
