import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Ground } from './ground.ts'
import { asOwner, refuseForEveryRow, withoutBuiltIn } from './migrations.ts'

/**
 * What is done by hand on a hosted project: its addresses and its key go into the vault, and `hosted.sql` schedules the
 * timed jobs. Done at each start, for the ports may have changed.
 */
export async function setUpProject({ database, settings }: Ground): Promise<void> {
  const secrets = {
    project_url: settings.backendUrl,
    service_key: settings.serviceKey,
    site_url: `${settings.siteUrl}/`,
    // The outbox takes letters for it. A project that has no sender yet must not promise any.
    ...(existsSync(join(settings.project, 'functions/tavro-mail')) && {
      resend_api_key: settings.serviceKey,
    }),
  }
  const script = join(settings.project, 'hosted.sql')
  await database.asService(async (query) => {
    await query(
      `insert into vault.secrets (name, secret) select key, value from jsonb_each_text($1)
       on conflict (name) do update set secret = excluded.secret`,
      [secrets],
    )
    if (!existsSync(script)) return
    await asOwner(query)
    const text = withoutBuiltIn(await readFile(script, 'utf8'))
    refuseForEveryRow(text, script)
    await query(text)
  })
}
