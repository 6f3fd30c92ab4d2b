import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { contentHash } from '../../publishing/content/content-hash.ts'
import type { Claim, PublishingJournalRecord } from '../../publishing/journal/journal-record.ts'
import { ZHIHU_CHECKPOINTS as format } from './zhihu-receipt-checkpoint.ts'

const article = {
  title: '标题',
  content: '<p>正文</p>',
  contentHash: contentHash('标题', '<p>正文</p>'),
}
const prepared = { title: '标题', text: '正文' }
const fields = {
  nonce: randomUUID(),
  url: 'https://zhuanlan.zhihu.com/p/12',
  ...prepared,
  contentHash: article.contentHash,
}
const claim: Claim = {
  attempt: 1,
  leaseToken: 'lease',
  leaseExpiresAt: '2026-01-01T00:01:00.000Z',
  task: {
    id: 't',
    platformKey: 'zhihu',
    accountId: 'a',
    platformAccountId: 'p',
    accountName: '',
    title: '标题',
    declareAI: false,
  },
  article,
}
const record: PublishingJournalRecord = {
  version: 1,
  ownerId: 'o',
  taskId: 't',
  deviceId: 'd',
  requestId: 'r',
  phase: 'executing',
  updatedAt: '2026-01-01T00:00:00.000Z',
  credentialSavedAt: '2025-12-31T00:00:00.000Z',
  claim,
}
const checkpoint = format.create(format.createCandidate(fields), record, prepared)
const stored: object = JSON.parse(JSON.stringify(checkpoint))

test('a stored checkpoint reads back as a genuine one in its own record, in any later phase', () => {
  const read = format.read(stored, { ...record, phase: 'uncertain' })
  expect(read).toMatchObject({ version: 4, attempt: 1, ...fields })
  expect([format.isCheckpoint(read), format.isCheckpoint(stored)]).toEqual([true, false])
})

test.each([
  ['another lease', {}, { claim: { ...claim, leaseToken: 'next' } }],
  ['another attempt', { attempt: 2 }, { claim: { ...claim, attempt: 2 } }],
  ['another login', {}, { credentialSavedAt: '2026-01-01T00:00:00.000Z' }],
  ['another image policy', {}, { imagePolicy: 'text-only' as const }],
  ['a record without its claim', {}, { claim: undefined }],
  ['another address', { url: 'https://zhuanlan.zhihu.com/p/13' }, {}],
  ['another owner', { ownerId: 'x' }, {}],
  ['a further member', { note: '' }, {}],
])('with %s it reads as nothing', (_change, edited, moved) => {
  expect(format.read({ ...stored, ...edited }, { ...record, ...moved })).toBeNull()
})

test('only a genuine candidate of the prepared content becomes a checkpoint, and only past the boundary', () => {
  const candidate = format.createCandidate(fields)
  expect(format.create({ ...candidate }, record, prepared)).toBeNull()
  expect(format.create(candidate, record, { ...prepared, text: '别的' })).toBeNull()
  expect(format.create(candidate, { ...record, phase: 'preparing' }, prepared)).toBeNull()
})

test.each([
  ['a query', { ...fields, url: `${fields.url}?a` }],
  ['half an emoji', { ...fields, text: '\uD83D' }],
  ['a computed member', Object.defineProperty({ ...fields }, 'text', { get: () => '正文' })],
  ['a proxy', new Proxy(fields, {})],
])('a candidate with %s is refused', (_what, input) => {
  expect(() => format.createCandidate(input)).toThrow('Invalid Zhihu receipt candidate')
})
