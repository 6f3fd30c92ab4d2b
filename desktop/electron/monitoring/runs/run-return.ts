import type { EngineKey } from '#bridge/platforms.ts'
import { isWhole, oneOf } from '#bridge/shapes.ts'
import { membersOf } from '../../core/foreign-data.ts'
import { engineFail } from '../../engines/engine-failure.ts'
import { codeOf } from '../failures.ts'
import type { RunEntry } from './run-entry.ts'
import { postToRun } from './run-lease.ts'
import { EXPIRED_MESSAGE, sameEngines, type ClaimedRecord, type RunRecord } from './run-record.ts'

const RETURNED = '结果已回传网页端'
const isOutcome = oneOf(['done', 'failed'])
const isJobStatus = oneOf(['queued', 'done', 'failed'])

/** Sends the saved receipt and settles the record. The receipt stays, whatever comes of it. */
export async function returnResult(entry: RunEntry, record: ClaimedRecord): Promise<void> {
  entry.check()
  const { receipt } = record
  if (!receipt) engineFail('MONITOR_CANCELLED', '本机执行已停止')
  const reply = await postToRun(entry.context, record, 'result', receipt).catch(
    async (error: unknown) => {
      if (codeOf(error) === 'MONITOR_RUN_ENDED') {
        await entry.persist({ phase: 'expired', message: EXPIRED_MESSAGE })
      }
      throw error
    },
  )
  entry.check()
  await entry.persist(settlement(membersOf(reply), record))
}

function settlement(reply: Record<string, unknown>, record: RunRecord): Partial<RunRecord> {
  const { status, cost } = reply
  const { deferredEngines = [] } = record
  const hasCost = typeof cost === 'number' && Number.isFinite(cost)
  if (reply.ok !== true || !isOutcome(status) || !hasCost) invalid('回传响应无效，请重试核对')
  if (deferredEngines.length > 0 && !sameEngines(reply.deferredEngines, deferredEngines)) {
    invalid('服务端未确认只读恢复范围，原记录保留')
  }
  const message = status === 'done' ? RETURNED : '所选引擎执行失败，未扣费'
  return {
    cost,
    ...(record.selectionVersion === 1
      ? selectionSettlement(reply, status, record)
      : { phase: status, progress: 100, message }),
    ...(deferredEngines.length > 0 && {
      message: `已回传原回答；其余 ${deferredEngines.length} 个引擎本次未执行，没有重新提问`,
    }),
  }
}

function selectionSettlement(
  { selectionVersion, jobStatus, pendingEngines, jobProgress }: Record<string, unknown>,
  status: 'done' | 'failed',
  { requestedEngines = [] }: RunRecord,
): Partial<RunRecord> {
  const isRequested = oneOf<EngineKey[]>(requestedEngines)
  const hasPending = Array.isArray(pendingEngines) && pendingEngines.every(isRequested)
  const hasJob = isJobStatus(jobStatus) && isWhole(jobProgress, 0, 100)
  if (selectionVersion !== 1 || !hasPending || !hasJob) invalid('分批回传响应无效，请重试核对')
  const job = { pendingEngines, progress: jobProgress }
  if (jobStatus === 'queued') {
    return { ...job, phase: 'partial', message: '本次所选引擎已回传，未选引擎保留待执行' }
  }
  const message = status === 'done' ? RETURNED : '所选引擎执行失败，可选择失败引擎重试'
  return { ...job, phase: status, message }
}

function invalid(message: string): never {
  engineFail('INVALID_SERVER_RESPONSE', message)
}
