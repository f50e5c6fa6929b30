import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['{src,platform,supabase,tests,scripts}/**/*.test.ts'],
    pool: 'forks',
    testTimeout: 20_000,
    hookTimeout: 60_000,
  },
})
