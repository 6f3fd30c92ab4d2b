import { ConsoleApi } from '../../../api/index.ts'
import {
  parsePublishTasks,
  type PublishTaskRecord,
} from '../../../contracts/publishing/publishing-task.ts'
import { asObject, ensure, listFromReply } from '../../../contracts/readers.ts'
import type { Step } from '../../../session/session-scope.ts'
import { getSessionUser } from '../../../session/session-store.ts'
import { readListedArticle, type CatalogueArticle } from './list-indexes.ts'
import { slicesOf } from './slices.ts'

/** What the indexes leave out, read by id. */

const IDS_PER_REQUEST = 50

export interface FullArticle extends CatalogueArticle {
  content: string
}

/** All of these articles, or a failure. */
export async function readFullArticles(ids: readonly string[], step: Step): Promise<FullArticle[]> {
  const message = '所选文章已变化或不可读取，请重新同步'
  const articles: FullArticle[] = []
  for (const slice of slicesOf([...new Set(ids)], IDS_PER_REQUEST)) {
    const query = new URLSearchParams(slice.map((id) => ['articleId', id]))
    const reply = await step(() => ConsoleApi.desktopArticles(undefined, query.toString()))
    const entries = listFromReply(reply, ['articles', 'items'])
      .map(asObject)
      .filter((entry) => slice.some((id) => id === entry.id))
    const found = new Set(entries.map(({ id }) => id))
    ensure(entries.length === slice.length && found.size === slice.length, message)
    for (const entry of entries) {
      ensure(typeof entry.title === 'string' && typeof entry.content === 'string', message)
      articles.push({ ...readListedArticle(entry), content: entry.content })
    }
  }
  return articles
}

/** In the order of the ids, without those that the service no longer has. */
export async function readFullRecords(
  ids: readonly string[],
  step: Step,
): Promise<PublishTaskRecord[]> {
  const records = new Map<string, PublishTaskRecord>()
  for (const slice of slicesOf(ids, IDS_PER_REQUEST)) {
    const reply = await step(() => ConsoleApi.desktopPublicationRecordDetails(slice))
    for (const record of ownTasks(reply)) records.set(record.id, record)
  }
  return ids.flatMap((id) => records.get(id) ?? [])
}

export async function readTask(taskId: string): Promise<PublishTaskRecord | undefined> {
  return ownTasks(await ConsoleApi.desktopPublishTasks(taskId)).find(({ id }) => id === taskId)
}

function ownTasks(reply: unknown): PublishTaskRecord[] {
  const ownerId = getSessionUser()?.id
  return parsePublishTasks(asObject(reply).tasks).filter(({ userId }) => userId === ownerId)
}
