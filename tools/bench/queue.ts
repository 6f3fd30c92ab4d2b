import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { createDemoService, type DemoService } from '../../service/app.ts'
import { DEMO_IDS } from '../../service/seed/accounts.ts'
import type { Client } from '../../tests/client/client.ts'
import type { Host } from '../../tests/client/desktop.ts'
import { loadWork, longestPause, signIn, startClient } from './host.ts'

const RECORDS = 2000
const ACCOUNTS = 10
/** After a sign-in every record is read once, which is not idleness. */
const SETTLING_MS = 20_000
/** As long as the slowest of the host's rhythms. */
const IDLE_MS = 60_000

interface IdleQueueCosts {
  pauseMs: number
  corePercent: number
  /** What a host takes that only sends the same requests. */
  requestsPercent: number
}

interface SentRequest {
  afterMs: number
  path: string
  headers: Record<string, string>
}

/** What a running queue with a long history and nothing to do costs the host, with its console open. */
export async function idleQueueCosts(): Promise<IdleQueueCosts> {
  const service = createDemoService()
  const { sent, ...costs } = await ownCosts(service)
  return { ...costs, requestsPercent: await requestsPercent(service, sent) }
}

async function ownCosts(service: DemoService) {
  const { publishTasks } = service.store
  const model = [...publishTasks.values()].find(({ status }) => status === 'published')
  if (!model) throw new Error('the demo has no published task')
  const taskIds = Array.from({ length: RECORDS }, () => crypto.randomUUID())
  publishTasks.clear()
  for (const id of taskIds) publishTasks.set(id, { ...model, id })

  const { client, folder, end } = await startClient(service)
  try {
    // The system encrypts only once the host is ready.
    await client.see('#login-user')
    const run = await loadWork(client, join(folder, 'work.cjs'))
    await run('storeFinishedTasks', { ownerId: DEMO_IDS.client, task: model, taskIds })
    await run('storeAccounts', { ownerId: DEMO_IDS.client, count: ACCOUNTS })
    await signIn(client)
    const pauseMs = await longestPause(client, async () => {
      await client.ask('publishing', 'queueStart')
      await sleep(SETTLING_MS)
    })
    // Apart from the pauses, whose measuring costs more than the queue.
    const sent = noteRequests(service)
    const corePercent = await corePercentWhile(client, () => sleep(IDLE_MS))
    await assertScanning(client)
    return { pauseMs, corePercent, sent: [...sent] }
  } finally {
    await end()
  }
}

async function corePercentWhile(client: Client, work: () => Promise<unknown>): Promise<number> {
  const before = await processorMs(client)
  await work()
  return (100 * ((await processorMs(client)) - before)) / IDLE_MS
}

async function processorMs(client: Client): Promise<number> {
  const { user, system } = await client.evaluate(() => process.cpuUsage())
  return (user + system) / 1000
}

/** The reading requests from now on. Hardly any of an idle client's are others. */
function noteRequests(service: DemoService): SentRequest[] {
  const sent: SentRequest[] = []
  const beganAt = Date.now()
  const { fetch } = service
  service.fetch = (request, ...more) => {
    if (request instanceof Request && request.method === 'GET') {
      const { pathname, search } = new URL(request.url)
      const headers = { authorization: request.headers.get('authorization') ?? '' }
      sent.push({ afterMs: Date.now() - beganAt, path: pathname + search, headers })
    }
    return fetch(request, ...more)
  }
  return sent
}

/**
 * Electron's requests leave from a process of their own, while the stand-in's are made by the host. So
 * a second host, in which nobody is signed in, sends them at the same pace and reads no answer.
 */
async function requestsPercent(service: DemoService, sent: SentRequest[]): Promise<number> {
  const { client, apiBase, end } = await startClient(service)
  try {
    await client.see('#login-user')
    await sleep(SETTLING_MS)
    return await corePercentWhile(client, () =>
      client.evaluate(sendAgain, { apiBase, sent, durationMs: IDLE_MS }),
    )
  } finally {
    await end()
  }
}

/** Runs in the host. */
async function sendAgain(
  { net }: Host,
  { apiBase, sent, durationMs }: { apiBase: string; sent: SentRequest[]; durationMs: number },
): Promise<void> {
  const beganAt = Date.now()
  const reach = (afterMs: number) =>
    new Promise((resolve) => setTimeout(resolve, beganAt + afterMs - Date.now()))
  for (const { afterMs, path, headers } of sent) {
    await reach(afterMs)
    await new Promise((resolve, reject) => {
      const request = net.request({ url: apiBase + path, headers, credentials: 'omit' })
      request.on('response', (reply) => {
        reply.on('data', () => {})
        reply.on('end', () => resolve(undefined))
      })
      request.on('error', reject)
      request.end()
    })
  }
  await reach(durationMs)
}

/** A queue that has given up would be cheap too. */
async function assertScanning(client: Client): Promise<void> {
  const { error, checkedAt } = await client.ask('publishing', 'queueStatus')
  if (error === '' && Date.now() - Date.parse(checkedAt) < 10_000) return
  throw new Error(`the queue has not looked at its tasks since ${checkedAt}: ${error}`)
}
