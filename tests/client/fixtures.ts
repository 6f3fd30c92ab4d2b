import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test as base } from '@playwright/test'
import { createDemoService, type DemoService } from '../../service/app.ts'
import { listen } from '../../service/listen.ts'
import { Client, type ClientOptions } from './client.ts'

interface Fixtures {
  service: DemoService & { origin: string }
  /** For clients that must find what an earlier one left. */
  profile: string
  /** Starts clients on this test's service; they end with the test. */
  startClient: (options?: Partial<ClientOptions>) => Promise<Client>
  client: Client
}

export const test = base.extend<Fixtures>({
  service: async ({}, use) => {
    const service = createDemoService()
    const { origin, close } = await listen(service)
    await use({ ...service, origin })
    await close()
  },
  profile: async ({}, use) => {
    const folder = mkdtempSync(join(tmpdir(), 'vyr-profile-'))
    await use(folder)
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  },
  // Names the profile only so that it outlives the clients.
  startClient: async ({ service, profile: _profile }, use, info) => {
    const clients: Client[] = []
    await use(async (options) => {
      const client = await Client.start({ api: service.origin, ...options })
      clients.push(client)
      return client
    })
    for (const client of clients) {
      await client.stop()
      if (info.status !== info.expectedStatus && client.output) {
        await info.attach('client output', { body: client.output, contentType: 'text/plain' })
      }
    }
  },
  client: async ({ startClient }, use) => {
    await use(await startClient())
  },
})

export { expect } from '@playwright/test'
