import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { createDemoService } from '../../service/app.ts'
import { listen } from '../../service/listen.ts'
import { DEMO_IDS } from '../../service/seed/accounts.ts'
import { Client } from '../../tests/client/client.ts'
import { loadWork, longestPause, signIn } from './host.ts'

const RECORDS = 2000
/** After a sign-in every record is read once, which is not idleness. */
const SETTLING_MS = 20_000
/** As long as the slowest of the host's rhythms. */
const IDLE_MS = 60_000

/** What a running queue with a long history and nothing to do costs the host, with its console open. */
export async function idleQueueCosts(): Promise<{ pauseMs: number; corePercent: number }> {
  const folder = mkdtempSync(join(tmpdir(), 'vyr-bench-'))
  const service = createDemoService()
  const { publishTasks } = service.store
  const model = [...publishTasks.values()].find(({ status }) => status === 'published')
  if (!model) throw new Error('the demo has no published task')
  const taskIds = Array.from({ length: RECORDS }, () => crypto.randomUUID())
  publishTasks.clear()
  for (const id of taskIds) publishTasks.set(id, { ...model, id })

  const { origin, close } = await listen(service)
  const client = await Client.start({ api: origin })
  try {
    // The system encrypts only once the host is ready.
    await client.see('#login-user')
    const run = await loadWork(client, join(folder, 'work.cjs'))
    await run('storeFinishedTasks', { ownerId: DEMO_IDS.client, task: model, taskIds })
    await signIn(client)
    const pauseMs = await longestPause(client, async () => {
      await client.ask('publishing', 'queueStart')
      await sleep(SETTLING_MS)
    })
    // Apart from the pauses, whose measuring costs more than the queue.
    const before = await processorMs(client)
    await sleep(IDLE_MS)
    const corePercent = (100 * ((await processorMs(client)) - before)) / IDLE_MS
    await assertScanning(client)
    return { pauseMs, corePercent }
  } finally {
    await client.stop()
    await close()
    rmSync(folder, { recursive: true, force: true })
  }
}

async function processorMs(client: Client): Promise<number> {
  const { user, system } = await client.evaluate(() => process.cpuUsage())
  return (user + system) / 1000
}

/** A queue that has given up would be cheap too. */
async function assertScanning(client: Client): Promise<void> {
  const { error, checkedAt } = await client.ask('publishing', 'queueStatus')
  if (error === '' && Date.now() - Date.parse(checkedAt) < 10_000) return
  throw new Error(`the queue has not looked at its tasks since ${checkedAt}: ${error}`)
}
