import type { MonitorRunSnapshot } from '#bridge/monitor-snapshots.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import { KeyedChain } from '../../core/keyed-chain.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import type { MonitorEngineWindow } from '../../engines/window/engine-window-types.ts'
import { closeWindow, type EngineAccess } from '../engine-access.ts'
import type { CallContext, MonitorContext } from '../monitor-context.ts'
import type { MonitorStore } from '../monitor-store.ts'
import { MonitorEvidenceRefresh } from '../recovery/monitor-evidence-refresh.ts'
import { MonitorHumanWait, type HeldWindow } from './monitor-human-wait.ts'
import { admitRun } from './run-admission.ts'
import { cancelIdleRun, releaseReceipt } from './run-cancellation.ts'
import { diagnose } from './run-diagnostics.ts'
import { RunEntry, type RunServices, type StartContext } from './run-entry.ts'
import { attemptRun } from './run-execution.ts'
import { isSettled, publicRun, type RunRecord } from './run-record.ts'
import { RunRecords } from './run-records.ts'

export interface MonitorManagerOptions extends EngineAccess {
  store: MonitorStore
  heartbeatMs?: number
  retryMs?: number
}

/** Turns the service's jobs into runs on this computer, one at a time for each owner. */
export class MonitorManager {
  /** By owner. */
  readonly active = new Map<string, RunEntry>()
  readonly records: RunRecords
  readonly human = new MonitorHumanWait((row) => this.reportFailedRequest(row))
  readonly evidence: MonitorEvidenceRefresh
  updateBlocked = false
  /** Stays until the host restarts: nobody knows what the record lacks. */
  updateSaveFailed = false
  private readonly services: RunServices
  /** Starts, stops and evidence refreshes of one owner take turns. Executions run outside. */
  private readonly locks = new KeyedChain()

  constructor({ store, heartbeatMs = 15_000, retryMs = 10_000, ...access }: MonitorManagerOptions) {
    this.records = new RunRecords(store, () => (this.updateSaveFailed ||= this.updateBlocked))
    this.services = { ...access, records: this.records, human: this.human, heartbeatMs, retryMs }
    this.evidence = new MonitorEvidenceRefresh(this.services, {
      serial: (ownerId, work) => this.locks.run(ownerId, work),
      hasActive: (ownerId) => this.hasActive(ownerId),
      isBlocked: () => this.updateBlocked,
    })
  }

  /** Answers as soon as the run is saved and under way. `options` is a selection of engines. */
  start(context: StartContext, jobId: string, options?: unknown): Promise<MonitorRunSnapshot> {
    return this.locks.run(context.ownerId, async () => {
      this.assertMayStart(context)
      const running = this.active.get(context.ownerId)
      if (running?.isOf(context, jobId)) return describe(running)
      if (running) engineFail('MONITOR_BUSY', '请先完成或停止当前提问词任务')
      const record = await admitRun(this.services, context, jobId, options)
      if (isSettled(record)) return publicRun(record)
      this.assertMayStart(context)
      await this.launch(new RunEntry(this.services, context, record))
      return publicRun(record, { busy: true })
    })
  }

  async status(context: MonitorContext, jobId: string): Promise<MonitorRunSnapshot | null> {
    context.assertCurrent()
    const running = this.entryOf(context, jobId)
    if (running) return describe(running)
    const record = await this.records.read(context, jobId)
    if (!record) return null
    const canFocus = this.human.rows(context).some((row) => row.jobId === jobId)
    const message = this.human.message(context, jobId) ?? record.message
    return publicRun({ ...record, message }, { canFocus })
  }

  /** Starts, and answers how the attempt has ended. */
  async run(
    context: StartContext,
    jobId: string,
    options?: unknown,
  ): Promise<MonitorRunSnapshot | null> {
    await this.start(context, jobId, options)
    await this.entryOf(context, jobId)?.completion
    return this.status(context, jobId)
  }

  async focus(context: MonitorContext, jobId: string): Promise<MonitorRunSnapshot | null> {
    const isShown = await this.human.focus(context, { jobId })
    if (!isShown) await this.entryOf(context, jobId)?.window?.focus()
    return this.status(context, jobId)
  }

  cancel(
    context: MonitorContext,
    jobId: string,
    { force = false } = {},
  ): Promise<MonitorRunSnapshot | null> {
    return this.locks.run(context.ownerId, async () => {
      context.assertCurrent()
      const running = this.active.get(context.ownerId)
      if (running) {
        if (!running.isOf(context, jobId)) engineFail('MONITOR_BUSY', '其他提问词正在执行')
        releaseReceipt(running.record, force)
        // The asking ends even if the wish to stop can't be saved.
        await running.persist({ phase: 'cancel-intent' }).finally(() => running.abort())
        await running.completion
      }
      this.human.close(context.scopeId, jobId)
      const record = await this.records.read(context, jobId)
      if (record && !isSettled(record)) {
        releaseReceipt(record, force)
        await cancelIdleRun(new RunEntry(this.services, context, record))
      }
      return record && publicRun(record)
    })
  }

  /**
   * Changes an unsettled record from outside its run. It takes its turn with the starts: a copy that
   * was read before one and written after it would erase send intents.
   */
  amend(
    context: MonitorContext,
    jobId: string,
    changes: Pick<RunRecord, 'autoPaused' | 'autoRecovery'>,
  ): Promise<void> {
    return this.locks.run(context.ownerId, async () => {
      const running = this.active.get(context.ownerId)?.record
      const isRunning = running?.jobId === jobId && running.keyHash === context.keyHash
      const record = isRunning ? running : await this.records.read(context, jobId)
      if (record && !isSettled(record)) {
        await this.records.persist(context, Object.assign(record, changes))
      }
    })
  }

  hasActive(ownerId: string): boolean {
    return this.active.has(ownerId) || this.evidence.active.has(ownerId)
  }

  engineBusy(
    { ownerId, scopeId }: Pick<CallContext, 'ownerId' | 'scopeId'>,
    engine: EngineKey,
  ): boolean {
    const run = this.active.get(ownerId)
    const refresh = this.evidence.active.get(ownerId)
    return (
      [...this.human.entries].some((row) => row.scopeId === scopeId && row.engine === engine) ||
      (run?.record.engine === engine && !run.signal.aborted) ||
      (refresh?.engine === engine && !refresh.controller.signal.aborted)
    )
  }

  /** The windows of these engines that this login has open for its runs. */
  captureSources(
    context: MonitorContext,
    wanted: readonly EngineKey[],
  ): { window: MonitorEngineWindow }[] {
    context.assertCurrent()
    const run = this.active.get(context.ownerId)
    const refresh = this.evidence.active.get(context.ownerId)
    const sources = [
      ...(run?.context.scopeId === context.scopeId
        ? [{ engine: run.record.engine, window: run.window }]
        : []),
      ...(refresh?.context.scopeId === context.scopeId ? [refresh] : []),
      ...this.human.rows(context),
    ]
    return sources.flatMap(({ engine, window }) =>
      window && engine && wanted.includes(engine) ? { window } : [],
    )
  }

  /** Ends the scope's work without waiting. Its runs can be resumed. */
  stop(scopeId: string): void {
    this.human.close(scopeId)
    this.evidence.stop(scopeId)
    for (const entry of this.active.values()) {
      if (entry.context.scopeId !== scopeId) continue
      entry.abort()
      void closeWindow(entry)
    }
  }

  detach(scopeId: string): void {
    this.stop(scopeId)
    this.services.engines.detach(scopeId)
  }

  busy(): boolean {
    return this.active.size > 0 || this.locks.busy()
  }

  async stopForUpdate(): Promise<void> {
    this.updateBlocked = true
    const entries = [...this.active.values()]
    for (const entry of entries) entry.abort()
    await Promise.all(entries.map(({ completion }) => completion))
  }

  dispose(): void {
    const work = [...this.active.values(), ...this.evidence.active.values()]
    const holders = [...work.map(({ context }) => context), ...this.human.entries]
    for (const { scopeId } of holders) this.detach(scopeId)
    this.services.engines.dispose()
  }

  private assertMayStart(context: StartContext): void {
    if (this.updateBlocked) engineFail('UPDATE_INSTALLING', '客户端正在更新，监测已暂停')
    context.assertCurrent()
    context.assertStartAllowed?.()
  }

  private async launch(entry: RunEntry): Promise<void> {
    const { ownerId } = entry.context
    const leave = () => void this.active.delete(ownerId)
    this.active.set(ownerId, entry)
    try {
      await entry.commit()
    } catch (error) {
      leave()
      throw error
    }
    entry.completion = attemptRun(entry).finally(leave)
  }

  private entryOf(context: MonitorContext, jobId: string): RunEntry | undefined {
    const entry = this.active.get(context.ownerId)
    return entry?.isOf(context, jobId) ? entry : undefined
  }

  private async reportFailedRequest(row: HeldWindow): Promise<void> {
    const failure = await row.window.diagnose('ENGINE_RESPONSE_FAILED')
    if (!this.human.entries.has(row)) return
    const subject = { jobId: row.jobId, engine: row.engine, run: { id: row.runId } }
    diagnose(this.services.onDiagnostic, failure, 'verification-wait', subject)
  }
}

function describe({ record, window }: RunEntry): MonitorRunSnapshot {
  return publicRun(record, { busy: true, canFocus: window !== undefined })
}
