import { isUuid4 } from '#bridge/identifiers.ts'
import { oneOf } from '#bridge/shapes.ts'
import type { DownloadRecord, UpdateBlockReason } from '#bridge/update-channel.ts'
import { after, every } from '../../core/timers.ts'
import type { DesktopUpdater } from '../desktop-updater.ts'
import {
  RemoteUpdateHistory,
  type RemoteUpdateMode,
  type RemoteUpdateReceipt,
  type RemoteUpdateStatus,
} from './remote-update-history.ts'

const START_MS = 100
const REFRESH_MS = 5_000

const MESSAGES: Readonly<Partial<Record<RemoteUpdateStatus, string>>> = {
  accepted: '已收到管理员更新指令',
  waiting: '管理员已请求更新，等待当前任务和平台窗口结束',
  stopping: '正在为更新停止任务并保存记录，请稍候',
  installing: '正在自动安装更新，客户端将重启',
  failed: '远程更新未完成，账号和发布记录已保留',
}

/** Phases that the updater knows more closely than the receipt. */
const isCheckPhase = oneOf([
  'checking',
  'verifying-cache',
  'downloading',
  'verifying-download',
  'ready',
])

/** The order, with the window's login under which it came. */
export interface RemoteUpdateContext {
  commandId: string
  ownerId: string
  /** Aborts when the order is no longer waited for. */
  signal: AbortSignal
  /** Whether the window is still under the service's command for the same login. */
  isCurrent: () => boolean
  /** Asks the service who the login belongs to. Fails unless that is still the owner. */
  authorize: () => Promise<void>
}

export interface RemoteUpdateOptions {
  updater: Pick<
    DesktopUpdater,
    | 'installed'
    | 'supported'
    | 'installing'
    | 'remotePending'
    | 'remoteMessage'
    | 'state'
    | 'downloadRecord'
    | 'downloadLog'
    | 'confirmation'
    | 'folder'
    | 'getBlockReason'
    | 'check'
    | 'cancelOffer'
    | 'installRemote'
  >
  /** Ends all work of the client. */
  prepare: () => Promise<void>
  /** Lets the client work again after an update that did not install. */
  release: () => void
  /** Tells the service at once how things stand. Never fails. */
  notify: () => Promise<void>
  clock?: () => number
  waitMs?: number
}

/** What the service learns of its latest order to a user's client. */
export interface RemoteUpdateHealth {
  commandId: string
  mode: RemoteUpdateMode
  status: RemoteUpdateStatus
  updatedAt: string
  download?: DownloadRecord
  targetRevision?: string
  progress: number
  blockedReason?: UpdateBlockReason
}

/** The order that is being carried out. A more urgent one may take its place. */
interface Job {
  receipt: RemoteUpdateReceipt
  context: RemoteUpdateContext
  /** Settles when that order has been admitted or refused. */
  admission: Promise<unknown>
  cancelled: boolean
  wake: () => void
}

/**
 * Carries out the service's order to update. An order says only when; what is installed and whence, the
 * updater alone decides. The receipt of an order is on disk before the service hears of its admission.
 */
export class RemoteUpdate {
  /** Completes when the orders of earlier runs are settled. */
  readonly ready: Promise<void>

  private readonly options: RemoteUpdateOptions
  private readonly history: RemoteUpdateHistory
  /** What happens could not be recorded, so nothing may happen. */
  private blocked = false
  private disposed = false
  private job: Job | undefined
  private stopTimers: (() => void)[] = []

  constructor(options: RemoteUpdateOptions) {
    this.options = options
    this.history = new RemoteUpdateHistory(options.updater.folder)
    this.ready = this.restore()
  }

  /** True when the order is admitted, also when it was so before. */
  async accept(mode: RemoteUpdateMode, context: RemoteUpdateContext): Promise<boolean> {
    await this.ready
    const { updater } = this.options
    const { commandId, ownerId } = context
    const admissible = !this.blocked && !this.disposed && updater.supported
    if (!admissible || !isUuid4(commandId) || !isUuid4(ownerId) || !isLive(context)) return false
    const known = this.history.find(commandId)
    if (known) return known.ownerId === ownerId && known.mode === mode
    if (updater.installing) return false
    return this.job ? this.escalate(this.job, mode, context) : this.begin(mode, context)
  }

  health(ownerId: string): RemoteUpdateHealth | undefined {
    const { updater } = this.options
    const receipt = this.history.receipts.findLast(
      ({ ownerId: owner, status, targetRevision }) =>
        owner === ownerId &&
        // Later updates have made an older success pointless.
        (status !== 'installed' || targetRevision === updater.installed.revision),
    )
    if (!receipt) return undefined
    const { commandId, mode, status, targetRevision } = receipt
    const active = receipt === this.job?.receipt
    const blockedReason = status === 'waiting' ? updater.getBlockReason() : undefined
    return {
      commandId,
      mode,
      ...(active && status === 'checking' ? this.checkHealth(receipt) : receiptHealth(receipt)),
      targetRevision,
      progress: active ? updater.state.progress : status === 'installed' ? 100 : 0,
      blockedReason,
    }
  }

  dispose(): void {
    this.disposed = true
    for (const stop of this.stopTimers) stop()
    this.job?.wake()
  }

  private async restore(): Promise<void> {
    const { installed, downloadLog } = this.options.updater
    await downloadLog.ready
    try {
      await this.history.restore(installed.revision, downloadLog.rows, () => this.time())
    } catch {
      this.blocked = true
    }
  }

  private async begin(mode: RemoteUpdateMode, context: RemoteUpdateContext): Promise<boolean> {
    const { updater, notify } = this.options
    const { commandId, ownerId } = context
    const updatedAt = this.time()
    const receipt: RemoteUpdateReceipt = {
      commandId,
      ownerId,
      mode,
      status: 'accepted',
      updatedAt,
    }
    const job: Job = {
      receipt,
      context,
      admission: Promise.resolve(),
      cancelled: false,
      wake: () => {},
    }
    this.job = job
    updater.remotePending = true
    updater.remoteMessage = MESSAGES.accepted ?? ''
    updater.cancelOffer()
    if (!(await this.admit(receipt, context))) {
      this.finish()
      return false
    }
    this.stopTimers = [
      every(REFRESH_MS, () => void notify()),
      // The acknowledgement goes out first.
      after(START_MS, () => void this.run(job)),
    ]
    return true
  }

  /** An order to install at once may take the place of one that still waits for the client's work. */
  private async escalate(
    job: Job,
    mode: RemoteUpdateMode,
    context: RemoteUpdateContext,
  ): Promise<boolean> {
    const { receipt } = job
    const { commandId, ownerId } = context
    const waits = receipt.mode === 'idle' && receipt.status === 'waiting'
    if (!waits || mode !== 'force' || receipt.ownerId !== ownerId) return false
    job.receipt = { ...receipt, commandId, mode, status: 'accepted', updatedAt: this.time() }
    job.context = context
    this.mark(receipt, 'interrupted')
    const admission = this.admit(job.receipt, context).then((admitted) => {
      job.cancelled = !admitted
      return admitted
    })
    job.admission = admission
    job.wake()
    return admission
  }

  /** Records an order. False when that failed or nobody waits for the order any more. */
  private async admit(
    receipt: RemoteUpdateReceipt,
    context: RemoteUpdateContext,
  ): Promise<boolean> {
    this.history.add(receipt)
    if ((await this.save()) && !this.disposed && isLive(context)) return true
    this.mark(receipt, 'interrupted')
    await this.save()
    return false
  }

  private async run(job: Job): Promise<void> {
    try {
      await this.carryOut(job)
    } catch {
      await this.enter(job, 'failed').catch(() => {})
    }
    if (!this.options.updater.installing) this.options.release()
    this.finish()
  }

  private async carryOut(job: Job): Promise<void> {
    const { updater } = this.options
    await updater.confirmation?.catch(() => {})
    this.assertCurrent(job)
    await this.enter(job, 'checking')
    await this.check(job)
    this.assertCurrent(job)
    const { status, release } = updater.state
    if (status === 'current') {
      await this.enter(job, 'current')
      return
    }
    if (status !== 'ready' || !release) throw new Error('no release is ready')
    job.receipt.targetRevision = release.revision

    while (!(await this.installIfFree(job))) {
      // Begun first, so that an order that comes during the save isn't slept through.
      const pause = this.pause(job)
      await this.enter(job, 'waiting')
      await pause
      await job.admission
      this.assertCurrent(job)
    }
  }

  /** Work may also begin while the service is being asked: the queue looks every few seconds. */
  private async installIfFree(job: Job): Promise<boolean> {
    const { updater, prepare } = this.options
    if (job.receipt.mode === 'idle' && updater.getBlockReason()) return false
    await job.context.authorize()
    this.assertCurrent(job)
    return updater.installRemote({
      force: job.receipt.mode === 'force',
      assertCurrent: () => this.assertCurrent(job),
      prepare: async () => {
        await this.enter(job, 'stopping')
        await prepare()
      },
      beforeLaunch: async () => {
        await job.context.authorize()
        this.assertCurrent(job)
        // After the restart this receipt and the new build together prove the installation.
        await this.enter(job, 'installing')
      },
    })
  }

  private async check({ receipt }: Job): Promise<void> {
    const { updater } = this.options
    const { commandId } = receipt
    await updater.check({ trigger: 'remote', commandId })
    const { downloadRecord } = updater
    if (downloadRecord?.commandId !== commandId) return
    receipt.download = { ...downloadRecord }
    await this.save()
  }

  /** Waits a while, or until a more urgent order or the end wakes the job. */
  private pause(job: Job): Promise<void> {
    return new Promise((resolve) => {
      const stopTimer = after(this.options.waitMs ?? 5_000, resolve)
      job.wake = () => {
        stopTimer()
        resolve()
      }
    })
  }

  private assertCurrent(job: Job): void {
    const ended = this.disposed || this.blocked || job.cancelled || this.job !== job
    if (ended || !job.context.isCurrent()) throw new Error('session-ended')
  }

  private async enter(job: Job, status: RemoteUpdateStatus): Promise<void> {
    const { updater, notify } = this.options
    this.mark(job.receipt, status)
    updater.remoteMessage = MESSAGES[status] ?? ''
    if (!(await this.save())) throw new Error('the receipt could not be saved')
    void notify()
  }

  private mark(receipt: RemoteUpdateReceipt, status: RemoteUpdateStatus): void {
    receipt.status = status
    receipt.updatedAt = this.time()
  }

  private async save(): Promise<boolean> {
    try {
      await this.history.save()
      return true
    } catch {
      this.blocked = true
      return false
    }
  }

  private finish(): void {
    for (const stop of this.stopTimers) stop()
    this.job = undefined
    this.options.updater.remotePending = false
    void this.options.notify()
  }

  private checkHealth(receipt: RemoteUpdateReceipt): ReceiptHealth {
    const { state, downloadRecord } = this.options.updater
    if (downloadRecord?.commandId !== receipt.commandId) return receiptHealth(receipt)
    return {
      status: isCheckPhase(state.status) ? state.status : receipt.status,
      updatedAt: downloadRecord.updatedAt,
      download: { ...downloadRecord },
    }
  }

  private time(): string {
    return new Date((this.options.clock ?? Date.now)()).toISOString()
  }
}

type ReceiptHealth = Pick<RemoteUpdateHealth, 'status' | 'updatedAt' | 'download'>

function receiptHealth({ status, updatedAt, download }: RemoteUpdateReceipt): ReceiptHealth {
  return { status, updatedAt, download: download && { ...download } }
}

/** Whether somebody still waits for an order to be admitted. */
function isLive({ signal, isCurrent }: RemoteUpdateContext): boolean {
  return !signal.aborted && isCurrent()
}
