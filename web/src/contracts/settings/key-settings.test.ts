import { expect, test } from 'vitest'
import { parseArticleSyncSettings, parseMonitorSettings } from './key-settings.ts'

const article = { configured: true, source: 'owner', articleApiKeyPrefix: 'ak_1', lastUsedAt: '' }
const monitor = { configured: false, source: 'saved', monitorApiKeyPrefix: 'mk_1', lastUsedAt: '' }

test('settings come through whole', () => {
  expect(parseArticleSyncSettings({ ...article, unavailable: false })).toStrictEqual(article)
  const lost = { ...monitor, unavailable: true }
  expect(parseMonitorSettings(lost)).toStrictEqual(lost)
})

test('only the source of articles may be one that this console does not know', () => {
  const source = (configured: boolean) =>
    parseArticleSyncSettings({ configured, source: 'other' }).source
  expect([source(true), source(false)]).toEqual(['key', 'none'])
  expect(() => parseMonitorSettings({ ...monitor, source: 'key' })).toThrow('监控设置响应无效')
})

test('settings that do not tell whether there is a key are refused', () => {
  expect(() => parseArticleSyncSettings({ source: 'key' })).toThrow('文章同步设置响应无效')
  expect(() => parseMonitorSettings({ source: 'saved' })).toThrow('监控设置响应无效')
})
