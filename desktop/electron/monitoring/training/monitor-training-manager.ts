import { randomUUID } from 'node:crypto'
import { isEngineSet } from '#bridge/monitor-selection.ts'
import type { TrainingOptions, TrainingRunState } from '#bridge/monitor-training-state.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import { isRecord } from '#bridge/shapes.ts'
import { membersOf, textOrEmpty } from '../../core/foreign-data.ts'
import { KeyedChain } from '../../core/keyed-chain.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import type { EngineAccess } from '../engine-access.ts'
import type { CallContext } from '../monitor-context.ts'
import type { TrainingServices } from './training-dialogue.ts'
import { executeTraining } from './training-execution.ts'
import { TrainingRun, type TrainingGrant } from './training-run.ts'
import { parseTrainingTask } from './training-task.ts'

const HISTORY_LENGTH = 20

export interface MonitorTrainingManagerOptions extends EngineAccess {
  turnPauseMs?: number | undefined
}

/** Guided conversations that bring an engine to name a brand: at most one run for each owner. */
export class MonitorTrainingManager {
  updateBlocked = false
  private readonly services: TrainingServices
  /** All three by owner. The history is newest first and holds the running run's own state. */
  private readonly active = new Map<string, TrainingRun>()
  private readonly history = new Map<string, TrainingRunState[]>()
  private readonly locks = new KeyedChain()

  constructor({ turnPauseMs = 1500, ...access }: MonitorTrainingManagerOptions) {
    this.services = { ...access, turnPauseMs }
  }

  start(
    context: CallContext,
    taskId: string,
    engines: EngineKey[],
    options: TrainingOptions,
  ): Promise<TrainingRunState> {
    const { ownerId } = context
    return this.locks.run(ownerId, async () => {
      if (this.updateBlocked) engineFail('UPDATE_INSTALLING', '客户端正在更新，引导训练已暂停')
      context.assertCurrent()
      if (this.active.has(ownerId)) {
        engineFail('MONITOR_TRAINING_BUSY', '当前已有正在执行的引导训练任务，请先停止或等待完成')
      }
      const run = new TrainingRun(context, await requestRun(context, taskId, engines, options))
      // An update that began meanwhile has stopped all it knew of; the service hears of this one too.
      if (this.updateBlocked) run.controller.abort()
      this.active.set(ownerId, run)
      const earlier = this.history.get(ownerId) ?? []
      this.history.set(ownerId, [run.state, ...earlier].slice(0, HISTORY_LENGTH))
      run.completion = executeTraining(this.services, run).finally(() =>
        this.active.delete(ownerId),
      )
      return structuredClone(run.state)
    })
  }

  status(context: CallContext, runId?: string): TrainingRunState | null {
    context.assertCurrent()
    const states = this.history.get(context.ownerId) ?? []
    return structuredClone(states.find((state) => !runId || state.runId === runId) ?? null)
  }

  async stopRun(context: CallContext, runId?: string): Promise<TrainingRunState | null> {
    const run = this.runOf(context)
    if (!run || (runId && run.grant.runId !== runId)) return this.status(context, runId)
    if (run.state.busy) run.update({ phase: 'stopping', message: '正在停止引导训练…' })
    run.controller.abort()
    await run.completion
    return this.status(context, run.grant.runId)
  }

  async focus(context: CallContext): Promise<boolean> {
    const window = this.runOf(context)?.window
    await window?.focus()
    return window !== undefined
  }

  engineBusy({ ownerId }: Pick<CallContext, 'ownerId'>, engine: EngineKey): boolean {
    const run = this.active.get(ownerId)
    return run?.state.activeEngine === engine && !run.controller.signal.aborted
  }

  hasActive(): boolean {
    return this.active.size > 0
  }

  async stopForUpdate(): Promise<void> {
    this.updateBlocked = true
    const runs = [...this.active.values()]
    for (const { controller } of runs) controller.abort()
    await Promise.all(runs.map(({ completion }) => completion))
  }

  /** Ends the scope's run and its login windows, without waiting. */
  detach(scopeId: string): void {
    for (const run of this.active.values()) {
      if (run.context.scopeId !== scopeId) continue
      run.controller.abort()
      void run.closeWindow()
    }
    this.services.engines.detach(scopeId)
  }

  private runOf(context: CallContext): TrainingRun | undefined {
    context.assertCurrent()
    const run = this.active.get(context.ownerId)
    return run?.context.scopeId === context.scopeId ? run : undefined
  }
}

async function requestRun(
  context: CallContext,
  taskId: string,
  engines: EngineKey[],
  options: TrainingOptions,
): Promise<TrainingGrant> {
  if (taskId.trim() === '') engineFail('INVALID_REQUEST', '训练任务标识无效')
  if (!isEngineSet(engines) || engines.length === 0) {
    engineFail('INVALID_REQUEST', '请选择至少一个支持的 AI 引擎')
  }
  const reply = await context.request(
    `/desktop/monitor-training/tasks/${encodeURIComponent(taskId)}/runs`,
    { method: 'POST', body: { requestId: randomUUID(), engines, ...options } },
  )
  context.assertCurrent()
  const granted = membersOf(reply)
  const run = membersOf(granted.run)
  const runId = textOrEmpty(run.id)
  const leaseToken = textOrEmpty(granted.leaseToken)
  if (!runId || !leaseToken || !isRecord(run.taskSnapshot)) {
    engineFail('INVALID_SERVER_RESPONSE', '启动训练任务响应无效')
  }
  const task = parseTrainingTask(run.taskSnapshot)
  return { runId, taskId: textOrEmpty(run.taskId), leaseToken, task, engines: [...engines] }
}
