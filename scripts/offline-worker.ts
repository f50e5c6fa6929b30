import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { build } from 'esbuild'
import type { Plugin, Rolldown } from 'vite'
import { deploymentSettings } from './settings.ts'

type Chunk = Rolldown.OutputChunk

const PAGES = ['/', '/about/']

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
      const asked = chunks.filter((chunk) => chunk.moduleIds.some((id) => comesWhenAsked(this, id)))
      const code = neededAhead(chunks, new Set(asked))
      const still = publicFiles(join(root, 'site/public'))

      const files = [...PAGES, ...still, ...[...code].map((name) => `/${name}`)]
      const later = Object.keys(bundle)
        .filter((name) => name.startsWith('assets/') && !code.has(name))
        .map((name) => `/${name}`)
      const version = createHash('sha256').update(Object.keys(bundle).sort().join())
      for (const path of PAGES) {
        const page = bundle[`${path}index.html`.slice(1)] as Rolldown.OutputAsset
        version.update(page.source)
      }
      for (const path of still) version.update(readFileSync(join(root, 'site/public', path)))
      const { outputFiles } = await build({
        entryPoints: [join(root, 'src/offline/worker.ts')],
        bundle: true,
        minify: true,
        write: false,
        target: 'es2020',
        define: {
          __VERSION__: JSON.stringify(version.digest('hex').slice(0, 12)),
          __FILES__: JSON.stringify(files),
          __LATER__: JSON.stringify(later),
        },
      })
      this.emitFile({ type: 'asset', fileName: 'sw.js', source: outputFiles[0]!.text })

      const address = deploymentSettings(root).publicUrl?.replace(/\/+$/, '')
      this.emitFile({
        type: 'asset',
        fileName: 'robots.txt',
        source: `User-agent: *\nAllow: /\n${address ? `Sitemap: ${address}/sitemap.xml\n` : ''}`,
      })
      if (address) this.emitFile({ type: 'asset', fileName: 'sitemap.xml', source: sitemap(address) })
    },
  }
}

/** Whether only features ask for it that are not needed by everybody, or a feature that is there already. */
function comesWhenAsked(build: Rolldown.PluginContext, id: string): boolean {
  const askers = build.getModuleInfo(id)?.dynamicImporters ?? []
  return askers.length > 0 && !askers.some((file) => file.includes('/src/core/') || isAhead(file))
}

const isAhead = (about: string) => /^ {2}ahead: true,$/m.test(readFileSync(about, 'utf8'))

/** The code and styles that the pages reach without the chunks that come when they are asked for. */
function neededAhead(chunks: Chunk[], asked: Set<Chunk>): Set<string> {
  const named = new Map(chunks.map((chunk) => [chunk.fileName, chunk]))
  const needed = new Set<string>()
  const visit = (chunk: Chunk | undefined) => {
    if (!chunk || needed.has(chunk.fileName)) return
    needed.add(chunk.fileName)
    for (const style of chunk.viteMetadata?.importedCss ?? []) needed.add(style)
    for (const name of chunk.imports) visit(named.get(name))
    for (const name of chunk.dynamicImports) if (!asked.has(named.get(name)!)) visit(named.get(name))
  }
  for (const chunk of chunks) if (chunk.isEntry) visit(chunk)
  return needed
}

/**
 * The settings, pictures, icons and fonts, as the page asks for them. Names that begin with a dot or a line are for web
 * servers and machines, which hand them to nobody: one file that cannot be had would keep the whole worker away.
 */
export const publicFiles = (folder: string) =>
  readdirSync(folder, { withFileTypes: true, recursive: true })
    .filter((entry) => entry.isFile() && !entry.name.endsWith('.txt'))
    .map((entry) => join('/', relative(folder, entry.parentPath), entry.name).replaceAll('\\', '/'))
    .filter((path) => !/\/[._]/.test(path))
    .sort()

const sitemap = (address: string) => `<?xml version="1.0" encoding="UTF-8"?>
<urlset xmlns="http://www.sitemaps.org/schemas/sitemap/0.9">
  <url><loc>${address}/</loc><changefreq>daily</changefreq><priority>1.0</priority></url>
</urlset>
`
