import type { TrainingRunState } from '#bridge/monitor-training-state.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import type { MonitorEngineWindow } from '../../engines/window/engine-window-types.ts'
import { closeWindow } from '../engine-access.ts'
import { codeOf } from '../failures.ts'
import type { CallContext } from '../monitor-context.ts'
import type { TrainingTask } from './training-task.ts'

export const STOPPED_MESSAGE = '引导训练已停止'

/** What the service has granted. Of this only the ids reach the console. */
export interface TrainingGrant {
  runId: string
  taskId: string
  leaseToken: string
  task: TrainingTask
  engines: EngineKey[]
}

/** One training run. It lives in memory only; after a restart only the service knows it. */
export class TrainingRun {
  readonly context: CallContext
  readonly grant: TrainingGrant
  readonly controller = new AbortController()
  readonly state: TrainingRunState
  window: MonitorEngineWindow | undefined
  /** Settles, and never fails, when the run has ended. */
  completion: Promise<void> = Promise.resolve()

  constructor(context: CallContext, grant: TrainingGrant) {
    this.context = context
    this.grant = grant
    this.state = {
      runId: grant.runId,
      taskId: grant.taskId,
      phase: 'running',
      busy: true,
      canFocus: false,
      activeEngine: '',
      currentTurn: 0,
      maxTurns: grant.task.maxTurns,
      progress: 0,
      message: '训练任务已开始，准备打开 AI 引擎',
      creditCost: 0,
      engineResults: [],
      updatedAt: new Date().toISOString(),
      error: '',
    }
  }

  update(changes: Partial<TrainingRunState> = {}): void {
    Object.assign(this.state, changes, { updatedAt: new Date().toISOString() })
  }

  check(): void {
    this.context.assertCurrent()
    if (this.controller.signal.aborted) engineFail('MONITOR_CANCELLED', STOPPED_MESSAGE)
  }

  /** Waits, and goes on only if nobody has stopped the run meanwhile. */
  async step<Value>(work: Promise<Value>): Promise<Value> {
    const value = await work
    this.check()
    return value
  }

  isStoppedBy(error: unknown): boolean {
    return this.controller.signal.aborted || codeOf(error) === 'MONITOR_CANCELLED'
  }

  post(subject: 'next-question' | 'progress' | 'complete' | 'cancel', fields: object) {
    const { runId, leaseToken } = this.grant
    const path = `/desktop/monitor-training/runs/${encodeURIComponent(runId)}/${subject}`
    return this.context.request(path, { method: 'POST', body: { leaseToken, ...fields } })
  }

  /** A report that gets lost is made up for by the next; only the end of the run is news. */
  async syncProgress(): Promise<void> {
    this.update()
    const { progress, engineResults } = this.state
    await this.post('progress', { progress, engineResults }).catch((error: unknown) => {
      if (codeOf(error) === 'MONITOR_TRAINING_RUN_ENDED') throw error
    })
  }

  closeWindow(): Promise<void> {
    this.update({ canFocus: false })
    return closeWindow(this)
  }
}
