import type { EngineKey } from '#bridge/platforms.ts'
import { membersOf } from '../../core/foreign-data.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import {
  completedAnswerProof,
  type CompletedAnswerProof,
} from '../../engines/proofs/completed-proof.ts'
import type { MonitorEngineWindow } from '../../engines/window/engine-window-types.ts'
import { sha256 } from '../../core/digest.ts'
import { closeWindow } from '../engine-access.ts'
import { tell } from '../failures.ts'
import { findJob, type MonitorContext } from '../monitor-context.ts'
import { diagnose } from '../runs/run-diagnostics.ts'
import type { RunServices } from '../runs/run-entry.ts'
import { isClaimed, postToRun } from '../runs/run-lease.ts'
import { findAnswer, type ClaimedRecord } from '../runs/run-record.ts'

const READ_LIMIT_MS = 60_000

export interface EvidenceInput {
  jobId: string
  runId: string
  engines: EngineKey[]
}

interface Refresh {
  context: MonitorContext
  jobId: string
  controller: AbortController
  engine: EngineKey | ''
  window: MonitorEngineWindow | undefined
}

/** How a refresh takes its turn with the owner's runs. */
interface Turns {
  serial: (ownerId: string, work: () => Promise<void>) => Promise<void>
  hasActive: (ownerId: string) => boolean
  isBlocked: () => boolean
}

/**
 * Collects sources and process of accepted answers again. It only reads, and never replaces an answer:
 * one that reads differently now is refused.
 */
export class MonitorEvidenceRefresh {
  /** By owner. */
  readonly active = new Map<string, Refresh>()
  private readonly services: RunServices
  private readonly turns: Turns

  constructor(services: RunServices, turns: Turns) {
    this.services = services
    this.turns = turns
  }

  /** The completed run, if every engine of the input can be read again. Changes nothing. */
  async record(
    context: MonitorContext,
    { jobId, runId, engines }: EvidenceInput,
  ): Promise<ClaimedRecord> {
    const { records } = this.services
    const current = await records.read(context, jobId)
    const record =
      current?.run?.id === runId ? current : await records.readArchived(context, jobId, runId)
    const isDone = isClaimed(record) && record.run.evidenceVersion === 1 && record.phase === 'done'
    if (!isDone || !findJob(context, jobId)) {
      engineFail('MONITOR_RECOVERY_REQUIRED', '缺少本机原成功记录，未新建查询')
    }
    for (const engine of engines) proofOf(record, engine)
    return record
  }

  run(context: MonitorContext, input: EvidenceInput): Promise<void> {
    const { ownerId } = context
    return this.turns.serial(ownerId, async () => {
      if (this.turns.isBlocked()) engineFail('UPDATE_INSTALLING', '客户端正在更新')
      if (this.turns.hasActive(ownerId)) engineFail('MONITOR_BUSY', '监控正在执行')
      const record = await this.record(context, input)
      const refresh: Refresh = {
        context,
        jobId: input.jobId,
        controller: new AbortController(),
        engine: '',
        window: undefined,
      }
      this.active.set(ownerId, refresh)
      try {
        for (const engine of input.engines) await this.refreshEngine(refresh, record, engine)
      } finally {
        this.active.delete(ownerId)
      }
    })
  }

  stop(scopeId: string): void {
    for (const refresh of this.active.values()) {
      if (refresh.context.scopeId !== scopeId) continue
      refresh.controller.abort()
      void closeWindow(refresh)
    }
  }

  private async refreshEngine(
    refresh: Refresh,
    record: ClaimedRecord,
    engine: EngineKey,
  ): Promise<void> {
    const { engines, packStore, createWindow, onDiagnostic } = this.services
    this.check(refresh)
    refresh.engine = engine
    const login = await engines.store.read(refresh.context.ownerId, 'engine', engine)
    this.check(refresh)
    if (!login) engineFail('ENGINE_LOGIN_REQUIRED', '本机尚未登录该引擎')
    const scripts = await packStore.resolveForTask(engine)
    this.check(refresh)
    try {
      const proof = proofOf(record, engine)
      const window = await createWindow({
        engine,
        ownerId: refresh.context.ownerId,
        seed: login.state,
        recovery: { url: proof.url },
        scripts,
        show: false,
        signal: refresh.controller.signal,
        diagnosticContext: { jobId: record.jobId, runId: record.run.id },
      })
      refresh.window = window
      this.check(refresh)
      await this.postEvidence(refresh, window, record, proof)
      // The evidence stands, whether or not its scene can be added.
      await this.reportScene(refresh, window).catch(() => {})
    } catch (error) {
      diagnose(onDiagnostic, error, 'evidence', { ...record, engine })
      throw error
    } finally {
      await closeWindow(refresh)
    }
  }

  private async postEvidence(
    refresh: Refresh,
    window: MonitorEngineWindow,
    record: ClaimedRecord,
    completed: CompletedAnswerProof,
  ): Promise<void> {
    const { observation } = await window.recover(record.job.question, {
      completed,
      signal: refresh.controller.signal,
      brandName: record.job.brandName ?? '',
      timeoutMs: READ_LIMIT_MS,
    })
    this.check(refresh)
    const { engine, answerHash: baseAnswerSha256, url } = completed
    if (sha256(observation.answer) !== baseAnswerSha256 || observation.engineUrl !== url) {
      engineFail('MONITOR_EVIDENCE_CONFLICT', '原回答已变化，未覆盖成功结果')
    }
    const evidence = { baseAnswerSha256, observation }
    const reply = await postToRun(refresh.context, record, 'evidence', evidence)
    this.check(refresh)
    const { ok, runId, engine: confirmed } = membersOf(reply)
    if (ok !== true || runId !== record.run.id || confirmed !== engine) {
      engineFail('INVALID_SERVER_RESPONSE', '补采回执无效')
    }
  }

  private async reportScene(refresh: Refresh, window: MonitorEngineWindow): Promise<void> {
    const { diagnostic } = await window.diagnose('MONITOR_SCENE_REQUESTED')
    this.check(refresh)
    tell(this.services.onDiagnostic, {
      code: 'MONITOR_SCENE_SNAPSHOT',
      stage: 'evidence',
      details: { ...diagnostic, observation: true },
    })
  }

  private check({ context, controller }: Refresh): void {
    context.assertCurrent()
    if (controller.signal.aborted || this.turns.isBlocked()) {
      engineFail('MONITOR_CANCELLED', '补采已停止，原结果保留')
    }
  }
}

function proofOf(record: ClaimedRecord, engine: EngineKey): CompletedAnswerProof {
  const answer = findAnswer(record, engine)
  if (!answer) engineFail('MONITOR_RECOVERY_REQUIRED', '只允许补采本机原成功引擎')
  return completedAnswerProof(engine, record.job.question, answer)
}
