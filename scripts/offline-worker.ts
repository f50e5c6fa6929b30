import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'esbuild'
import type { Plugin, Rolldown } from 'vite'

type Chunk = Rolldown.OutputChunk

/** What the page needs to open without a network, beside the code that it loads by itself. */
const SHELL = [
  '/',
  '/about.html',
  '/config.js',
  '/manifest.webmanifest',
  '/favicon.png',
  '/icon-192.png',
  '/fonts/ojuju-arkelo-700.woff2',
  '/art/mark.svg',
  '/art/hills.svg',
  '/art/rest.svg',
]

/**
 * Writes what depends on the whole build: the offline worker with the list of its files, and the two files that tell
 * search engines the public address. The worker's version is made from the files, so a new build is a new version.
 */
export function offlineWorker(root: string): Plugin {
  return {
    name: 'offline-worker',
    apply: 'build',
    // After the page itself has been written.
    enforce: 'post',
    async generateBundle(_options, bundle) {
      const chunks = Object.values(bundle).filter((file): file is Chunk => file.type === 'chunk')
      const code = new Set<string>()
      const add = (name: string) => {
        const chunk = bundle[name] as Chunk | undefined
        if (code.has(name) || !chunk) return
        code.add(name)
        for (const style of chunk.viteMetadata?.importedCss ?? []) code.add(style)
        chunk.imports?.forEach(add)
      }
      // The page's own code and what it fetches right after its first drawing; games and 3D come when they are used.
      for (const entry of chunks.filter((chunk) => chunk.isEntry)) {
        add(entry.fileName)
        entry.dynamicImports.filter((name) => !/games|three/.test(name)).forEach(add)
      }

      const files = [...SHELL, ...[...code].map((name) => `/${name}`)]
      const version = createHash('sha256').update(Object.keys(bundle).sort().join())
      for (const path of SHELL) {
        const name = path === '/' ? 'index.html' : path.slice(1)
        const made = bundle[name]
        version.update(made && 'source' in made ? made.source : readFileSync(join(root, 'site/public', name)))
      }
      const { outputFiles } = await build({
        entryPoints: [join(root, 'src/offline/worker.ts')],
        bundle: true,
        minify: true,
        write: false,
        target: 'es2020',
        define: {
          __VERSION__: JSON.stringify(version.digest('hex').slice(0, 12)),
          __FILES__: JSON.stringify(files),
        },
      })
      this.emitFile({ type: 'asset', fileName: 'sw.js', source: outputFiles[0]!.text })

      const address = publicAddress(root)
      this.emitFile({
        type: 'asset',
        fileName: 'robots.txt',
        source: `User-agent: *\nAllow: /\n${address ? `Sitemap: ${address}/sitemap.xml\n` : ''}`,
      })
      if (address) this.emitFile({ type: 'asset', fileName: 'sitemap.xml', source: sitemap(address) })
    },
  }
}

const sitemap = (address: string) => `<?xml version="1.0" encoding="UTF-8"?>
<urlset xmlns="http://www.sitemaps.org/schemas/sitemap/0.9">
  <url><loc>${address}/</loc><lastmod>2026-11-15</lastmod><changefreq>daily</changefreq><priority>1.0</priority></url>
</urlset>
`

/** `publicUrl` of the deployment's settings. */
function publicAddress(root: string): string {
  const settings = readFileSync(join(root, 'site/public/config.js'), 'utf8')
  return /publicUrl: '(https?:\/\/[^'\s<&]+?)\/*'/.exec(settings)?.[1] ?? ''
}
