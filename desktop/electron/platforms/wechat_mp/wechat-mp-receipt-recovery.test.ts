import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { contentHash } from '../../publishing/content/content-hash.ts'
import type { PublishingJournalRecord } from '../../publishing/journal/journal-record.ts'
import { ORIGIN } from './wechat-mp-addresses.ts'
import { WECHAT_MP_CHECKPOINTS as format } from './wechat-mp-receipt-checkpoint.ts'
import { recoverWechatMpReceipt } from './wechat-mp-receipt-recovery.ts'

const url = `${ORIGIN}/s/Qx7_kR-1`
const GIF = 'https://mmbiz.qpic.cn/sz_mmbiz_gif/a'
const article = { title: ' 标题', content: '正文', contentHash: contentHash(' 标题', '正文') }
const content = { title: '标题', text: '正文', html: '<p>正文</p>' }
const post = {
  nonce: randomUUID(),
  url,
  ...content,
  markers: ['one', 'two'],
  imageKeys: [GIF, `${GIF}2`],
  contentHash: article.contentHash,
}

function recordTitled(title: string) {
  const account = { platformKey: 'wechat_mp', accountId: 'a', platformAccountId: 'p' }
  const task = { id: 't', ...account, title, declareAI: false }
  const ids = { ownerId: 'o', taskId: 't', deviceId: 'd', requestId: 'r' }
  const claim = { attempt: 1, leaseToken: 'lease', task, article }
  return {
    ...ids,
    phase: 'executing',
    credentialSavedAt: '2026-01-01',
    claim,
  } as PublishingJournalRecord
}

const checkpoint = format.create(format.createCandidate(post), recordTitled(article.title), {
  ...content,
  images: post.markers.map((marker) => ({ marker })),
})

test('a checkpoint takes a GIF and a title with outer blanks, and is bound to that very title', () => {
  const stored = structuredClone(checkpoint)
  expect(format.read(stored, recordTitled(article.title))).toMatchObject({ version: 3, ...post })
  expect(format.read(stored, recordTitled('标题 '))).toBeNull()
})

test.each([
  { markers: ['one', 'one'] },
  { markers: ['one'] },
  { imageKeys: [GIF, `${GIF}/640`] },
  { url: `${url}?token=1&lang=zh_CN` },
])('no candidate has %j', (change) => {
  expect(() => format.createCandidate({ ...post, ...change })).toThrow('Invalid WeChat receipt')
})

test('recovery needs two reads of its own post in a row, and reloads no page that needs a person', async () => {
  const diagnostic = { publicTitleMatch: true, publicTextMatch: true, publicImagesMatch: false }
  const ours = { published: true, url, diagnostic }
  const reads = [ours, { published: true, url: `${url}2` }, ours, ours]
  const states = ['verification', 'normal']
  const log: unknown[] = []
  let clock = 0
  const browser = {
    window: { webContents: { isLoadingMainFrame: () => false } },
    url: () => url,
    load: async () => log.push('load'),
    dispose: async () => log.push('dispose'),
    readResultState: async () => ({ state: states.shift() }),
    async command(name: string) {
      if (name !== 'public') return log.push('reveal')
      clock += 30_000
      return reads.shift()
    },
  }
  const receipt = await recoverWechatMpReceipt({
    checkpoint,
    signal: new AbortController().signal,
    assertCurrent() {},
    onWindowReady() {},
    onObservation: (record: unknown) => log.push(record),
    openWindow: async () => browser,
    pollMs: 1,
    now: () => clock,
  } as never)
  expect(receipt).toEqual({ url, contentHash: article.contentHash })
  const observation = {
    code: 'WX_PUBLIC_INTEGRITY_PENDING',
    diagnostic: { ...diagnostic, publicUrl: url, observation: true },
  }
  expect(log).toEqual(['load', 'reveal', 'reveal', 'load', 'dispose', observation])
})
