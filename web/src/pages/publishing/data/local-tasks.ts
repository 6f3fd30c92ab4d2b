import type { PublishingFacet } from '#bridge/publishing-channel.ts'
import type { PublishingTaskSnapshot } from '#bridge/publishing-snapshot.ts'
import { ensure } from '../../../contracts/readers.ts'
import { callFacet, desktopBridge } from '../../../session/bridge.ts'
import type { Step } from '../../../session/session-scope.ts'
import { getSessionToken } from '../../../session/session-store.ts'
import { isUnsettled } from '../tasks/task-status.ts'
import type { RecordIndexRow } from './list-indexes.ts'
import { slicesOf } from './slices.ts'

/** What this computer knows of the service's tasks. In a plain browser that is nothing. */

export type Observations = ReadonlyMap<string, PublishingTaskSnapshot>

const IDS_PER_QUESTION = 5000
const SNAPSHOTS_PER_QUESTION = 100
const SINGLE_QUESTIONS_AT_ONCE = 4

/** Those of the tasks that this computer has a record of. */
export async function loadLocalTaskIds(
  tasks: readonly { id: string }[],
  step: Step,
): Promise<string[]> {
  const publishing = desktopBridge()?.publishing
  if (!publishing?.localTasks) return []
  const token = getSessionToken()
  ensure(token !== undefined, '请重新登录客户端')
  const known: string[][] = []
  for (const slice of slicesOf(tasks, IDS_PER_QUESTION)) {
    const ids = slice.map(({ id }) => id)
    known.push(await step(() => callFacet(publishing.localTasks(token, ids))))
  }
  return known.flat()
}

/** The host's view of its unsettled tasks. A task that it can't tell about just has none. */
export async function loadLocalObservations(
  tasks: readonly RecordIndexRow[],
  localTaskIds: readonly string[],
  step: Step,
): Promise<Observations> {
  const publishing = desktopBridge()?.publishing
  const token = getSessionToken()
  const observations = new Map<string, PublishingTaskSnapshot>()
  if (!publishing?.status || !token) return observations

  const local = new Set(localTaskIds)
  const unsettled = tasks.filter((task) => isUnsettled(task) && local.has(task.id))
  const size = 'statuses' in publishing ? SNAPSHOTS_PER_QUESTION : SINGLE_QUESTIONS_AT_ONCE
  for (const slice of slicesOf(unsettled, size)) {
    const ids = slice.map(({ id }) => id)
    for (const snapshot of await step(() => askSnapshots(publishing, token, ids))) {
      const task = slice.find(({ id }) => id === snapshot?.taskId)
      if (task && snapshot?.platformKey === task.platformKey) observations.set(task.id, snapshot)
    }
  }
  return observations
}

function askSnapshots(publishing: PublishingFacet, token: string, ids: string[]) {
  if (publishing.statuses) return callFacet(publishing.statuses(token, ids)).catch(() => [])
  return Promise.all(ids.map((id) => callFacet(publishing.status(token, id)).catch(() => null)))
}
