import { readdirSync, renameSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { plainEncryption, temporaryFolder } from '../../../core/testing.ts'
import type { PublishingContext } from '../../publishing-context.ts'
import { refusal } from '../../testing.ts'
import { PublishingDailyLimits } from './publishing-daily-limits.ts'

const SCHEDULE = { startDate: '2026-03-05' }
const context = {
  ownerId: 'owner',
  apiBase: 'https://one',
  assertCurrent() {},
} as PublishingContext
const LIMIT = refusal('DAILY_PUBLISH_LIMIT')

function setUp() {
  const root = temporaryFolder()
  const clock = { beijing: '', afterWrite: '' }
  const limits = new PublishingDailyLimits({
    root,
    now: () => Date.parse(`2026-03-${clock.beijing}+08:00`),
    encryption: {
      ...plainEncryption,
      encryptString(text) {
        clock.beijing = clock.afterWrite || clock.beijing
        return plainEncryption.encryptString(text)
      },
    },
  })
  const submit = async (beijing: string, id: string, attempt = 1) => {
    clock.beijing = beijing
    await limits.guard(context, SCHEDULE)({ id, platformKey: 'zhihu', accountId: 'a' }, attempt)
  }
  const used = async () => (await limits.read(context)).entries.map(({ taskId }) => taskId)
  return { root, clock, submit, used }
}

test.each([
  ['another task in the same slot', '06T11:59', 'other', 1],
  ['a new attempt in the same slot', '06T11:59', 'first', 2],
  ['the same attempt in the next slot', '06T12:00', 'first', 1],
  ['a task at night', '07T07:59', 'other', 1],
  ['a task on a clock that was set back', '05T19:00', 'other', 1],
])('%s is refused', async (_what, beijing, id, attempt) => {
  const { submit, used } = setUp()
  await submit('06T08:00', 'first')
  await submit('06T08:01', 'first')
  await expect(submit(beijing, id, attempt)).rejects.toEqual(LIMIT)
  expect(await used()).toEqual(['first'])
})

test('of two submissions at once only one gets the slot', async () => {
  const { submit } = setUp()
  const results = await Promise.allSettled([submit('05T08:00', 'a'), submit('05T08:00', 'b')])
  expect(results.map(({ status }) => status)).toEqual(['fulfilled', 'rejected'])
})

test('a slot that ends while it is recorded is used, and permits nothing', async () => {
  const { clock, submit, used } = setUp()
  clock.afterWrite = '05T12:00'
  await expect(submit('05T11:59', 'late')).rejects.toEqual(LIMIT)
  expect(await used()).toEqual(['late'])
})

test('slots are remembered for three days', async () => {
  const { submit, used } = setUp()
  for (const day of ['05', '06', '07', '08']) await submit(`${day}T08:00`, day)
  expect(await used()).toEqual(['06', '07', '08'])
})

test('a link in the place of the record stops submissions', async () => {
  const { root, submit } = setUp()
  await submit('05T08:00', 'first')
  const name = readdirSync(root, { recursive: true }).find((path) => path.includes('.bin'))
  const record = join(root, String(name))
  renameSync(record, join(root, 'moved'))
  symlinkSync(join(root, 'moved'), record)
  const unreadable = refusal('DAILY_PUBLISH_RECORD_UNREADABLE')
  await expect(submit('05T12:00', 'next')).rejects.toEqual(unreadable)
})
