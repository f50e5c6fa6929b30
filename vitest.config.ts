import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['{src,platform,supabase,tests,scripts}/**/*.test.ts'],
    pool: 'forks',
    // Room for a busy machine; a test that holds takes a few seconds.
    testTimeout: 180_000,
    hookTimeout: 180_000,
    expect: { poll: { timeout: 30_000 } },
  },
})
