import type { Client } from '../client/client.ts'
import type { TestClock } from '../client/clock.ts'
import { test as base } from '../client/update-fixtures.ts'
import type { DemoService } from '../../service/app.ts'
import type { AllSites } from '../../sites/all-sites.ts'
import { ServiceLine } from './service-line.ts'

/** All that takes part in the day. */
export interface Day {
  client: Client
  service: DemoService
  line: ServiceLine
  sites: AllSites
  clock: TestClock
}

/** An installed client that reaches its service through a line that can be cut. */
export const test = base.extend<{ line: ServiceLine; day: Day }>({
  line: async ({ service }, use) => {
    const line = await ServiceLine.open(service)
    await use(line)
    await line.close()
  },
  day: async ({ service, line, sites, clock, startInstalled }, use) => {
    const client = await startInstalled({ VYR_API: line.origin })
    await use({ client, service, line, sites, clock })
  },
})
