import { isRecord } from '#bridge/shapes.ts'
import { nativeId } from '../../engines/catalogue/engine-catalogue.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import {
  sceneRecoveryProof,
  validateSceneRecoveryProof,
  type SceneRecoveryProof,
} from '../../engines/proofs/scene-proof.ts'
import { findJob, type MonitorContext } from '../monitor-context.ts'
import { findAnswer, isSettled } from '../runs/run-record.ts'
import type { RunRecords } from '../runs/run-records.ts'

/** Finds the conversation of a failed engine by a scene that the service holds of it. */
export async function sceneRecovery(
  records: RunRecords,
  context: MonitorContext,
  jobId: string,
  sceneId: string,
): Promise<SceneRecoveryProof> {
  const record = await records.read(context, jobId)
  if (!record || record.phase === 'expired' || record.phase === 'cancelled') {
    refuse('原执行不可核验')
  }
  const job = findJob(context, jobId)
  if (!isSettled(record)) {
    const adopted = record.sceneRecovery
    if (adopted?.sceneId !== sceneId) refuse('请等待原执行结束再核验现场')
    return validateSceneRecoveryProof(adopted.engine, (record.job ?? job)?.question ?? '', adopted)
  }

  const log = await context.request(`/error-logs/${encodeURIComponent(sceneId)}`)
  const runId = runOfScene(log)
  let failed = record
  if (nativeId(runId) && runId !== record.run?.id) {
    const archived = await records.readArchived(context, jobId, runId)
    if (!archived || !isSettled(archived) || archived.phase === 'cancelled') {
      refuse('缺少本机原失败轮次，未重新提问')
    }
    failed = archived
  }
  const proof = sceneRecoveryProof(context.ownerId, failed, sceneId, log)
  if (job?.completedEngines?.includes(proof.engine) || findAnswer(record, proof.engine)) {
    refuse('该引擎结果已成功回传，无需再次恢复')
  }
  return proof
}

function runOfScene(log: unknown): unknown {
  try {
    const content: unknown = JSON.parse(String(isRecord(log) && log.logContent))
    return isRecord(content) && isRecord(content.event) ? content.event.runId : undefined
  } catch {
    return undefined
  }
}

function refuse(message: string): never {
  engineFail('MONITOR_RECOVERY_REQUIRED', message)
}
