import { existsSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Config } from '../config.ts'
import { escapeHtml, plainText } from '../text.ts'

const plainLetter = `<p><a href="{{ .ConfirmationURL }}">Sign in</a></p><p>Or type this code: {{ .Token }}</p>`

/** The e-mail for a new account (`confirmation`) or for a known one (`magic_link`). */
export function signInLetter(
  project: string,
  config: Config,
  kind: 'confirmation' | 'magic_link',
  values: { link: string; code: string },
) {
  const { subject = 'Your sign-in link', content_path = `${kind}.html` } =
    config.auth?.email?.template?.[kind] ?? {}
  const file = join(project, 'templates', basename(content_path))
  const template = existsSync(file) ? readFileSync(file, 'utf8') : plainLetter
  const fill = (text: string, write: (value: string) => string) =>
    text
      .replace(/\{\{\s*\.ConfirmationURL\s*\}\}/g, () => write(values.link))
      .replace(/\{\{\s*\.Token\s*\}\}/g, () => write(values.code))
  const html = fill(template, escapeHtml)
  return { subject: fill(subject, String), html, text: plainText(html) }
}
