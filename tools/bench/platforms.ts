import { resolve } from 'node:path'
import { bindAccount } from '../../tests/client/accounts.ts'
import type { Client } from '../../tests/client/client.ts'
import { openGround } from '../../tests/client/ground.ts'
import { addTask, publish } from '../../tests/client/publishing.ts'
import { PLATFORM_ROWS } from '../../tests/platforms/platform-rows.ts'

const IMAGES = 5

export interface RoadTimes {
  name: string
  /** The pauses of the road: for an autosave, and between two looks at a page. */
  waitsMs: number
  /** Host, browser, site and service at work. */
  restMs: number
}

/** From the approval of an article with five images to its receipt at the service. */
export async function* roadTimes(): AsyncGenerator<RoadTimes> {
  const { client, service, close } = await openGround()
  try {
    await client.evaluate(countSleep, resolve('tests/client/host-clock.cjs'))
    for (const { platformKey, kind } of PLATFORM_ROWS) {
      const account = await bindAccount(client, platformKey)
      // A site builds its pages at their first visit.
      await publish(client, addTask(service, account, { images: 1, ...kind?.wish }))

      const { id } = addTask(service, account, { images: IMAGES, ...kind?.wish })
      await client.ask('publishing', 'prepare', id)
      await client.evaluate(() => {
        Object.assign(globalThis, { sleptMs: 0, countsFrom: performance.now() })
      })
      const begun = performance.now()
      await client.ask('publishing', 'approve', id, { mode: 'automatic' })
      const wholeMs = performance.now() - begun
      const waitsMs = await sleptMs(client)
      yield { name: kind?.name ?? platformKey, waitsMs, restMs: wholeMs - waitsMs }
    }
  } finally {
    await close()
  }
}

function sleptMs(client: Client): Promise<number> {
  return client.evaluate(() => Number(Reflect.get(globalThis, 'sleptMs')))
}

/** Runs in the host, whose every pause goes through the clock that the driver has lent it. */
function countSleep(_electron: unknown, clockFile: string): void {
  type Timers = { setTimeout: (...values: unknown[]) => Promise<unknown> }
  const load = process.getBuiltinModule('node:module').createRequire(clockFile)
  const { modules } = load(clockFile) as { modules: { 'node:timers/promises': Timers } }
  const timers = modules['node:timers/promises']
  const { setTimeout: sleep } = timers
  const counter = Object.assign(globalThis, { sleptMs: 0, countsFrom: 0 })
  let lastEnd = 0
  timers.setTimeout = async (...values) => {
    const begun = performance.now()
    // A time limit is called off before its end, and so never counts.
    const value = await sleep(...values)
    // What was begun before the approval runs beside the road and holds nothing up.
    if (begun < counter.countsFrom) return value
    // Pauses that overlap count once.
    counter.sleptMs += performance.now() - Math.max(begun, lastEnd)
    lastEnd = performance.now()
    return value
  }
}
