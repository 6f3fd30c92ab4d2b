import { parseAccessCheck } from '../../contracts/publishing/access-check.ts'
import { asObject } from '../../contracts/readers.ts'
import { call, path, write } from '../call.ts'

/** The task as the user sees it. The service refuses to act on one that has moved on. */
export interface ExpectedTask {
  expectedAttempt: number
  expectedUpdatedAt: string
}

interface ManualResult extends ExpectedTask {
  requestId: string
  result: 'published' | 'reviewing' | 'not-published'
  url: string
  confirmed: true
}

interface TaskManagement extends ExpectedTask {
  requestId: string
  action: string
  /** The user has made sure that the platform doesn't have the article. */
  confirmedNotPublished?: true
}

/** Beijing time. */
export interface PublishMoment {
  date: string
  time: string
}

/** One address answers with all tasks or, by its query, with some of them or an index. */
const TASKS = '/desktop/publish-tasks'

/** The tasks that exist: reading them and what the user does to one. */
export const publishTasks = {
  desktopPublishTasks: (taskId?: string) =>
    call('GET', taskId ? path`/desktop/publish-tasks?taskId=${taskId}` : TASKS),

  /** Answers in short when the list is still the one of `knownRevision`. */
  desktopPublicationRecordIndex: (knownRevision?: string, articleSummary = false) =>
    call('GET', TASKS, {
      query: {
        recordIndex: '1',
        indexCache: '1',
        knownRevision: knownRevision || undefined,
        articleSummary: articleSummary ? '1' : undefined,
      },
    }),

  /** Takes up to 50 ids. */
  desktopPublicationRecordDetails: (recordIds: readonly string[]) =>
    call('GET', TASKS, { query: { recordId: recordIds } }),

  desktopPublishArticleTasks: (articleId: string) => call('GET', TASKS, { query: { articleId } }),

  desktopPublishTaskView: (scope: 'scheduled' | 'calendar', startDate = '', endDate = '') =>
    call('GET', TASKS, {
      query: { scope, ...(scope === 'calendar' && { startDate, endDate }) },
    }),

  confirmPublishResult: (taskId: string, result: ManualResult) =>
    write('POST', path`/desktop/publish-queue/${taskId}/manual-result`, { body: result }),

  cancelPublishTask: (taskId: string, expected?: ExpectedTask) =>
    write('POST', path`/desktop/publish-queue/${taskId}/cancel`, { body: expected ?? {} }),

  managePublishTask: (taskId: string, action: TaskManagement) =>
    write('POST', path`/desktop/publish-queue/${taskId}/manage`, { body: action }),

  /** Without a schedule the task waits for its turn as before. */
  retryPublishTask: (
    taskId: string,
    acknowledgeDuplicateRisk = false,
    expected: ExpectedTask,
    schedule?: PublishMoment,
  ) =>
    write('POST', path`/desktop/publish-queue/${taskId}/retry`, {
      body: { acknowledgeDuplicateRisk, ...expected, ...schedule },
    }),

  archiveAttentionPublishTasks: (requestId: string) =>
    write('POST', '/desktop/publish-tasks/archive-attention', { body: { requestId } }),

  latestPublicationAccess: (taskId: string) =>
    call('GET', path`/publishing/tasks/${taskId}/access-check`).then(readAccessCheck),

  inspectPublicationAccess: (taskId: string, requestId: string) =>
    write(
      'POST',
      path`/publishing/tasks/${taskId}/access-check`,
      { body: { requestId } },
      readAccessCheck,
    ),
}

function readAccessCheck(reply: unknown) {
  return parseAccessCheck(asObject(reply).check)
}
