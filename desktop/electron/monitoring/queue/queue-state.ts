import type { MonitorJob } from '#bridge/monitor-snapshots.ts'
import { isRecord } from '#bridge/shapes.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import { loadJobs, type MonitorContext } from '../monitor-context.ts'
import type { MonitorStore } from '../monitor-store.ts'
import { idsOf, parseBatchRecord, STOPPED_MESSAGE, type BatchRecord } from './batch-record.ts'

/** One owner's batch, bound to one login scope and one monitor source. */
export class QueueState {
  /** Of the call that made the state. The batch always executes with it. */
  readonly context: MonitorContext
  /** The load of the record. One that failed fails every call, so the file is never overwritten. */
  readonly ready: Promise<void>
  record: BatchRecord | undefined
  detached = false
  /** Why the service ended the scope's work, where it said so. */
  refusal: unknown
  /** Rises with every start, stop and detach; work of an older one ends at its next step. */
  revision = 0
  starting = false
  stopping = false
  /** Stops that are still marking the batch's runs. */
  pendingStops = 0
  flight: Promise<void> | undefined
  nextRecoveryAt = 0
  private readonly store: MonitorStore

  constructor(store: MonitorStore, context: MonitorContext) {
    this.store = store
    this.context = context
    this.ready = this.load()
  }

  get isWorking(): boolean {
    return this.starting || this.flight !== undefined
  }

  get isBusy(): boolean {
    return this.isWorking || this.stopping || this.pendingStops > 0
  }

  valid(): void {
    this.context.assertCurrent()
    if (this.detached) engineFail('SESSION_CHANGED', '监控队列的登录已结束')
  }

  running(revision: number): void {
    this.valid()
    if (revision !== this.revision || this.record?.phase !== 'running') {
      engineFail('MONITOR_QUEUE_STOPPED', STOPPED_MESSAGE)
    }
  }

  async persist(changes: Partial<BatchRecord> = {}): Promise<void> {
    const { record, context } = this
    if (!record) return
    Object.assign(record, changes, { updatedAt: new Date().toISOString() })
    await this.store.write(context.ownerId, 'queue', context.keyHash, record)
  }

  async archive(): Promise<void> {
    const { record, context } = this
    if (!record) return
    await this.store.write(
      context.ownerId,
      'queue',
      `${context.keyHash}:batch:${record.id}`,
      record,
    )
  }

  /** A batch may run for hours: before every job the service says who is signed in and what waits. */
  async refresh(): Promise<MonitorJob[]> {
    const { context } = this
    const user = await context.request('/auth/me')
    this.valid()
    if (!isRecord(user) || user.id !== context.ownerId || user.role !== 'client') {
      engineFail('SESSION_CHANGED', '客户端身份已变化，队列已停止')
    }
    const invalid = '监控任务列表无效'
    const jobs = await loadJobs(context, invalid)
    this.valid()
    return idsOf(jobs) ? jobs : engineFail('INVALID_SERVER_RESPONSE', invalid)
  }

  private async load(): Promise<void> {
    const { ownerId, keyHash } = this.context
    const stored = await this.store.read(ownerId, 'queue', keyHash)
    this.valid()
    if (stored === null) return
    this.record = parseBatchRecord(stored, keyHash)
    const { phase, autoRecovery, manualPaused } = this.record
    if (phase !== 'running') return
    // Its execution ended with the process.
    const message =
      autoRecovery === 1 && !manualPaused
        ? '上次队列已中断，等待自动恢复原进度'
        : '上次队列已中断，点击继续队列恢复'
    await this.persist({ phase: 'paused', message })
  }
}
