import { expect, test } from 'vitest'
import { createDemoService } from '../../app.ts'
import { sha256Hex } from '../../support/bytes.ts'
import { call, signIn } from '../../testing.ts'
import { LEASE_MS } from './publish-leases.ts'
import type { PublishTask } from './publish-tasks.ts'

/** A computer that has claimed the task that is due on Toutiao. */
async function claimed() {
  let time = Date.parse('2026-03-04T03:00:00.000Z')
  const service = createDemoService({ clock: () => time })
  const { token } = await signIn(service, 'client')
  const tasks = [...service.store.publishTasks.values()]
  const task = tasks.find(
    ({ status, platformKey }) => status === 'queued' && platformKey === 'toutiao',
  )!
  const post = async (step: string, sent: object, device = 'first') => {
    const { body } = await call(service, 'POST', `/api/desktop/publish-queue/${task.id}/${step}`, {
      token,
      body: { imagePolicyProtocol: 1, ...sent },
      headers: { 'x-vyr-desktop-device-id': device },
    })
    return body
  }
  const { attempt, leaseToken, article } = await post('claim', { requestId: 'nonce' })
  const { contentHash } = article as { contentHash: string }
  const step = (name: string, sent = {}, device?: string) =>
    post(name, { attempt, leaseToken, contentHash, ...sent }, device)
  const list = async (query: string) => {
    const { body } = await call(service, 'GET', `/api/desktop/publish-tasks?${query}`, { token })
    return body as { tasks: PublishTask[]; nextCursor?: string }
  }
  return { tasks, task, post, step, list, wait: (ms: number) => (time += ms) }
}

test('a task has one holder, for as long as that renews its lease', async () => {
  const { post, step, wait } = await claimed()
  wait(LEASE_MS - 1)
  await step('progress', { progress: 20 })
  wait(LEASE_MS - 1)
  expect(await post('claim', { requestId: 'other' })).toMatchObject({
    code: 'PUBLISH_STATE_CONFLICT',
  })
  expect(await step('submit', {}, 'second')).toMatchObject({ code: 'PUBLISH_DEVICE_MISMATCH' })
  wait(1)
  expect(await post('claim', { requestId: 'other' }, 'second')).toMatchObject({ attempt: 2 })
  expect(await step('submit')).toMatchObject({ code: 'PUBLISH_LEASE_ENDED' })
})

test('a receipt needs a grant, counts after the lease, and has one address', async () => {
  const { step, wait, list, task } = await claimed()
  const url = 'https://www.toutiao.com/article/1/'
  expect(await step('complete', { url })).toMatchObject({ code: 'PUBLISH_STATE_CONFLICT' })
  await step('submit')
  wait(LEASE_MS)
  expect((await list(`taskId=${task.id}`)).tasks).toMatchObject([{ status: 'uncertain' }])
  expect(await step('complete', { url })).toMatchObject({ status: 'published', publishedUrl: url })
  expect(await step('complete', { url: `${url}2` })).toMatchObject({
    code: 'PUBLISH_RECEIPT_CONFLICT',
  })
})

test('after its lease a failure counts only for the version of the task that it names', async () => {
  const { step, wait, task } = await claimed()
  const report = { reason: 'interrupted', outcome: 'uncertain', expectedUpdatedAt: task.updatedAt }
  wait(LEASE_MS)
  expect(await step('fail', report)).toMatchObject({ code: 'PUBLISH_STATE_CONFLICT' })
  expect(await step('fail', { ...report, expectedUpdatedAt: task.updatedAt })).toMatchObject({
    status: 'uncertain',
  })
})

test('pages hold every task once, and a scan what is open or known to the computer', async () => {
  const { tasks, list } = await claimed()
  const first = await list('pageSize=50')
  const rest = await list(`pageSize=100&afterTaskId=${first.nextCursor}`)
  const ids = (rows: PublishTask[]) => rows.map(({ id }) => id).toSorted()
  expect([ids([...first.tasks, ...rest.tasks]), rest.nextCursor]).toEqual([ids(tasks), undefined])

  const known = tasks.find(({ status }) => status === 'published')!
  const scan = await list(`queueScan=1&journalHash=${await sha256Hex(known.id)}`)
  const open = tasks.filter(({ status }) => !['published', 'failed', 'cancelled'].includes(status))
  expect(ids(scan.tasks)).toEqual(ids([known, ...open]))
})
