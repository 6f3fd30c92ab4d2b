/*
 * Checks the readers for the settings, the connection probe and the share records of Douyin
 * publishing. Each reply starts from a valid sample, and the refused cases spoil one member at a
 * time. The expected messages show which reader refuses, since each member has its own.
 */
import { expect, test } from 'vitest'
import {
  parseDouyinShareProbe,
  parseDouyinShareSettings,
  parseDouyinWorkShare,
  parseDouyinWorkShares,
} from './douyin-share.ts'

/**
 * The null update time is also what a reply without that member must give.
 */
const settings = {
  configured: true,
  enabled: false,
  clientKey: 'aw1',
  secretMasked: '****',
  hasSecret: true,
  apiBaseUrl: 'https://api.example',
  publicBaseUrl: 'https://c.example',
  webhookUrl: 'https://c.example/hook',
  version: 3,
  updatedAt: null,
}

const probe = {
  ok: true,
  checkedAt: '2026-03-01',
  apiBaseUrl: 'https://api.example',
  ticketExpiresIn: 7200,
}

const share = {
  id: 's1',
  workId: 'w1',
  requestId: 'r1',
  title: '护嗓',
  hashtags: ['健康'],
  imageIds: ['i1'],
  schemaUrl: 'snssdk1128://openplatform/share',
  status: 'pending',
  verification: '',
  douyinShareId: '1',
  douyinItemId: '',
  douyinOpenId: '',
  createdAt: '2026-03-01',
  expiresAt: '2026-03-02',
  publishedAt: null,
  updatedAt: '2026-03-01',
}

test('replies come through whole, without what they say beyond', () => {
  // The client secret is no known member, so it must not reach the result.
  expect(parseDouyinShareSettings({ ...settings, clientSecret: 'x' })).toStrictEqual(settings)
  // The sample has no capability members. Strict equality also proves that they stay absent
  // instead of turning up as undefined.
  expect(parseDouyinShareProbe(probe)).toStrictEqual(probe)
  const approved = { ...probe, capabilityStatus: 'ready', capabilityMessage: '已开通' }
  expect(parseDouyinShareProbe(approved)).toStrictEqual(approved)
  // The two texts that the reply lacks become empty strings.
  expect(parseDouyinWorkShares({ available: true, shares: [share] })).toStrictEqual({
    available: true,
    unavailableReason: '',
    suggestedTitle: '',
    shares: [share],
  })
})

test('a time that the service leaves out has not come yet', () => {
  // Taking the member out of the sample stands for a reply that leaves it out; the result must
  // have null there again.
  const { updatedAt: _updatedAt, ...unsaved } = settings
  const { publishedAt: _publishedAt, ...pending } = share
  expect(parseDouyinShareSettings(unsaved)).toStrictEqual(settings)
  expect(parseDouyinWorkShare(pending)).toStrictEqual(share)
})

/**
 * Returns a function, so that the parser runs inside the assertion that awaits its error.
 */
const withShare = (change: object) => () =>
  parseDouyinWorkShares({ available: true, shares: [{ ...share, ...change }] })

// A status can fail in two ways: null is no text and gets the format message, while "failed" is a
// text but none of the known statuses.
test.each([
  ['抖音开放平台配置无效', () => parseDouyinShareSettings(null)],
  ['密钥状态格式无效', () => parseDouyinShareSettings({ ...settings, hasSecret: 1 })],
  ['配置版本无效', () => parseDouyinShareSettings({ ...settings, version: -1 })],
  ['抖音开放平台连通性检测状态无效', () => parseDouyinShareProbe({ ...probe, ok: false })],
  [
    '抖音开放平台能力开通状态无效',
    () => parseDouyinShareProbe({ ...probe, capabilityStatus: 'soon' }),
  ],
  ['抖音扫码发布记录列表无效', () => parseDouyinWorkShares({ available: true })],
  ['话题标签列表无效', withShare({ hashtags: [1] })],
  ['发布状态格式无效', withShare({ status: null })],
  ['抖音扫码发布状态无效', withShare({ status: 'failed' })],
  ['抖音扫码发布确认方式无效', withShare({ verification: 'guess' })],
  ['发布时间格式无效', withShare({ publishedAt: 0 })],
])('%s', (message, parse) => {
  expect(parse).toThrow(message)
})
