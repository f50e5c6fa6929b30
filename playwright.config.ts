import { defineConfig } from '@playwright/test'
import { findChromium } from './scripts/browser.ts'

export default defineConfig({
  testDir: 'tests/journeys',
  globalSetup: './tests/support/site.ts',
  fullyParallel: true,
  retries: 0,
  timeout: 30_000,
  reporter: 'line',
  use: {
    viewport: { width: 390, height: 844 },
    isMobile: true,
    hasTouch: true,
    locale: 'en-GB',
    timezoneId: 'Africa/Lagos',
    serviceWorkers: 'block',
    actionTimeout: 10_000,
    launchOptions: {
      executablePath: findChromium(),
      args: [
        '--disable-quic',
        '--use-fake-device-for-media-stream',
        '--use-fake-ui-for-media-stream',
        '--autoplay-policy=no-user-gesture-required',
      ],
    },
  },
})
