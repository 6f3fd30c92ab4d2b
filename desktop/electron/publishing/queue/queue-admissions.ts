import type { PublishingContext } from '../publishing-context.ts'
import { publishFail } from '../publishing-error.ts'

interface Admission {
  readonly context: PublishingContext
  readonly kind: 'command' | 'single-task'
}

/** Starts and stops of an owner's queue may overlap each other, but never a single automatic task. */
export class QueueAdmissions {
  private readonly admitted = new Set<Admission>()

  get isEmpty(): boolean {
    return this.admitted.size === 0
  }

  /** Answers the function that releases it. */
  admit(context: PublishingContext, kind: Admission['kind']): () => void {
    if (this.has(context.ownerId, 'single-task')) {
      publishFail('SINGLE_TASK_IN_PROGRESS', '此账号正在自动执行单个任务，请先结束该任务')
    }
    if (kind === 'single-task' && this.has(context.ownerId, 'command')) {
      publishFail('QUEUE_COMMAND_BUSY', '本机队列正在启动或停止，请稍后再单独执行任务')
    }
    const admission = { context, kind }
    this.admitted.add(admission)
    return () => void this.admitted.delete(admission)
  }

  has(ownerId: string, kind: Admission['kind']): boolean {
    return [...this.admitted].some((one) => one.kind === kind && one.context.ownerId === ownerId)
  }

  hasSingleTaskIn(scopeId: string): boolean {
    return [...this.admitted].some(
      ({ kind, context }) => kind === 'single-task' && context.scopeId === scopeId,
    )
  }
}
