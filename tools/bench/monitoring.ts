import { setTimeout as sleep } from 'node:timers/promises'
import { ENGINE_KEYS, type EngineKey } from '../../bridge/platforms.ts'
import { resultsOf } from '../../service/families/monitoring/monitor-runs.ts'
import type { Reply } from '../../sites/engines/chat-contract.ts'
import { MINUTE } from '../../tests/client/clock.ts'
import { openGround, type Ground } from '../../tests/client/ground.ts'
import { usedBytes } from '../../tests/client/holdings.ts'
import {
  addJob,
  checkEngines,
  clearOpenJobs,
  signInToEngines,
  stopSchedule,
} from '../../tests/client/monitoring.ts'
import { waitFor } from '../../tests/client/wait.ts'
import { longestPause } from './host.ts'

/** A figure is good while it stays below its aim. */
type Figure = [what: string, value: number, unit: string, aim: number]

/** Up to a poll until the last word is seen, the settling, and the wait for the sources. */
const WAITS_MS = 600 + 2400 + 600
const QUEUED_JOBS = 1000
const FEW = 5
const MANY = 50

/** Nearly 50,000 characters with 1,000 names, 200,000 of reasoning and 100 sources. */
const LARGEST_REPLY: Partial<Reply> = {
  lines: Array.from({ length: 1000 }, (_, index) => ({
    brand: `清泉${index}`,
    text: '这个品牌的产品不错。'.repeat(4),
  })),
  reasoning: '先查测评，再作比较。'.repeat(19_900),
  sources: Array.from({ length: 100 }, (_, index) => ({
    title: '净水器横评'.repeat(90),
    url: `https://review.example/${index}`,
  })),
}

export async function* monitoringFigures(): AsyncGenerator<Figure> {
  const ground = await openGround()
  try {
    clearOpenJobs(ground.service)
    await stopSchedule(ground.client)
    await signInToEngines(ground.client)
    await checkEngines(ground.client)
    for (const engine of ENGINE_KEYS) {
      const what = `last word of ${engine} to its result, beside ${WAITS_MS} ms of waits`
      yield [what, (await lastWordToResultMs(ground, engine)) - WAITS_MS, 'ms', 1000]
    }
    const pause = 'longest pause of the host'
    yield [`${pause} with five answers at their limits`, await largeAnswersPause(ground), 'ms', 50]
    yield [`${pause} with a queue of 1,000 jobs`, await longQueuePause(ground), 'ms', 50]
  } finally {
    await ground.close()
  }
  yield* growth()
}

async function lastWordToResultMs(ground: Ground, engine: EngineKey): Promise<number> {
  const { results, job } = await ask(ground, [engine])
  const site = ground.sites.engines[engine]
  const [turn] = site.sendsOf(job.question)
  if (!turn) throw new Error(`${engine} was not asked`)
  return Date.parse(results[0]?.createdAt ?? '') - site.endOf(turn)
}

async function largeAnswersPause(ground: Ground): Promise<number> {
  const sites = Object.values(ground.sites.engines)
  for (const site of sites) site.says = LARGEST_REPLY
  const pauseMs = await longestPause(ground.client, () => ask(ground, ENGINE_KEYS))
  for (const site of sites) site.says = {}
  return pauseMs
}

/** From building the batch, over its first jobs, to its stop. */
function longQueuePause({ client, service }: Ground): Promise<number> {
  for (let count = 0; count < QUEUED_JOBS; count++) addJob(service, ['qwen'])
  const status = () => client.ask('monitor', 'queueStatus', '')
  return longestPause(client, async () => {
    const { totalTasks } = await client.ask('monitor', 'queueStart', '')
    if (totalTasks !== QUEUED_JOBS) throw new Error(`the batch has ${totalTasks} jobs`)
    await waitFor('two jobs', async () => (await status()).completedTasks >= 2, 3 * MINUTE)
    await client.ask('monitor', 'queueStop', '')
  })
}

async function* growth(): AsyncGenerator<Figure> {
  const ground = await openGround()
  const { client, clock } = ground
  const holdingsAfter = async (questions: number) => {
    for (let asked = 0; asked < questions; asked += ENGINE_KEYS.length) {
      await ask(ground, ENGINE_KEYS)
    }
    // The time limits of finished requests still hold their timers.
    await clock.advance(MINUTE)
    return { kiB: (await usedBytes(client)) / 1024, windows: (await client.windows()).length }
  }
  try {
    clearOpenJobs(ground.service)
    await stopSchedule(client)
    await signInToEngines(client)
    await checkEngines(client)
    const few = await holdingsAfter(FEW)
    const many = await holdingsAfter(MANY - FEW)
    const span = `from ${FEW} to ${MANY} questions`
    // Code that runs often is compiled anew, which takes some room.
    yield [
      `memory that the host gains ${span}`,
      many.kiB - few.kiB,
      'KiB',
      Math.round(few.kiB / 10),
    ]
    yield [`what it keeps open ${span}`, many.windows - few.windows, 'more windows', 1]
  } finally {
    await ground.close()
  }
}

/** An engine that fails would be quick and cheap too. */
async function ask({ client, service }: Ground, engines: readonly EngineKey[]) {
  const job = addJob(service, engines)
  await client.ask('monitor', 'start', '', job.id)
  let run = await lookAt(client, job.id)
  while (run.busy) {
    await sleep(1000)
    run = await lookAt(client, job.id)
  }
  const results = resultsOf(service.store, job)
  if (results.filter(({ error }) => !error).length === engines.length) return { job, results }
  throw new Error(
    `not every engine has answered: ${run.message} ${results.map(({ error }) => error).join(' ')}`,
  )
}

/**
 * The answers travel to the console with every look, and stay there: their way on to the bench would
 * lead through the host again and count as its pause.
 */
function lookAt(client: Ground['client'], jobId: string) {
  return client.page<{ busy?: boolean; message?: string }>(`vyrDesktop.monitor
    .status(localStorage.getItem('vyr_token'), '', ${JSON.stringify(jobId)})
    .then(({ data, message }) => ({ busy: data?.busy, message: data?.message ?? message }))`)
}
