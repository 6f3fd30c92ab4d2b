import { defineConfig } from '@playwright/test'
import { TEST_ELECTRON } from './tools/browsers.mjs'

// These tests start the built client and look at it from outside. Each starts its own service,
// browser and profile, so they need no common server.
export default defineConfig({
  testDir: 'tests',
  outputDir: 'test-results',
  // A client is a host and a browser, but it spends much of its time in the roads' own waits. On the
  // real Electron they share one desktop, and its keyboard.
  workers: TEST_ELECTRON ? 1 : '75%',
  timeout: 180_000,
  // A busy machine takes its time; a fault stays one.
  expect: { timeout: 20_000 },
  reporter: [['list']],
})
