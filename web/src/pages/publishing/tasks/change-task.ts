import { isOutdated, mayHaveHappened } from '../../../api/write-outcome.ts'
import type { PublishTaskRecord } from '../../../contracts/publishing/publishing-task.ts'
import type { Step } from '../../../session/session-scope.ts'
import { readTask } from '../data/full-reads.ts'

/**
 * Changes a task as the user saw it. When the answer is lost, or the service says that the task has
 * moved on, the task itself tells whether it stands as it was meant to.
 */
export async function changeTask(
  step: Step,
  taskId: string,
  send: () => Promise<unknown>,
  hasWorked: (task: PublishTaskRecord) => boolean,
): Promise<void> {
  try {
    await step(send)
  } catch (failure) {
    if (!mayHaveHappened(failure) && !isOutdated(failure)) throw failure
    const task = await step(() => readTask(taskId).catch(() => undefined))
    if (!task || !hasWorked(task)) throw failure
  }
}
