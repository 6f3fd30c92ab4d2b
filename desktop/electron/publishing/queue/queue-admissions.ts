import type { PublishingContext } from '../publishing-context.ts'
import { publishFail } from '../publishing-error.ts'

export interface Admission {
  readonly context: PublishingContext
  readonly kind: 'command' | 'single-task'
  /** The task has begun to wait for a person or the platform, and holds nobody up any more. */
  isWaiting?: boolean
}

/** Starts and stops of an owner's queue may overlap each other, but never a single automatic task. */
export class QueueAdmissions {
  private readonly admitted = new Set<Admission>()

  get isEmpty(): boolean {
    return this.admitted.size === 0
  }

  /** Whoever is admitted has to be released. */
  admit(context: PublishingContext, kind: Admission['kind']): Admission {
    if (this.has(context.ownerId, 'single-task')) {
      publishFail('SINGLE_TASK_IN_PROGRESS', '此账号正在自动执行单个任务，请先结束该任务')
    }
    if (kind === 'single-task' && this.has(context.ownerId, 'command')) {
      publishFail('QUEUE_COMMAND_BUSY', '本机队列正在启动或停止，请稍后再单独执行任务')
    }
    const admission = { context, kind }
    this.admitted.add(admission)
    return admission
  }

  release(admission: Admission): void {
    this.admitted.delete(admission)
  }

  /** Not counting tasks that wait. */
  has(ownerId: string, kind: Admission['kind']): boolean {
    return [...this.admitted].some(
      (one) => one.kind === kind && one.context.ownerId === ownerId && !one.isWaiting,
    )
  }

  hasSingleTaskIn(scopeId: string): boolean {
    return [...this.admitted].some(
      ({ kind, context }) => kind === 'single-task' && context.scopeId === scopeId,
    )
  }
}
