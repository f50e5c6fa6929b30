import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { runInNewContext } from 'node:vm'
import type { ForumConfig } from '../src/core/backend/config.ts'

/** The settings of this deployment, `site/public/config.js`, as the page will read them. */
export function deploymentSettings(root: string): ForumConfig {
  const window: { FORUM_CONFIG?: ForumConfig } = {}
  runInNewContext(readFileSync(join(root, 'site/public/config.js'), 'utf8'), { window })
  return window.FORUM_CONFIG ?? {}
}

/** The address of the hosted backend; none while the settings still hold their example. */
export function hostedBackend(root: string): string | undefined {
  const { supabaseUrl = '' } = deploymentSettings(root)
  return URL.canParse(supabaseUrl) && !supabaseUrl.includes('YOUR-PROJECT')
    ? new URL(supabaseUrl).origin
    : undefined
}
