import { mkdir, writeFile } from 'node:fs/promises'
import { resolve } from 'node:path'
import { hostingFiles } from '../platform/hosting.ts'
import { buildSite } from '../platform/site.ts'
import { deploymentSettings, hostedBackend } from './settings.ts'

/** `npm run build` makes the page for the internet, and the settings of the web servers that hand it out. */
const root = resolve(import.meta.dirname, '..')
await buildSite()
const backendUrl = hostedBackend(root)
if (backendUrl) {
  const { roomUrl, storageUrl, playerUrl } = deploymentSettings(root)
  const files = hostingFiles({
    backendUrl,
    roomUrl: roomUrl || undefined,
    storageUrl: storageUrl || undefined,
    playerUrl: playerUrl || undefined,
  })
  await mkdir('hosting', { recursive: true })
  await Promise.all(Object.entries(files).map(([path, text]) => writeFile(path, text)))
  console.log(`The page is in dist/. For its web server there are: ${Object.keys(files).join(', ')}.`)
} else {
  console.log(
    'The page is in dist/. Before it goes on the internet, fill in site/public/config.js and build again.',
  )
}
