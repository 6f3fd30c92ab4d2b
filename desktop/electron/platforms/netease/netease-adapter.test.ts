import { expect, test } from 'vitest'
import { scriptedRun } from '../kit/testing.ts'
import { NeteasePublishingAdapter } from './netease-adapter.ts'

test('a page that stays blank is reloaded once', async () => {
  let reloads = 0
  const { request, options } = scriptedRun(
    'netease',
    { inspect: { blank: true } },
    {
      diagnostic: () => ({ resourceFailureCount: 1, scriptErrorCount: 1 }),
      reloadEditor: async () => (reloads += 1),
    },
  )
  const adapter = new NeteasePublishingAdapter({ ...options, startupBlankMs: 100 })
  await expect(adapter.execute(request)).rejects.toMatchObject({
    code: 'NE_LOAD_FAILED',
    diagnostic: { reason: 'page-load-failed', recoveryAttempts: 1 },
  })
  expect(reloads).toBe(1)
})

test.each([
  [{ enrollmentRequired: true }, 'NE_ACCOUNT_SETUP_REQUIRED'],
  [{ ready: true, empty: true, titleMax: 64 }, 'NE_TITLE_INVALID'],
  [{ ready: true, empty: true, titleMax: 80 }, 'NE_FILL_FAILED'],
])('a title of 65 characters in an editor that says %j', async (inspect, code) => {
  const { request, options } = scriptedRun('netease', { inspect })
  const article = { ...request.article, title: '字'.repeat(65) }
  const done = new NeteasePublishingAdapter(options).execute({ ...request, article })
  await expect(done).rejects.toMatchObject({ code })
})
