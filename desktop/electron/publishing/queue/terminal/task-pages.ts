import { isPublishId } from '#bridge/identifiers.ts'
import { isRecord } from '#bridge/shapes.ts'
import { membersOf } from '../../../core/foreign-data.ts'
import { readTaskRow, type TaskRow } from '../../manager/task-row.ts'
import type { PublishingContext } from '../../publishing-context.ts'
import { RepeatedRequest } from '../../repeated-request.ts'

interface TaskPage {
  rows: readonly TaskRow[]
  nextCursor: unknown
}

/** All of the owner's tasks, asked for at every pass. An unchanged page keeps the same rows. */
export class TaskPages {
  private readonly context: PublishingContext
  private readonly requests: RepeatedRequest<TaskPage>[] = []

  constructor(context: PublishingContext) {
    this.context = context
  }

  /** Page by page. A service that doesn't page sends them at once. */
  async *readAll(isWanted: () => boolean): AsyncGenerator<readonly TaskRow[]> {
    const query = new URLSearchParams({ pageSize: '100' })
    const cursors = new Set<string>()
    for (let index = 0; isWanted(); index += 1) {
      const request = (this.requests[index] ??= new RepeatedRequest((reply) => this.parse(reply)))
      const path = `/desktop/publish-tasks?${query.toString()}`
      const { rows, nextCursor } = await request.send(this.context, path)
      const cursor = rows.find(({ id }) => id === nextCursor && !cursors.has(id))?.id
      if (nextCursor !== null && !cursor) throw new Error('the page names no valid next page')
      yield rows
      if (!cursor) {
        this.requests.length = index + 1
        return
      }
      cursors.add(cursor)
      query.set('afterTaskId', cursor)
    }
  }

  private parse(reply: unknown): TaskPage {
    const { tasks, nextCursor = null } = membersOf(reply)
    if (!Array.isArray(tasks)) throw new Error('the page holds no tasks')
    const rows = tasks
      .filter(isRecord)
      .map(readTaskRow)
      .filter(({ id, userId }) => userId === this.context.ownerId && isPublishId(id))
    return { rows, nextCursor }
  }
}
