import { randomUUID } from 'node:crypto'
import type { IpcMainInvokeEvent, WebContents } from 'electron'
import { expect, onTestFinished, vi } from 'vitest'
import type { BridgeReply } from '#bridge/channel.ts'
import { MONITOR_CHANNEL, monitorFacet } from '#bridge/monitor-channel.ts'
import { MONITOR_TRAINING_CHANNEL, monitorTrainingFacet } from '#bridge/monitor-training-channel.ts'
import { ENGINE_KEYS, type EngineKey } from '#bridge/platforms.ts'
import { createDemoService } from '../../../service/app.ts'
import {
  queueMonitorJob,
  type MonitorJob,
} from '../../../service/families/monitoring/monitor-records.ts'
import { signIn } from '../../../service/testing.ts'
import { sha256 } from '../core/digest.ts'
import type { HttpFetch } from '../core/http.ts'
import { plainEncryption, temporaryFolder } from '../core/testing.ts'
import { engineFail } from '../engines/engine-failure.ts'
import { MonitorEngines } from '../engines/logins/monitor-engines.ts'
import { builtinMonitorScripts } from '../engines/scripts/monitor-scripts.ts'
import { fakeEngineWindows, sampleLogin, type FakeScript } from '../engines/testing.ts'
import type { PackBinding } from '../packs/page-pack.ts'
import { MonitorStore } from './monitor-store.ts'
import { openMonitoringArea } from './monitoring-area.ts'
import type { RunRecord } from './runs/run-record.ts'
import { recordId } from './runs/run-records.ts'

/** The source of a client that is linked to its web account. */
export const KEY_HASH = sha256('')

export type MonitoringScene = Awaited<ReturnType<typeof monitoringScene>>
export type TestHost = ReturnType<MonitoringScene['startHost']>

interface HostOptions {
  /** Acts in the engines' windows. */
  script?: FakeScript
  /** Sees "save KIND", "send NAME", "hear NAME" and the windows' steps, and may throw. */
  onStep?: (step: string) => void
  heartbeatMs?: number
  retryMs?: number
}

export function dataOf<Data>(reply: BridgeReply<Data>): Data {
  if (!reply.ok) throw new Error(`${reply.code}: ${reply.message}`)
  return reply.data
}

/** Fails one step of one engine's windows with a code. */
export function failing(at: string, engine: EngineKey, code: string): FakeScript {
  return (step, window) => step === at && window.engine === engine && engineFail(code, '引擎出错')
}

/** Holds the first window that reaches a step, until it is released. */
export function holding(at: string) {
  let release = (): void => {}
  let arrive = (): void => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  const reached = new Promise<void>((resolve) => (arrive = resolve))
  const script: FakeScript = (step) => {
    if (step !== at) return undefined
    arrive()
    return released
  }
  return { script, reached, release }
}

/**
 * The stand-in service without jobs, and a computer with five engine logins whose folder outlives its
 * hosts. Both go by one clock, which only `advance` moves.
 */
export async function monitoringScene(username: 'client' | 'agent' | 'partner' = 'client') {
  vi.setSystemTime('2026-03-04T03:00:00.000Z')
  const root = temporaryFolder()
  const service = createDemoService({ clock: () => Date.now() })
  const { store } = service
  store.monitorJobs.clear()
  store.monitorResults.clear()
  store.queryPlans.clear()
  store.ledger.length = 0
  const { token, user } = await signIn(service, username)
  const ownerId = user.id
  const disk = new MonitorStore({ root, encryption: plainEncryption })
  const savedAt = new Date().toISOString()
  await Promise.all(
    ENGINE_KEYS.map((key) =>
      disk.write(ownerId, 'engine', key, { state: sampleLogin(key), savedAt }),
    ),
  )
  const hosts: { kill: () => Promise<void>; sends: () => { engine: EngineKey }[] }[] = []
  onTestFinished(async () => {
    await Promise.all(hosts.map(({ kill }) => kill()))
    vi.useRealTimers()
  })

  function startHost({ script, onStep, heartbeatMs, retryMs }: HostOptions = {}) {
    const flags = { isDead: false, isUpdatePending: false, ticks: 0 }
    const take = (step: string): void => {
      if (!flags.isDead) onStep?.(step)
      if (flags.isDead) throw new Error('the process has ended')
    }
    const fetch: HttpFetch = async (url, init) => {
      const name = url.split('/').at(-1)
      take(`send ${name}`)
      const reply = await service.fetch(url, init)
      take(`hear ${name}`)
      if (name === 'me') flags.ticks += 1
      return reply
    }
    const encryptString = (text: string) => {
      take(`save ${(JSON.parse(text) as { kind: string }).kind}`)
      return plainEncryption.encryptString(text)
    }
    const hostStore = new ObservedStore({ root, encryption: { ...plainEncryption, encryptString } })
    const { createWindow, windows, sends } = fakeEngineWindows((step, window) => {
      take(step)
      return script?.(step, window)
    })
    const events: Record<string, unknown>[] = []
    const packStore = {
      resolveForTask: async (engine: string) => builtinMonitorScripts(engine),
      restore: async ({ platformKey }: PackBinding) => builtinMonitorScripts(platformKey),
    }
    const access = { createWindow, packStore, onDiagnostic: () => {} }
    const engines = new MonitorEngines({ ...access, store: hostStore, readySettleMs: 0 })
    const { ipc, sender, caller } = consoleWindow()
    const area = openMonitoringArea({
      store: hostStore,
      access: { ...access, engines, onDiagnostic: (event) => void events.push(event) },
      channels: {
        ipc,
        fetch,
        allowedSenders: new Set([sender.id]),
        devUrl: undefined,
        apiBase: 'http://127.0.0.1:8787',
        resolveSender: () => sender,
      },
      startAllowed: () => !flags.isUpdatePending,
      onChanged: async () => {},
      onScene: async (_context, event) => void events.push(event),
      timing: { heartbeatMs, retryMs, intervalMs: 5, turnPauseMs: 0 },
    })
    const send = { monitor: caller(MONITOR_CHANNEL), training: caller(MONITOR_TRAINING_CHANNEL) }
    const monitor = monitorFacet(send.monitor)
    const idle = () => expect.poll(area.busy, { interval: 5 }).toBe(false)
    const host = {
      area,
      flags,
      windows,
      sends,
      events,
      send,
      idle,
      monitor,
      training: monitorTrainingFacet(send.training),
      /** From this moment nothing is saved, sent or asked any more. */
      kill: async () => {
        flags.isDead = true
        area.dispose()
        await idle()
        await Promise.allSettled(hostStore.writes)
      },
      /** Starts a job from the console, and answers its run once the attempt has ended. */
      run: async (jobId: string, options?: Parameters<typeof monitor.start>[3]) => {
        dataOf(await monitor.start(token, '', jobId, options))
        await area.monitoring.active.get(ownerId)?.completion
        return dataOf(await monitor.status(token, '', jobId))
      },
      /** Has the scheduler run, until it has made some whole passes. */
      async ticks(): Promise<void> {
        await monitor.scheduleStatus(token, '')
        const wanted = flags.ticks + 4
        await expect.poll(() => flags.ticks, { interval: 5 }).toBeGreaterThan(wanted)
      },
      command(kind: string, input?: unknown, commandId: string = randomUUID()) {
        const { signal } = new AbortController()
        const context = { ownerId, token, signal, sessionSignal: signal, commandId, monitor: input }
        return area.control(kind, sender.id, context)
      },
      /** The latest commands as the heartbeat shows them, newest first. */
      commands: async () => (await area.controlHealth(sender.id, ownerId))?.commands ?? [],
    }
    hosts.push(host)
    return host
  }

  return {
    service,
    store,
    disk,
    token,
    ownerId,
    startHost,
    advance: (durationMs: number) => vi.setSystemTime(Date.now() + durationMs),
    addJob: (engines: EngineKey[] = ['deepseek', 'qwen'], changes: Partial<MonitorJob> = {}) => {
      const asked = { questionId: 'question-1', question: `问题${store.monitorJobs.size + 1}` }
      const task = store.monitorTasks.get(changes.taskId ?? 'monitor-1')!
      return queueMonitorJob(store, task, { ...asked, engines, ...changes })
    },
    record: (jobId: string) =>
      disk.read(ownerId, 'run', runFile(jobId)) as Promise<RunRecord | null>,
    /** The engines that were sent a question, by all hosts. */
    asked: () => hosts.flatMap(({ sends }) => sends().map(({ engine }) => engine)),
    /** The engines of which the service has an answer. */
    answered: () =>
      [...store.monitorResults.values()].filter(({ error }) => !error).map(({ engine }) => engine),
  }
}

export function runFile(jobId: string): string {
  return recordId({ keyHash: KEY_HASH }, jobId)
}

/** Lets the end of a host wait for its last saves, which nobody else does. */
class ObservedStore extends MonitorStore {
  readonly writes: Promise<unknown>[] = []

  override write<Value>(...record: Parameters<MonitorStore['write']>): Promise<Value> {
    const writing = super.write(...record) as Promise<Value>
    this.writes.push(writing)
    return writing
  }
}

function consoleWindow() {
  type Handler = (event: IpcMainInvokeEvent, request: unknown) => unknown
  const handlers = new Map<string, Handler>()
  const senderFrame = { url: 'vyr://app/publishing' }
  const sender = {
    id: 1,
    mainFrame: senderFrame,
    isDestroyed: () => false,
  } as unknown as WebContents
  return {
    sender,
    ipc: {
      handle: (channel: string, handler: Handler) => void handlers.set(channel, handler),
      removeHandler() {},
    },
    caller:
      (channel: string) =>
      async (request: unknown, from: object = {}) =>
        handlers.get(channel)?.({ sender, senderFrame, ...from } as IpcMainInvokeEvent, request),
  }
}
