import { oneOf } from '#bridge/shapes.ts'
import type { CredentialRecord } from '../../../accounts/vault/credential-record.ts'
import { publishFail } from '../../publishing-error.ts'
import type { HeldTask } from '../held-task.ts'
import type { TaskOperation } from '../task-operation.ts'
import {
  findTaskRow,
  hasNamesake,
  isAccountActive,
  isManualReviewing,
  isSettledByHand,
  matchesClaim,
  type TaskRow,
} from '../task-row.ts'

export interface RecheckBasis {
  row: TaskRow
  credential: CredentialRecord
}

const hasEnded = oneOf(['published', 'uncertain', 'failed'])

/** Makes sure that a recheck ends with the task, the account and the login that it began with. */
export class RecheckGuard {
  private readonly operation: TaskOperation
  private first: RecheckBasis | undefined

  constructor(operation: TaskOperation) {
    this.operation = operation
  }

  assertRunning(): void {
    this.operation.context.assertCurrent()
    if (this.operation.signal.aborted) publishFail('EXECUTION_STOPPED', '已停止结果核验')
  }

  /** Answers the row as it was at the first check, and the login with its present cookies. */
  async verify(held: HeldTask): Promise<RecheckBasis> {
    const { context, taskId } = this.operation
    this.assertRunning()
    const row = await findTaskRow(context, taskId)
    this.assertRunning()
    if (!row || !matchesClaim(row, held.claim) || !this.isOpen(row) || this.hasMoved(row)) {
      publishFail('PUBLISH_STATE_CONFLICT', '任务已另行处理，结果核验停止，未覆盖现有记录')
    }
    const credential = await held.readingCredential()
    this.assertRunning()
    const isOwn = credential.accountId === row.accountId
    const isBound = await isAccountActive(context, isOwn ? row : credential)
    this.assertRunning()
    const isMistakable = !isOwn && !this.first && (await hasNamesake(context, row, credential))
    this.assertRunning()
    if (!isBound || isMistakable)
      publishFail('CREDENTIAL_CHANGED', '平台账号绑定已变化，未继续核验')
    this.first ??= { row, credential }
    if (credential.savedAt !== this.first.credential.savedAt) {
      publishFail('CREDENTIAL_CHANGED', '核验期间账号授权已变化，请重新发起只读核验；不会重新投稿')
    }
    return { row: this.first.row, credential }
  }

  private isOpen(row: TaskRow): boolean {
    if (!hasEnded(row.status)) return false
    if (row.status === 'published' || !isSettledByHand(row)) return true
    return isManualReviewing(row, this.operation.context.ownerId)
  }

  private hasMoved({ updatedAt, status, publishedUrl }: TaskRow): boolean {
    if (!this.first) return false
    const { row } = this.first
    return updatedAt !== row.updatedAt || status !== row.status || publishedUrl !== row.publishedUrl
  }
}
