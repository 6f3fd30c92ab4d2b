import { setTimeout as sleep } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import type { MonitorRunSnapshot } from '../../bridge/monitor-snapshots.ts'
import type { EngineKey } from '../../bridge/platforms.ts'
import type { MonitorJob } from '../../service/families/monitoring/monitor-records.ts'
import { MINUTE } from '../../tests/client/clock.ts'
import type { Ground } from '../../tests/client/ground.ts'
import {
  addJob,
  clearOpenJobs,
  countSends,
  notedEngines,
  resultsAtService,
  runJob,
  saidBy,
  signInToEngines,
} from '../../tests/client/monitoring.ts'
import type { Road, Verdict } from './road.ts'

/** With two engines, a crash can find one answer saved and the other question not yet asked. */
const JOBS: EngineKey[][] = [['deepseek', 'doubao'], ['qwen'], ['ernie'], ['yuanbao']]
const SETTLING_MS = 3 * MINUTE
/** In the error of a question that may have gone out, which is never asked again. */
const MAY_BE_SENT = /重新提问|重复提问/u
/** The service doesn't see it, but no instant matters more. */
const QUESTION_SENT = 'a question at its engine'

/** From the claim of a job to its result at the service, on every engine. */
export const MONITORING_ROADS = JOBS.map((engines): Road => ({
  name: `monitoring on ${engines.join(' and ')}`,
  faults: ['questions sent twice', 'lost answers', 'false answers', 'runs without an end'],
  landmarks: [/runs$/u, new RegExp(QUESTION_SENT, 'u'), /result$/u],
  async prepare(ground) {
    clearOpenJobs(ground.service)
    await signInToEngines(ground.client, engines)
    announceQuestions(ground, engines)
    return () => {
      const job = addJob(ground.service, engines)
      return { arrived: runJob(ground.client, job), settle: () => settle(ground, job) }
    }
  },
}))

function announceQuestions({ sites, arrivals }: Ground, engines: EngineKey[]): void {
  for (const engine of engines) {
    const site = sites.engines[engine]
    const take = site.take.bind(site)
    site.take = (login, sending) => {
      arrivals.emit('call', QUESTION_SENT)
      return take(login, sending)
    }
  }
}

async function settle(ground: Ground, job: MonitorJob): Promise<Verdict> {
  const { client, service, sites } = ground
  const left = await client.ask('monitor', 'status', '', job.id)
  const noted = await notedEngines(client, job)
  // A start that left no record is the user's to repeat. Everything else must go on by itself.
  if (!left) await client.ask('monitor', 'start', '', job.id)
  const last = await awaitEnd(ground, job)
  // Left to a person, who gives it up. Otherwise an impatient one starts it again, which may be refused.
  const waiting = last?.waitingEngines ?? []
  if (waiting.length > 0) await client.ask('monitor', 'cancel', '', job.id)
  else await runJob(client, job).catch(() => {})

  const results = resultsAtService(service, job)
  const sends = countSends(sites, job)
  const answered = job.engines.filter((engine) => typeof results[engine] === 'object')
  const saved = (left?.results ?? []).flatMap(({ engine, error }) => (error ? [] : engine))
  const isTrue = (engine: EngineKey) =>
    sends[engine] !== 0 && isDeepStrictEqual(results[engine], saidBy(sites, job, engine))
  const happened = {
    'questions sent twice': Object.values(sends).some((count) => count > 1),
    'lost answers': [...saved, ...noted].some(
      (engine) => !answered.includes(engine) && !waiting.includes(engine),
    ),
    'false answers': !answered.every(isTrue),
    'runs without an end': !last,
  }
  const rows = job.engines.map((engine) => {
    const result = results[engine] ?? 'no row'
    return `${sends[engine]} sent, ${typeof result === 'string' ? result : 'answered'}`
  })
  const isStranded = job.engines.some((engine) => {
    const result = results[engine]
    return sends[engine] === 0 && typeof result === 'string' && !MAY_BE_SENT.test(result)
  })
  const isUnsent = waiting.some((engine) => sends[engine] === 0)
  return {
    end: `${left?.phase ?? 'no record'} → ${job.status} (${rows.join('; ')})`,
    faults: Object.entries(happened).flatMap(([fault, has]) => (has ? [fault] : [])),
    stranded: isStranded ? 'early' : isUnsent ? 'late' : undefined,
  }
}

/** The run, once service and client take the job as finished, or the client waits for a person. */
async function awaitEnd(
  { client, clock }: Ground,
  job: MonitorJob,
): Promise<MonitorRunSnapshot | undefined> {
  const deadline = performance.now() + SETTLING_MS
  while (performance.now() < deadline) {
    const run = await client.ask('monitor', 'status', '', job.id)
    const isOver = run?.phase === job.status && ['done', 'failed'].includes(job.status)
    if (run && (isOver || (!run.busy && run.canFocus))) return run
    // Brings the schedule's next turn nearer.
    if (!run?.busy) await clock.advance(MINUTE / 4)
    await sleep(500)
  }
  return undefined
}
