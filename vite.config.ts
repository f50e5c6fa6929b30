import { resolve } from 'node:path'
import { defineConfig } from 'vite'

const here = (path: string) => resolve(import.meta.dirname, path)

export default defineConfig({
  root: here('site'),
  publicDir: here('site/public'),
  resolve: { alias: { '/src': here('src') } },
  server: { fs: { allow: [here('.')] } },
  build: {
    outDir: here('dist'),
    emptyOutDir: true,
    target: 'es2020',
    rolldownOptions: {
      input: { index: here('site/index.html') },
    },
  },
})
