import { isPublishId } from '#bridge/identifiers.ts'
import { MANUAL_RECEIPT_PLATFORMS } from '#bridge/platform-abilities.ts'
import { oneOf } from '#bridge/shapes.ts'
import { after } from '../../../core/timers.ts'
import type { ManualObservationSource } from '../../adapter-contract.ts'
import { zhihuDraftAddress } from '../../journal/journal-record.ts'
import { loginContext, type PublishingContext } from '../../publishing-context.ts'
import { publishFail } from '../../publishing-error.ts'
import { PUBLISHING_EXTERNAL_WAIT_MS } from '../../window/wait-policy.ts'
import { failureCodeOf } from '../failure-diagnostics.ts'
import { HeldTask } from '../held-task.ts'
import type { ManagerCore } from '../manager-core.ts'
import { taskKey, type WindowHandoff } from '../task-operation.ts'
import { loadTaskRows } from '../task-row.ts'
import { syncReceipt } from './receipt-delivery.ts'
import { parseReceipt } from './receipt-rule.ts'

const MAX_DELAY_MS = 60_000
const LOGIN_CHANGED = '账号授权已变化'

const mayPass = oneOf([
  'CLOUD_UNAVAILABLE',
  'CLOUD_REQUEST_FAILED',
  'INVALID_SERVER_RESPONSE',
  'JOURNAL_READ_FAILED',
  'JOURNAL_WRITE_FAILED',
])

/** Watches the window that a failed attempt has left to the user, in case they publish there by hand. */
export function observeManualReceipt(failed: HeldTask, source: ManualObservationSource): void {
  const { core, key } = failed
  const handoff = core.handoffs.get(key)
  const address = expectedAddress(failed, source)
  if (core.isClosed || !handoff || !address) return
  handoff.observation?.stop()
  handoff.observation = new ManualObservation({ failed, handoff, source, address })
}

/** After a sign-in: delivers the receipts that were observed before, but never arrived. */
export async function resumeObservedReceipts(
  core: ManagerCore,
  context: PublishingContext,
): Promise<void> {
  for (const platformKey of MANUAL_RECEIPT_PLATFORMS) {
    if (core.isClosed) return
    for (const row of await loadTaskRows(context, { platformKey })) {
      const key = taskKey(context, row.id)
      const isFree = () =>
        !core.isClosed && !core.active.has(key) && !core.handoffs.get(key)?.observation
      if (row.platformKey !== platformKey || !isPublishId(row.id) || !isFree()) continue
      const held = await HeldTask.read(core, context, row.id)
      context.assertCurrent()
      const observed = held?.record.phase === 'receipt' && held.record.observedReceipt
      if (!observed || held.claim.attempt !== row.attempt || !isFree()) continue
      core.handoffs.set(key, { ...core.handoffs.get(key), context })
      observeManualReceipt(held, { ...observed, isOpen: () => false, read: async () => null })
    }
  }
}

interface Watch {
  failed: HeldTask
  handoff: WindowHandoff
  source: ManualObservationSource
  /** The only address at which the post counts. */
  address: string
}

class ManualObservation {
  private readonly watch: Watch
  /** The login: the observation outlives a job of the queue, and ends with the sign-out. */
  private readonly context: PublishingContext
  private readonly until: number
  private failures = 0
  private stopTimer: () => void

  constructor(watch: Watch) {
    this.watch = watch
    this.context = loginContext(watch.failed.context)
    this.until = watch.failed.core.now() + PUBLISHING_EXTERNAL_WAIT_MS
    this.stopTimer = after(0, () => void this.poll())
  }

  stop(): void {
    this.stopTimer()
    if (this.isRunning()) this.watch.handoff.observation = undefined
  }

  private isRunning(): boolean {
    return this.watch.handoff.observation === this
  }

  private async poll(): Promise<void> {
    const { core, record } = this.watch.failed
    try {
      await core.serial(this.context, record.taskId, () => this.check())
      this.failures = 0
    } catch (error) {
      if (!mayPass(failureCodeOf(error))) this.stop()
      this.failures += 1
    }
    if (!this.isRunning()) return
    const { manualPollMs = 2000 } = core.options
    const delayMs = Math.min(manualPollMs * 2 ** Math.min(this.failures, 5), MAX_DELAY_MS)
    this.stopTimer = after(delayMs, () => void this.poll())
  }

  private async check(): Promise<void> {
    const { core, key, claim, record } = this.watch.failed
    this.assertWanted()
    const held = await HeldTask.read(core, this.context, record.taskId)
    this.assertWanted()
    const isUnchanged =
      held?.record.claim?.attempt === claim.attempt &&
      held.claim.leaseToken === claim.leaseToken &&
      oneOf(['stopped', 'uncertain', 'receipt'])(held.record.phase)
    const operation = core.active.get(key)
    // It only looks for the same post, and comes back every minute at first.
    if (isUnchanged && operation?.kind === 'result-recheck') return
    if (!isUnchanged || operation) publishFail('EXECUTION_STOPPED', '任务已变化')
    await held.unchangedCredential(LOGIN_CHANGED)
    this.assertWanted()
    if (!held.record.receipt) await this.lookForPost(held)
    if (!held.record.receipt) return
    this.assertWanted()
    await syncReceipt(held)
    this.stop()
  }

  private async lookForPost(held: HeldTask): Promise<void> {
    const { source, address } = this.watch
    const { task, article } = held.claim
    if (!source.isOpen()) publishFail('EXECUTION_STOPPED', '平台窗口已关闭')
    const found = await source.read()
    this.assertWanted()
    if (!found) return
    const receipt = parseReceipt(found, article)
    if (receipt.url !== address) publishFail('INVALID_PLATFORM_RECEIPT', '文章地址与原草稿不符')
    await held.unchangedCredential(LOGIN_CHANGED)
    this.assertWanted()
    const observedReceipt =
      task.platformKey === 'zhihu' ? { draftId: source.draftId } : { url: address }
    await held.save({ phase: 'receipt', failure: undefined, receipt, observedReceipt })
  }

  private assertWanted(): void {
    this.context.assertCurrent()
    // Whoever drops or replaces a handoff stops its observation.
    if (!this.isRunning() || this.watch.failed.core.now() > this.until) {
      publishFail('EXECUTION_STOPPED', '结果观察已结束')
    }
  }
}

function expectedAddress({ core, claim }: HeldTask, { draftId, url }: ManualObservationSource) {
  const { platformKey } = claim.task
  if (platformKey === 'zhihu') return zhihuDraftAddress(draftId)
  if (!url || !MANUAL_RECEIPT_PLATFORMS.includes(platformKey)) return undefined
  return core.options.results.platforms[platformKey]?.publicUrl(url)
}
