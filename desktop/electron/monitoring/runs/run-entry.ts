import { engineFail } from '../../engines/engine-failure.ts'
import type { SceneRecoveryProof } from '../../engines/proofs/scene-proof.ts'
import type { MonitorEngineWindow } from '../../engines/window/engine-window-types.ts'
import type { EngineAccess } from '../engine-access.ts'
import type { MonitorContext } from '../monitor-context.ts'
import type { MonitorHumanWait } from './monitor-human-wait.ts'
import type { RunRecord } from './run-record.ts'
import type { RunRecords } from './run-records.ts'

/** What the steps of a run work with. */
export interface RunServices extends EngineAccess {
  records: RunRecords
  human: MonitorHumanWait
  /** How often the lease is renewed. */
  heartbeatMs: number
  /** Between two tries of an engine whose page didn't come. */
  retryMs: number
}

/** The context of a start, with what limits it. */
export interface StartContext extends MonitorContext {
  assertStartAllowed?: () => void
  automaticRecovery?: true
  /** May only send a saved receipt. */
  returnOnly?: true
  /** May only read conversations again; sends no question. */
  readOnlyRecovery?: true
  sceneRecovery?: SceneRecoveryProof
}

/** One attempt at a run: its record in memory, its window and the means to end it. */
export class RunEntry {
  readonly services: RunServices
  readonly context: StartContext
  readonly record: RunRecord
  window: MonitorEngineWindow | undefined
  /** Settles, and never fails, once the attempt has let go of everything. */
  completion: Promise<void> = Promise.resolve()
  private readonly controller = new AbortController()
  private fault: Error | undefined

  constructor(services: RunServices, context: StartContext, record: RunRecord) {
    this.services = services
    this.context = context
    this.record = record
  }

  get signal(): AbortSignal {
    return this.controller.signal
  }

  /** Destroys the window at once; the attempt ends at its next `check`, with the fault if given. */
  abort(fault?: Error): void {
    if (this.signal.aborted) return
    this.fault = fault
    this.controller.abort()
  }

  check(): void {
    this.context.assertCurrent()
    if (this.fault) throw this.fault
    if (this.signal.aborted) engineFail('MONITOR_CANCELLED', '本机执行已停止')
  }

  persist(changes: Partial<RunRecord> = {}): Promise<void> {
    return this.services.records.persist(this.context, Object.assign(this.record, changes))
  }

  /** Saves, and goes on only if nobody has stopped the attempt meanwhile. */
  async commit(changes: Partial<RunRecord> = {}): Promise<void> {
    await this.persist(changes)
    this.check()
  }

  /** Waits under the same condition. */
  async step<Value>(work: Promise<Value>): Promise<Value> {
    const value = await work
    this.check()
    return value
  }

  /** The same, but doesn't keep a stop waiting: for work that changes nothing about the run. */
  async unlessStopped<Value>(work: Promise<Value>): Promise<Value> {
    this.check()
    const ended = new AbortController()
    const stopped = new Promise<void>((resolve) => {
      this.signal.addEventListener('abort', () => resolve(), { signal: ended.signal })
    })
    await Promise.race([work, stopped]).finally(() => ended.abort())
    this.check()
    return work
  }

  isOf({ scopeId, keyHash }: MonitorContext, jobId: string): boolean {
    const { context, record } = this
    return context.scopeId === scopeId && context.keyHash === keyHash && record.jobId === jobId
  }
}
