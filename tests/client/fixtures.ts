import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test as base } from '@playwright/test'
import { createDemoService, type DemoService } from '../../service/app.ts'
import { listen } from '../../service/listen.ts'
import { startAllSites, type AllSites } from '../../sites/all-sites.ts'
import { startSites, type RunningSites, type Site } from '../../sites/server.ts'
import { TEST_ELECTRON } from '../../tools/browsers.mjs'
import { Client, type ClientOptions } from './client.ts'
import { TestClock } from './clock.ts'

/** Without a graphics card, the console's running notice alone takes a good part of a core. */
const STILL_PAGES = '--force-prefers-reduced-motion'
/** Electron's browser would fill the client's output. */
const SILENT_BROWSER = '--log-level=3'

/** There our own runtime's desktop, handlers and frames can't be had. */
export const isOnElectron = TEST_ELECTRON !== undefined

interface Fixtures {
  clock: TestClock
  /** `calls` lists what has arrived, like "POST /api/platform-accounts/zhihu/bind". */
  service: DemoService & { origin: string; calls: string[] }
  /** The stand-ins that every client finds under the real addresses. No other host resolves. */
  sites: AllSites
  /** Serves sites of the test's own making, for a client that is started with their `switches`. */
  serveSites: (sites: readonly Site[]) => Promise<RunningSites>
  /** For clients that must find what an earlier one left. */
  profile: string
  /** Starts clients on this test's service, sites and clock; they end with the test. */
  startClient: (options?: Partial<ClientOptions>) => Promise<Client>
  /** The same on `profile`, and signed in, as `client` unless told otherwise. */
  startSignedIn: (options?: Partial<ClientOptions> & { username?: string }) => Promise<Client>
  /** A client at the sign-in page. */
  client: Client
  signedIn: Client
}

export const test = base.extend<Fixtures>({
  clock: async ({}, use) => {
    await use(new TestClock())
  },
  service: async ({ clock }, use) => {
    const calls: string[] = []
    const service = createDemoService({
      clock: clock.now,
      onRequest({ method, url, body }) {
        calls.push(`${method} ${new URL(url).pathname}`)
        // A copy that nobody reads would keep a whole upload in memory.
        body?.cancel().catch(() => {})
      },
    })
    clock.onMove((byMs) => service.control.timeMoved(byMs))
    const { origin, close } = await listen(service)
    await use({ ...service, origin, calls })
    await close()
  },
  sites: async ({ clock }, use) => {
    const sites = await startAllSites({ clock: clock.now })
    await use(sites)
    await sites.close()
  },
  serveSites: async ({}, use) => {
    const served: RunningSites[] = []
    await use(async (sites) => {
      const running = await startSites(sites)
      served.push(running)
      return running
    })
    for (const running of served) await running.close()
  },
  profile: async ({}, use) => {
    const folder = mkdtempSync(join(tmpdir(), 'vyr-profile-'))
    await use(folder)
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  },
  // Names the profile only so that it outlives the clients.
  startClient: async ({ clock, service, sites, profile: _profile }, use, info) => {
    const clients: Client[] = []
    clock.onMove(async (byMs) => {
      for (const client of clients) {
        // The time may be what ends it.
        await client.moveTime(byMs).catch(() => {})
      }
    })
    await use(async (options) => {
      const client = await Client.start({
        api: service.origin,
        aheadMs: clock.aheadMs,
        ...options,
        // Of two equal switches the later one counts.
        switches: [STILL_PAGES, SILENT_BROWSER, ...sites.switches, ...(options?.switches ?? [])],
      })
      clients.push(client)
      return client
    })
    const stopped = Promise.all(clients.map((client) => client.stop()))
    await stopped.finally(async () => {
      for (const { output } of clients) {
        if (info.status === info.expectedStatus || !output) continue
        await info.attach('client output', { body: output, contentType: 'text/plain' })
      }
    })
  },
  startSignedIn: async ({ startClient, profile }, use) => {
    await use(async ({ username = 'client', ...options } = {}) => {
      const client = await startClient({ profile, ...options })
      await client.enter(username)
      return client
    })
  },
  client: async ({ startClient }, use) => {
    await use(await startClient())
  },
  signedIn: async ({ startSignedIn }, use) => {
    await use(await startSignedIn())
  },
})

export { expect } from '@playwright/test'
