/*
 * Checks the messages around clearing a word library: the preview, the confirmed request and the
 * receipt. Valid ones must come through unchanged, and each refused case alters one part of a
 * valid value.
 */
import { expect, test } from 'vitest'
import {
  buildWordLibraryClear,
  parseWordLibraryClearPreview,
  parseWordLibraryClearReceipt,
} from './word-library.ts'

/**
 * Any 64 hexadecimal digits have the form of a SHA-256 digest, which is all that is checked of a
 * version.
 */
const version = 'a'.repeat(64)
const counts = { keywords: 3, questions: 12, prefixes: 0, suffixes: 1 }

const form = { scope: 'all', version, requestId: 'request-1', confirmation: '清空' }

const preview = {
  ownerId: 'u1',
  scope: 'all',
  version,
  counts,
  affectedArticles: 4,
  affectedTemplates: 2,
  blockers: [{ kind: 'monitor', count: 1, message: '监控任务正在使用', href: '/monitor' }],
}

const receipt = {
  requestId: 'request-1',
  scope: 'all',
  deleted: counts,
  affectedTemplates: 2,
  replayed: false,
}

test('a library is cleared in three steps, each of which comes through whole', () => {
  expect(parseWordLibraryClearPreview(preview)).toStrictEqual(preview)
  expect(buildWordLibraryClear(form)).toStrictEqual(form)
  expect(parseWordLibraryClearReceipt(receipt)).toStrictEqual(receipt)
})

// An extra member such as `force` leads to the same message as a wrong confirmation, because one
// condition covers both.
test.each([
  ['请输入“清空”确认本次操作', { ...form, confirmation: '清除' }],
  ['请输入“清空”确认本次操作', { ...form, force: true }],
  ['请选择要清空的词库', { ...form, scope: 'articles' }],
  ['请重新预览清空范围', { ...form, version: '' }],
  ['生成请求标识格式无效', { ...form, requestId: '' }],
])('nothing is cleared: %s', (message, values) => {
  expect(() => buildWordLibraryClear(values)).toThrow(message)
})

const withBlocker = (change: object) => ({
  ...preview,
  blockers: [{ ...preview.blockers[0], ...change }],
})

// "/website" is a known page, but it belongs to another kind than "monitor", so the pair is
// refused.
test.each([
  ['词库清空参数无效', null],
  ['词库预览响应无效', { ...preview, ownerId: '' }],
  ['词库引用响应无效', withBlocker({ href: '/website' })],
  ['词库引用响应无效', withBlocker({ message: '' })],
  ['词库数量无效', { ...preview, counts: { ...counts, keywords: -1 } }],
  ['词库清空参数无效', { ...preview, counts: null }],
])('a preview is refused: %s', (message, reply) => {
  expect(() => parseWordLibraryClearPreview(reply)).toThrow(message)
})

// Zero is not taken for false.
test('a receipt must tell whether it is a repeated one', () => {
  expect(() => parseWordLibraryClearReceipt({ ...receipt, replayed: 0 })).toThrow(
    '词库清空回执无效',
  )
})
