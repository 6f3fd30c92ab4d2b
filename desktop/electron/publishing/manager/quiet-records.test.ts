import { expect, test } from 'vitest'
import { QuietRecords } from './quiet-records.ts'
import { readTaskRow } from './task-row.ts'

test('a task is quiet only while neither its row nor its record changes', () => {
  let revision = 0
  const quiet = new QuietRecords({ revision: () => revision })
  const row = readTaskRow({ id: 'task', status: 'failed', attempt: 1, updatedAt: '2026-03-01' })
  const note = quiet.examine(row)
  revision += 1
  note()
  expect(quiet.has(row), 'written while it was read').toBe(false)

  quiet.examine(row)()
  const changes = [{}, { status: 'queued' }, { attempt: 2 }, { updatedAt: '2026-03-02' }]
  expect(changes.map((change) => quiet.has({ ...row, ...change }))).toEqual([
    true,
    false,
    false,
    false,
  ])
  revision += 1
  expect(quiet.has(row)).toBe(false)
})
