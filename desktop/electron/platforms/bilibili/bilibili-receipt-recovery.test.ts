import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { contentHash } from '../../publishing/content/content-hash.ts'
import type { PublishingJournalRecord } from '../../publishing/journal/journal-record.ts'
import { builtinPageScripts } from '../../publishing/scripts/page-scripts.ts'
import { BILIBILI_CHECKPOINTS as format } from './bilibili-receipt-checkpoint.ts'
import { recoverBilibiliReceipt } from './bilibili-receipt-recovery.ts'

const url = 'https://www.bilibili.com/opus/12'
const article = { title: '标题', content: '正文', contentHash: contentHash('标题', '正文') }
const imageKeys = ['https://a.cn/1.png', 'https://a.cn/2.png']
const fields = {
  nonce: randomUUID(),
  url,
  title: '标题',
  text: '正文',
  imageKeys,
  contentHash: article.contentHash,
}
const task = {
  id: 't',
  platformKey: 'bilibili',
  accountId: 'a',
  platformAccountId: 'p',
  title: '标题',
  declareAI: false,
}
const record = {
  ownerId: 'o',
  taskId: 't',
  deviceId: 'd',
  requestId: 'r',
  phase: 'executing',
  credentialSavedAt: '2026-01-01T00:00:00.000Z',
  claim: { attempt: 1, leaseToken: 'lease', task, article },
} as PublishingJournalRecord

const checkpointFor = (images: readonly unknown[]) =>
  format.create(format.createCandidate(fields), record, { ...fields, images })

function recover(checkpoint: unknown, reads: boolean[], shown = url) {
  const browser = {
    load: async () => {},
    dispose: async () => {},
    url: () => shown,
    command: async () => ({ matches: reads.shift(), url }),
  }
  return recoverBilibiliReceipt({
    checkpoint: checkpoint as never,
    cookies: [],
    pageScripts: builtinPageScripts('bilibili'),
    signal: new AbortController().signal,
    assertCurrent() {},
    onObservation() {},
    onWindowReady() {},
    openWindow: async () => browser as never,
    pollMs: 1,
  })
}

test('a checkpoint holds for its own images, in their order', () => {
  const stored = structuredClone(checkpointFor(imageKeys))
  expect(format.read(stored, record)).toMatchObject({ version: 1, ...fields })
  expect(format.read({ ...stored, imageKeys: imageKeys.toReversed() }, record)).toBeNull()
  expect(checkpointFor([])).toBeNull()
  expect(() => format.createCandidate({ ...fields, imageKeys: ['https://a.cn/1.png?a'] })).toThrow(
    'Invalid Bilibili receipt candidate',
  )
})

test.each([
  ['outer blanks', ' 标题\u3000', true],
  ['other words', '标题二', false],
])('a task whose title has %s', (_difference, title, bound) => {
  const titled = {
    ...record,
    claim: { ...record.claim, task: { ...task, title } },
  } as typeof record
  const made = format.create(format.createCandidate(fields), titled, {
    ...fields,
    images: imageKeys,
  })
  expect(format.read(structuredClone(made), titled) !== null).toBe(bound)
})

test('only two matching reads in a row give the receipt', async () => {
  const reads = [true, false, true, true]
  const receipt = await recover(checkpointFor(imageKeys), reads)
  expect([receipt, reads]).toEqual([{ url, contentHash: article.contentHash }, []])
})

test.each([
  ['RECEIPT_RECOVERY_UNAVAILABLE', { ...checkpointFor(imageKeys) }, url],
  ['BL_RECOVERY_URL_CHANGED', checkpointFor(imageKeys), `${url}3`],
])('a page that matches is still refused with %s', async (code, checkpoint, shown) => {
  await expect(recover(checkpoint, [true, true], shown)).rejects.toMatchObject({ code })
})
