import { isPublishId } from '#bridge/identifiers.ts'
import { oneOf } from '#bridge/shapes.ts'
import { platformCookies } from '../../../accounts/login-rules/login-recognition.ts'
import type { CredentialRecord } from '../../../accounts/vault/credential-record.ts'
import { publishingFailureCode } from '../../../diagnostics/events/failure-code.ts'
import type { ReceiptCheckpoint } from '../../journal/journal-record.ts'
import type { PublishingContext } from '../../publishing-context.ts'
import { publishFail } from '../../publishing-error.ts'
import { diagnose, failureCodeOf, watchForStalls } from '../failure-diagnostics.ts'
import { HeldTask } from '../held-task.ts'
import type { ManagerCore } from '../manager-core.ts'
import { TaskOperation } from '../task-operation.ts'
import { findTaskRow, isAccountActive, matchesClaim } from '../task-row.ts'
import { sceneRegistration, taskPageScripts, withRuntimeContext } from '../task-scripts.ts'
import { isRecoverable } from '../task-snapshot.ts'
import { syncReceipt } from './receipt-delivery.ts'
import { parseReceipt } from './receipt-rule.ts'

const STALL_MS = 30_000

const blocksRecovery = oneOf(['RECEIPT_RECOVERY_TASK_CHANGED', 'CREDENTIAL_CHANGED'])

/** Has the adapter read the one post that the attempt's checkpoint names, and delivers its receipt. */
export async function recoverReceipt(
  core: ManagerCore,
  context: PublishingContext,
  taskId: string,
): Promise<HeldTask> {
  core.assertNotUpdating('客户端正在更新，核验已暂停')
  if (!isPublishId(taskId)) publishFail('INVALID_REQUEST', '发布任务标识无效')
  context.assertCurrent()
  if (core.operationOf(context, taskId)) {
    publishFail('REVIEW_IN_USE', '本机正在处理此任务，请等待或先停止操作')
  }
  const operation = new TaskOperation(context, taskId, 'receipt-recovery')
  operation.stage = 'verifying'
  core.active.set(operation.key, operation)
  return core.serial(context, taskId, () =>
    recover(core, operation).finally(() => core.forget(operation)),
  )
}

async function recover(core: ManagerCore, operation: TaskOperation): Promise<HeldTask> {
  const { context, taskId } = operation
  const held = await HeldTask.read(core, context, taskId)
  assertRunning(operation)
  const isOpen = held && oneOf(['executing', 'uncertain'])(held.record.phase)
  const checkpoint = isOpen && isRecoverable(core, held.record) && core.checkpointOf(held.record)
  if (!checkpoint) {
    publishFail(
      'RECEIPT_RECOVERY_UNAVAILABLE',
      '没有可恢复的本次投稿核验记录，请继续人工核对；不会重新发文',
    )
  }
  const busyMessage = '此平台账号正在执行另一条任务，请稍后核验'
  const freeAccount = core.reserveAccount(context, checkpoint.accountId, busyMessage)
  await new ReceiptRecovery(held, operation, checkpoint).run().finally(freeAccount)
  return held
}

function assertRunning({ context, signal }: TaskOperation): void {
  context.assertCurrent()
  if (signal.aborted) publishFail('EXECUTION_STOPPED', '已停止只读核验，未再次投稿')
}

class ReceiptRecovery {
  private readonly held: HeldTask
  private readonly operation: TaskOperation
  private readonly checkpoint: ReceiptCheckpoint
  /** Why a periodic check has stopped the read; the adapter only knows that it was stopped. */
  private stopCause: unknown

  constructor(held: HeldTask, operation: TaskOperation, checkpoint: ReceiptCheckpoint) {
    this.held = held
    this.operation = operation
    this.checkpoint = checkpoint
  }

  async run(): Promise<void> {
    const { held, checkpoint } = this
    try {
      const credential = await this.verify()
      await held.save({ phase: 'uncertain', failure: undefined })
      this.watch()
      const found = await this.read(credential)
      await this.verify()
      const receipt = parseReceipt(found, held.claim.article)
      if (receipt.url !== checkpoint.url) {
        publishFail('INVALID_PLATFORM_RECEIPT', '只读核验返回了不同文章，未同步结果')
      }
      await held.save({ phase: 'receipt', receipt })
    } catch (error) {
      const failure = this.stopCause ?? error
      await held.save({
        phase: 'uncertain',
        failure: { code: publishingFailureCode(failure), stage: 'verifying' },
        ...(blocksRecovery(failureCodeOf(failure)) && { receiptRecoveryBlocked: true }),
      })
      throw failure
    }
    await syncReceipt(held)
  }

  private watch(): void {
    const { held, operation } = this
    assertRunning(operation)
    operation.repeat(held.core.heartbeatMs, () =>
      this.verify().catch((error: unknown) => {
        this.stopCause ??= error
        operation.controller.abort(error)
      }),
    )
    const assertCurrent = () => assertRunning(operation)
    watchForStalls(held, operation, { thresholdMs: STALL_MS, assertCurrent })
  }

  private async read({ cookies }: CredentialRecord): Promise<unknown> {
    const { held, operation, checkpoint } = this
    const { core, context, claim } = held
    const scripts = await taskPageScripts(held, 'verifying')
    const registerScene = sceneRegistration(held, operation)
    assertRunning(operation)
    operation.waitingSince = core.timestamp()
    context.onExternalWait?.(operation.taskId)
    return core.adapterOf(checkpoint.platformKey)?.recoverReceipt?.({
      pageScripts: withRuntimeContext(scripts, { accountId: claim.task.accountId, registerScene }),
      checkpoint,
      cookies: platformCookies(checkpoint.platformKey, cookies, core.now()),
      signal: operation.signal,
      assertCurrent: () => assertRunning(operation),
      onObservation: (error) => diagnose(held, error, 'execution', 'verifying'),
      onWindowReady(focus, inspect) {
        operation.focus = focus ?? undefined
        operation.inspect = inspect
      },
    })
  }

  /** A valid checkpoint names the claim's attempt and accounts, so the claim stands for it here. */
  private async verify(): Promise<CredentialRecord> {
    const { held, operation, checkpoint } = this
    assertRunning(operation)
    const row = await findTaskRow(held.context, operation.taskId)
    assertRunning(operation)
    if (!row || !oneOf(['submitting', 'uncertain'])(row.status) || !matchesClaim(row, held.claim)) {
      publishFail(
        'RECEIPT_RECOVERY_TASK_CHANGED',
        '任务已结束、执行次数或所属账号已变化，未恢复核验',
      )
    }
    const isBound = await isAccountActive(held.context, row)
    assertRunning(operation)
    if (!isBound) publishFail('CREDENTIAL_CHANGED', '平台账号绑定已变化，未恢复核验')
    const changed = '本机平台账号授权已更新，旧投稿核验记录不可复用'
    const credential = await held.unchangedCredential(changed, checkpoint.credentialSavedAt)
    assertRunning(operation)
    return credential
  }
}
