import { beforeEach, expect, test } from 'vitest'
import { createDemoService, type DemoService } from '../../app.ts'
import { call, signIn } from '../../testing.ts'
import type { PublishTask } from './publish-tasks.ts'

const NOW = Date.parse('2026-03-04T03:00:00.000Z')

let service: DemoService
let token: string
beforeEach(async () => {
  service = createDemoService({ clock: () => NOW })
  ;({ token } = await signIn(service, 'client'))
})

async function read(query: string) {
  const { body } = await call(service, 'GET', `/api/desktop/publish-tasks${query}`, { token })
  return body as { tasks?: PublishTask[]; revision: string; notModified: boolean }
}
const write = (path: string, body: object = {}) =>
  call(service, 'POST', `/api/desktop/${path}`, { token, body })

const taskThat = (matches: (task: PublishTask) => boolean) =>
  [...service.store.publishTasks.values()].find(matches)!
const seen = ({ attempt, updatedAt }: PublishTask) => ({
  expectedAttempt: attempt,
  expectedUpdatedAt: updatedAt,
  requestId: crypto.randomUUID(),
})

test.each(['?recordIndex=1', '?recordIndex=1&articleSummary=1'])(
  'the index of %s says the same as the full records, and says it once',
  async (query) => {
    const { tasks: records } = await read('')
    const index = await read(query)
    expect(index.tasks).toHaveLength(service.store.publishTasks.size)
    expect(records).toMatchObject(index.tasks!)

    const { revision } = index
    const again = await read(`${query}&knownRevision=${revision}`)
    expect(again).toMatchObject({ notModified: true, revision })
    expect(again).not.toHaveProperty('tasks')
    await write('publish-tasks/archive-attention')
    expect(await read(`${query}&knownRevision=${revision}`)).toMatchObject({ notModified: false })
  },
)

test('a week of the calendar begins and ends at midnight in Beijing', async () => {
  const { tasks } = await read('?scope=calendar&startDate=2026-03-05&endDate=2026-03-05')
  expect(tasks).toMatchObject([{ mode: 'scheduled', scheduledAt: '2026-03-05T01:30:00.000Z' }])
})

const checked = { confirmedNotPublished: true }
const retried = { acknowledgeDuplicateRisk: true }
const publishedAt = (url: string) => ({ result: 'published', confirmed: true, url })

test.each<[string, PublishTask['status'], string, object, Partial<PublishTask> | string]>([
  ['waiting tasks are cancelled at once', 'queued', 'cancel', {}, { status: 'cancelled' }],
  [
    'running tasks are only asked to stop',
    'running',
    'cancel',
    {},
    { status: 'running', cancelRequested: true },
  ],
  [
    'nothing that may be out is let go unchecked',
    'uncertain',
    'manage',
    { action: 'release' },
    'PUBLISH_RESULT_UNCERTAIN',
  ],
  [
    'what is certainly not out is let go',
    'uncertain',
    'manage',
    { action: 'release', ...checked },
    { status: 'cancelled' },
  ],
  [
    'published tasks keep their article',
    'published',
    'manage',
    { action: 'delete', ...checked },
    'PUBLISH_STATE_CONFLICT',
  ],
  [
    'a person confirms a post',
    'uncertain',
    'manual-result',
    publishedAt('https://zhihu.example/p/1'),
    { status: 'published', progress: 100, verification: 'user-confirmed' },
  ],
  [
    'failed tasks wait for their turn again',
    'failed',
    'retry',
    retried,
    { status: 'queued', error: '', finishedAt: '' },
  ],
  ['nothing is retried unchecked', 'failed', 'retry', {}, 'PUBLISH_RESULT_UNCERTAIN'],
  [
    'a retry is not moved into the past',
    'failed',
    'retry',
    { ...retried, date: '2026-03-04', time: '10:59' },
    'PUBLISH_SCHEDULE_EXPIRED',
  ],
])('%s', async (_behaviour, status, action, sent, outcome) => {
  const task = taskThat((one) => one.status === status && !one.archivedAt)
  const act = (expected: object) =>
    write(`publish-queue/${task.id}/${action}`, { ...expected, ...sent })
  // Whoever sees the task as it was a moment ago can't change it any more.
  const older = { ...seen(task), expectedUpdatedAt: '2026-03-01T00:00:00.000Z' }
  expect(await act(older)).toMatchObject({ status: 409, body: { code: 'PUBLISH_STATE_CONFLICT' } })
  const { body } = await act(seen(task))
  expect(body).toMatchObject(typeof outcome === 'string' ? { code: outcome } : outcome)
})

test('a deleted task comes back without its article', async () => {
  const task = taskThat(({ status }) => status === 'queued')
  const manage = async (action: string) =>
    (await write(`publish-queue/${task.id}/manage`, { action, ...seen(task) })).body
  const isDeleted = (deletedAt: unknown) => ({ manualResult: { disposition: { deletedAt } } })
  expect(await manage('delete')).toMatchObject(isDeleted(task.updatedAt))
  expect(await manage('restore')).toMatchObject(isDeleted(''))
  expect(await manage('restore')).toMatchObject({ code: 'PUBLISH_STATE_CONFLICT' })
})
