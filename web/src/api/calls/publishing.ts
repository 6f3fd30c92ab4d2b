import { parseMaterialPreflight } from '../../contracts/preflight/preflight.ts'
import {
  parsePublishTasks,
  type PublishTaskRecord,
} from '../../contracts/publishing/publishing-task.ts'
import { asObject } from '../../contracts/readers.ts'
import { call, path, write } from '../call.ts'
import type { ExpectedTask, PublishMoment } from './publish-tasks.ts'

interface AccountReplacement extends ExpectedTask {
  platformAccountId: string
}

/** New publishing tasks, and when and with which account they run. */
export const publishing = {
  publishingMaterialPreflight: (request: object) =>
    call('POST', '/publishing/material-preflight', { body: request }).then(parseMaterialPreflight),

  desktopPublishQueue: (body: object, requestId: string) =>
    write('POST', '/desktop/publish-queue', { body, idempotencyKey: requestId }),

  schedulePublish: (body: object, requestId: string) =>
    write('POST', '/publishing/schedule', { body, idempotencyKey: requestId }),

  reschedulePublishTask: (taskId: string, change: PublishMoment & ExpectedTask) =>
    write('PUT', path`/publishing/scheduled/${taskId}`, { body: change }, readTask),

  runScheduled: (taskId: string) => write('POST', path`/publishing/scheduled/${taskId}/run`),

  replacePublishAccount: (taskId: string, body: AccountReplacement, requestId: string) =>
    write('POST', path`/desktop/publish-queue/${taskId}/replace-account`, {
      body,
      idempotencyKey: requestId,
    }),

  douyinVideoPublishContext: (articleKey?: string) =>
    call('GET', '/publishing/douyin-videos/context', { articleKey }),

  publishDouyinVideos: (body: object, idempotencyKey: string, articleKey?: string) =>
    write('POST', '/publishing/douyin-videos', { body, idempotencyKey, articleKey }, readCreation),
}

function readCreation(reply: unknown) {
  const { items, skipped, qualificationWarnings } = asObject(reply)
  return { items: parsePublishTasks(items), skipped, qualificationWarnings }
}

function readTask(reply: unknown): PublishTaskRecord {
  const [task] = parsePublishTasks([reply])
  return task!
}
