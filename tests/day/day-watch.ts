/** Waiting for work of unknown length: for as long as it moves, and no longer. */
import { setTimeout as sleep } from 'node:timers/promises'
import { inspect } from 'node:util'
import type { Client } from '../client/client.ts'
import { MINUTE, SECOND } from '../client/clock.ts'
import { queueOf } from '../client/publishing-queue.ts'
import { inTime } from '../client/wait.ts'
import type { Day } from './day-fixtures.ts'

/** Of the computer's time. No single step of a task or a run takes so long, on any machine. */
const STANDSTILL_MS = 2 * MINUTE
const LOOK_EVERY_MS = 500
const IDLE_STEP_MS = 5 * SECOND
const LAST_FEW = 12

/**
 * Waits until something holds, and shortens the client's pauses meanwhile. When nothing moves any
 * more, it fails with what each task and run is waiting at.
 */
export async function workUntil(
  day: Day,
  subject: string,
  holds: () => boolean | Promise<boolean>,
): Promise<void> {
  const step = async (): Promise<boolean> => {
    if (await holds()) return true
    // Time that is moved under a step would run out on it.
    if (await isIdle(day)) await day.clock.advance(IDLE_STEP_MS)
    return false
  }
  let last = { progress: progressOf(day), at: performance.now() }
  try {
    while (!(await inTime("the client's answer", step(), STANDSTILL_MS))) {
      const progress = progressOf(day)
      if (progress !== last.progress) last = { progress, at: performance.now() }
      if (performance.now() - last.at > STANDSTILL_MS) throw new Error('nothing moves')
      await sleep(LOOK_EVERY_MS)
    }
  } catch (error) {
    const standing = inspect(await standingOf(day), { depth: 5, breakLength: 160 })
    throw new Error(`Waited in vain for ${subject}: ${String(error)}\n${standing}`, {
      cause: error,
    })
  }
}

/** The client has nothing in hand. Windows that can be seen may have been left to the user. */
export async function isIdle(day: Day): Promise<boolean> {
  const { client, line } = day
  if (line.isCut || !client.running) return false
  try {
    const { busy, waitingTasks } = await queueOf(client)
    const runs = await Promise.all(openJobs(day).map(({ id }) => runOf(client, id)))
    const isWorking = busy || waitingTasks.length > 0 || runs.some((run) => run?.busy)
    return !isWorking && (await client.windows()).every(({ visible }) => visible)
  } catch {
    // The bridge refuses while the service is away, and while an update is installed.
    return false
  }
}

export function openTasks({ service }: Day) {
  return [...service.store.publishTasks.values()].filter(({ status }) =>
    ['queued', 'running', 'submitting'].includes(status),
  )
}

export function openJobs({ service }: Day) {
  return [...service.store.monitorJobs.values()].filter(({ status }) =>
    ['queued', 'running'].includes(status),
  )
}

function runOf(client: Client, jobId: string) {
  return client.ask('monitor', 'status', '', jobId)
}

/** Not their times, which every renewal of a lease changes. */
function progressOf(day: Day): string {
  const open = [...openTasks(day), ...openJobs(day)]
  return open.map(({ id, status, progress }) => `${id} ${status} ${progress}`).join()
}

async function standingOf(day: Day) {
  const { client, service, line, sites, clock } = day
  const tasks = [...service.store.publishTasks.values()]
    .filter(({ status }) => status !== 'published')
    .map(async ({ id, platformKey, status, error }) => ({
      atService: `${platformKey} ${status} ${error}`,
      atClient: await answerOf(client.ask('publishing', 'status', id)),
    }))
  const runs = openJobs(day).map(async ({ id, question, status }) => ({
    atService: `${question} ${status}`,
    atClient: await answerOf(runOf(client, id).then((run) => ({ ...run, results: undefined }))),
  }))
  const parts = {
    time: new Date(clock.now()),
    tasks: Promise.all(tasks),
    runs: Promise.all(runs),
    queue: answerOf(queueOf(client)),
    schedule: answerOf(client.ask('monitor', 'scheduleStatus', '')),
    windows: answerOf(client.windows()),
    hostWaitsFor: answerOf(unansweredCalls(client)),
    lastAtService: line.messages.slice(-LAST_FEW).map(({ route }) => route),
    lastAtSites: sites.requests
      .list()
      .slice(-LAST_FEW)
      .map(({ route }) => route),
  }
  const entries = Object.entries(parts).map(async ([name, part]) => [name, await part] as const)
  return Object.fromEntries(await Promise.all(entries))
}

/** What stands still may be the very thing that is asked. */
function answerOf(asking: Promise<unknown>): Promise<unknown> {
  return inTime('an answer', asking).catch(String)
}

function unansweredCalls(client: Client): Promise<string[]> {
  return client.evaluate(() => {
    const load = process.getBuiltinModule('node:module').createRequire(`${process.cwd()}/`)
    return (load('./tests/client/host-calm.cjs') as { unanswered: () => string[] }).unanswered()
  })
}
