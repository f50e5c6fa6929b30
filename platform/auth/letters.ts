import { existsSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Config } from '../config.ts'
import { escapeHtml, plainText } from '../text.ts'

const plainLetter = `<p><a href="{{ .ConfirmationURL }}">Sign in</a></p><p>Or type this code: {{ .Token }}</p>`

/**
 * The e-mail for a new account (`confirmation`), for a known one (`magic_link`) or about another address
 * (`email_change`). `values` are filled in by name: `{{ .Token }}`.
 */
export function signInLetter(
  project: string,
  config: Config,
  kind: 'confirmation' | 'magic_link' | 'email_change',
  values: Record<string, string>,
) {
  const { subject = 'Your sign-in link', content_path = `${kind}.html` } =
    config.auth?.email?.template?.[kind] ?? {}
  const file = join(project, 'templates', basename(content_path))
  const template = existsSync(file) ? readFileSync(file, 'utf8') : plainLetter
  const fill = (text: string, write: (value: string, before: string) => string) =>
    text.replace(/\{\{\s*\.(\w+)\s*\}\}/g, (_, name: string, at: number) =>
      write(values[name] ?? '', text.slice(0, at)),
    )
  // What stands behind an address in a link is written as part of that address.
  const isPart = /href="[^"]*[?#][^"]*$/
  const html = fill(template, (value, before) =>
    escapeHtml(isPart.test(before) ? encodeURIComponent(value) : value),
  )
  return { subject: fill(subject, String), html, text: plainText(html) }
}
