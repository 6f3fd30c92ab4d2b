import { isRecord } from '#bridge/shapes.ts'
import type { PublishingJournal } from '../journal/publishing-journal.ts'
import type { PublishingContext } from '../publishing-context.ts'

/** The service's rows of all open tasks and of those with a record here, without its whole history. */
export async function scanTasks(
  context: PublishingContext,
  journal: Pick<PublishingJournal, 'queueReadScope'>,
): Promise<Record<string, unknown>[]> {
  const taken = await journal.queueReadScope(context.ownerId).catch(() => undefined)
  const scope = taken?.unchanged() ? taken : undefined
  const query = new URLSearchParams({ queueScan: '1' })
  for (const hash of scope?.hashes ?? []) query.append('journalHash', hash)
  let reply = await context.request(`/desktop/publish-tasks?${query.toString()}`)
  // A record that was written meanwhile may belong to a task that wasn't asked for.
  if (scope && !scope.unchanged()) reply = await context.request('/desktop/publish-tasks')
  const rows: unknown[] = isRecord(reply) && Array.isArray(reply.tasks) ? reply.tasks : []
  return rows.filter(isRecord)
}
