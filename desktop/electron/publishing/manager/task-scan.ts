import { isRecord } from '#bridge/shapes.ts'
import { listOf, membersOf } from '../../core/foreign-data.ts'
import type { PublishingJournal } from '../journal/publishing-journal.ts'
import type { PublishingContext } from '../publishing-context.ts'
import type { RepeatedRequest } from '../repeated-request.ts'

/** The service's rows of all open tasks and of those with a record here, without its whole history. */
export async function scanTasks(
  context: PublishingContext,
  journal: Pick<PublishingJournal, 'queueReadScope'>,
  scan: RepeatedRequest,
): Promise<Record<string, unknown>[]> {
  const { path, isOutdated } = await takeScanScope(journal, context.ownerId)
  let reply = await scan.send(context, path)
  if (isOutdated()) reply = await context.request('/desktop/publish-tasks')
  const rows = listOf(membersOf(reply).tasks)
  return rows.filter(isRecord)
}

/** It is outdated once a record was written, which may belong to a task that wasn't asked for. */
export async function takeScanScope(
  journal: Pick<PublishingJournal, 'queueReadScope'>,
  ownerId: string,
): Promise<{ path: string; isOutdated: () => boolean }> {
  const taken = await journal.queueReadScope(ownerId).catch(() => undefined)
  const scope = taken && holds(taken.unchanged) ? taken : undefined
  const query = new URLSearchParams({ queueScan: '1' })
  for (const hash of scope?.hashes ?? []) query.append('journalHash', hash)
  return {
    path: `/desktop/publish-tasks?${query.toString()}`,
    isOutdated: () => scope !== undefined && !holds(scope.unchanged),
  }
}

/** A shortcut of the journal whose test fails is simply not taken. */
export function holds(test: () => boolean): boolean {
  try {
    return test()
  } catch {
    return false
  }
}
