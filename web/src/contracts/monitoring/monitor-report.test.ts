/*
 * Checks what a shared report shows to visitors, and which message a reply gets when its task or
 * report can't be used.
 */
import { expect, test } from 'vitest'
import { parsePublicMonitorReport } from './monitor-report.ts'

const report = { results: [{ id: 'r1' }], summary: { total: 1 }, generatedAt: '2026-03-01' }
const task = { id: 'm1', brandName: '品牌', engines: ['doubao'] }

test('visitors see the report without the attribution', () => {
  const results = [{ id: 'r1', citationAttribution: { own: 1 } }]
  const reply = { task, report: { ...report, results, attribution: { own: 1 } } }
  expect(parsePublicMonitorReport(reply)).toStrictEqual({
    task,
    report,
    share: { createdAt: '', expiresAt: null },
  })
})

// The second reply lacks a summary. The third has a complete report, but its task has no brand
// name, hence the other message.
test.each([
  ['分享报告不存在或已被撤销', null],
  ['分享报告不存在或已被撤销', { task, report: { results: [] } }],
  ['分享报告内容无效', { task: { id: 'm1' }, report }],
])('%s', (message, reply) => {
  expect(() => parsePublicMonitorReport(reply)).toThrow(message)
})
