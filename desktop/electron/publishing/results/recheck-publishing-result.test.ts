import { describe, expect, test, vi } from 'vitest'
import type { PublishingJournalRecord, ReceiptCheckpoint } from '../journal/journal-record.ts'
import { publishFail } from '../publishing-error.ts'
import type { CheckpointRecovery, ResultSource } from './result-source.ts'
import { recheckPublishingResult, type RecheckOptions } from './recheck-publishing-result.ts'
import { ARTICLE, listedPlatform, OTHER_POST, PaperWindow, POST, RECEIPT } from './testing.ts'

function recheck(
  row: ResultSource | undefined,
  window: PaperWindow,
  options: Partial<RecheckOptions> = {},
) {
  const claim = { task: { platformKey: 'zhihu' }, article: ARTICLE }
  return recheckPublishingResult(
    { zhihu: row },
    {
      ...window.options(),
      record: { claim, receiptCheckpoint: { url: POST } } as PublishingJournalRecord,
      task: { status: 'uncertain', createdAt: '' },
      ...options,
    },
  ).catch((error: Error & { code: string }) => error.code)
}

test.each([
  [
    'is tried in fresh windows until the time is up',
    'ZH_LOAD_FAILED',
    0,
    'ZH_RECHECK_TIMEOUT',
    [0, 10, 30, 70, 130, 190],
  ],
  [
    'is pending once the observation is over',
    'ZH_LOAD_FAILED',
    20_000,
    { pending: true, state: 'network-wait' },
    [0, 10, 30],
  ],
  ["ends the recheck if it is CSDN's", 'CSDN_LOAD_FAILED', 0, 'CSDN_LOAD_FAILED', [0]],
])('a failed load %s', async (_behaviour, code, observationMs, answer, seconds) => {
  const window = new PaperWindow({})
  window.load = async () => publishFail(code, '')
  expect(await recheck(listedPlatform(), window, { observationMs, timeoutMs: 200_000 })).toEqual(
    answer,
  )
  expect(window.steps).toEqual(seconds.map((second) => `${second} closed`))
  expect(window.bundles).toBe(1)
  expect(window.elapsedMs).toBeLessThanOrEqual(200_000)
})

test('a platform without a row is refused', async () => {
  expect(await recheck(undefined, new PaperWindow({}))).toBe('RESULT_RECHECK_UNSUPPORTED')
})

describe('a platform that is read by its checkpoint', () => {
  const rowWith = (url: string | undefined, recover: (options: CheckpointRecovery) => unknown) => ({
    publicUrl: listedPlatform().publicUrl,
    checkpoint: {
      read: () => (url ? ({ url } as ReceiptCheckpoint) : null),
      recover: async (options: CheckpointRecovery) => (await recover(options), RECEIPT),
    },
  })
  const task = { status: 'published', createdAt: '', publishedUrl: `${POST}?from=share` }

  test.each([
    [POST, RECEIPT],
    [OTHER_POST, 'RECEIPT_RECOVERY_UNAVAILABLE'],
    [undefined, 'RECEIPT_RECOVERY_UNAVAILABLE'],
  ])('needs that of the published post (%s)', async (url, answer) => {
    expect(
      await recheck(
        rowWith(url, () => {}),
        new PaperWindow({}),
        { task },
      ),
    ).toEqual(answer)
  })

  test('has its task checked every fifteen seconds at most, and is not tried again', async () => {
    const window = new PaperWindow({})
    const verify = vi.fn()
    const row = rowWith(POST, async (recovery) => {
      for (; window.elapsedMs < 20_000; window.elapsedMs += 1000) await recovery.verify()
      publishFail('CLOUD_UNAVAILABLE', '')
    })
    expect(await recheck(row, window, { verify })).toBe('CLOUD_UNAVAILABLE')
    expect(verify).toHaveBeenCalledTimes(2)
  })
})
