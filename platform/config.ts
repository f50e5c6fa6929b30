import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { parse } from 'smol-toml'

/** What the stand-in reads of a project's `config.toml`. All of it may be missing. */
export interface Config {
  api?: { max_rows?: number }
  storage?: { file_size_limit?: string }
  auth?: {
    additional_redirect_urls?: string[]
    email?: { otp_length?: number; otp_expiry?: number; template?: Record<string, Letter | undefined> }
    /** How often one network address may do something in five minutes. */
    rate_limit?: { sign_in_sign_ups?: number; token_verifications?: number; token_refresh?: number }
    captcha?: { enabled?: boolean; secret?: string }
  }
  functions?: Record<string, { verify_jwt?: boolean } | undefined>
}

interface Letter {
  subject?: string
  content_path?: string
}

export function readConfig(project: string): Config {
  const file = join(project, 'config.toml')
  return existsSync(file) ? (parse(readFileSync(file, 'utf8')) as Config) : {}
}

/** Secrets stand in the file by the name of their variable: `env(NAME)`. */
export function secretOf(value = ''): string {
  const name = value.match(/^env\((\w+)\)$/)?.[1]
  return name ? (process.env[name] ?? '') : value
}

/** `500MiB` in bytes. */
export function bytesOf(size: string): number {
  const [, amount, unit = ''] = size.match(/^\s*([\d.]+)\s*([kmgt]?)(i?b)?\s*$/i) ?? []
  if (!amount) throw new Error(`"${size}" is no size: write it as 50MiB`)
  return Number(amount) * 1024 ** ' kmgt'.indexOf(unit.toLowerCase() || ' ')
}
