import { resolve } from 'node:path'
import { defineConfig } from 'vite'
import { offlineWorker } from './scripts/offline-worker.ts'

const here = (path: string) => resolve(import.meta.dirname, path)

export default defineConfig({
  root: here('site'),
  publicDir: here('site/public'),
  resolve: { alias: { '/src': here('src') } },
  plugins: [offlineWorker(here('.'))],
  server: { fs: { allow: [here('.')] } },
  build: {
    outDir: here('dist'),
    emptyOutDir: true,
    target: 'es2020',
    chunkSizeWarningLimit: 800,
    rolldownOptions: {
      input: { index: here('site/index.html'), about: here('site/about/index.html') },
    },
  },
})
