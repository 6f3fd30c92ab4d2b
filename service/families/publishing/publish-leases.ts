import { Refusal, type ServiceContext } from '../../http.ts'
import type { Store } from '../../store.ts'
import { changeTask, type PublishTask } from './publish-tasks.ts'

/** Clients renew every 15 seconds. */
export const LEASE_MS = 2 * 60 * 1000

/** One attempt's right to a task. It is kept after its end, so that a late report finds it. */
export interface PublishLease {
  token: string
  taskId: string
  attempt: number
  /** The nonce that it was claimed with. */
  requestId: string
  /** What the client calls this attempt. */
  deviceId: string
  expiresAt: string
  /** As it was handed out. */
  article: { title: string; content: string; contentHash: string }
  /** The client watches for a post that the user sends by hand. */
  manualReceiptProtocol?: 1
  /** How often a submission was granted. */
  grants: number
}

/** The lease that a request names. It may have ended, but no later attempt has begun. */
export function namedLease(
  c: ServiceContext,
  store: Store,
  task: PublishTask,
  { leaseToken, attempt }: Record<string, unknown>,
): PublishLease {
  const lease = store.publishLeases.get(String(leaseToken))
  if (lease?.taskId !== task.id || lease.attempt !== attempt || task.attempt !== attempt) {
    throw leaseEnded()
  }
  if (lease.deviceId !== attemptDevice(c)) throw otherDevice()
  return lease
}

export function attemptDevice(c: ServiceContext): string | undefined {
  return c.req.header('x-vyr-desktop-device-id')
}

export function isLive(lease: PublishLease, { attempt, status }: PublishTask): boolean {
  return lease.attempt === attempt && (status === 'running' || status === 'submitting')
}

export function leaseEnd(store: Store): string {
  return new Date(store.now().getTime() + LEASE_MS).toISOString()
}

/** Takes back the tasks whose computers have fallen silent. */
export function expirePublishLeases(store: Store): void {
  const now = store.now().toISOString()
  for (const lease of store.publishLeases.values()) {
    const task = store.publishTasks.get(lease.taskId)
    if (!task || !isLive(lease, task) || lease.expiresAt > now) continue
    changeTask(store, task, (finishedAt) => {
      if (task.status === 'submitting') {
        return { status: 'uncertain', finishedAt, error: '提交后执行中断，请到平台核对结果' }
      }
      if (task.cancelRequested) return { status: 'cancelled', finishedAt }
      // Clients know this case by the text.
      return { status: 'queued', progress: 0, error: '执行已中断，等待重新领取' }
    })
  }
}

export function leaseEnded(): Refusal {
  return new Refusal(409, '任务执行权限已结束', 'PUBLISH_LEASE_ENDED')
}

export function otherDevice(): Refusal {
  return new Refusal(403, '任务不属于这台电脑', 'PUBLISH_DEVICE_MISMATCH')
}
