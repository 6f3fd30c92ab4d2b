import { writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../core/testing.ts'
import { refusal } from '../testing.ts'
import { PublishingQueuePreferences } from './publishing-queue-preferences.ts'

const OPTIONS = { enabled: true, mode: 'automatic', imagePolicy: 'text-only' }
const dailySchedule = { startDate: '2026-03-05' }

function settingsOf(stored: object, padding = '') {
  const root = temporaryFolder()
  const preferences = new PublishingQueuePreferences(root)
  writeFileSync(preferences.file('owner'), JSON.stringify(stored) + padding)
  return preferences.settings('owner')
}

test('the opt-in of the first version runs with a review', async () => {
  expect(await settingsOf({ version: 1, enabled: true })).toEqual({
    enabled: true,
    mode: 'review',
    imagePolicy: 'require-images',
  })
})

test.each([
  ['a first version with options', { version: 1, ...OPTIONS }, ''],
  ['a second version with a schedule', { version: 2, ...OPTIONS, dailySchedule }, ''],
  ['a third version without one', { version: 3, ...OPTIONS, dailySchedule: null }, ''],
  ['a schedule under review', { version: 3, ...OPTIONS, dailySchedule, mode: 'review' }, ''],
  ['an opt-in that is no boolean', { version: 1, enabled: 'true' }, ''],
  ['too long a file', { version: 1, enabled: true }, ' '.repeat(500)],
])('%s is unreadable', async (_what, stored, padding) => {
  await expect(settingsOf(stored, padding)).rejects.toEqual(refusal('QUEUE_SETTINGS_UNREADABLE'))
})
