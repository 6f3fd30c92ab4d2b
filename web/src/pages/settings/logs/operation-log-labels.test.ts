import { expect, test } from 'vitest'
import { categoryLabel, operationActionText } from './operation-log-labels.ts'
import { relativeLogTime } from './relative-log-time.ts'

test.each([
  ['发布任务 observed-complete', '回查确认已发表'],
  ['发布任务 archive', '发布任务 archive'],
  ['release', '退回预留'],
  ['describe image', '生成图片描述'],
  ['constructor', 'constructor'],
])('the action %j reads %j', (action, text) => {
  expect(operationActionText(action)).toBe(text)
})

test.each([
  ['monitor', 'VYR监控'],
  ['website-domain', '官网域名'],
  ['toString', ''],
])('the category %j is called %j', (category, label) => {
  expect(categoryLabel(category)).toBe(label)
})

// Without a zone these are times of this computer, wherever the test runs.
const NOW = new Date('2026-03-11T12:00:00')

test.each([
  ['2026-03-11T12:00:05', { ago: '刚刚', at: '今天 12:00:05' }],
  ['2026-03-11T11:00:01', { ago: '59分钟前', at: '今天 11:00:01' }],
  ['2026-03-10T12:00:01', { ago: '23小时前', at: '3/10 12:00:01' }],
  ['2026-03-09T09:08:07', { ago: '2天前', at: '3/9 09:08:07' }],
  ['昨天', { ago: '未知时间', at: '' }],
])('%s', (time, shown) => {
  expect(relativeLogTime(time, NOW)).toEqual(shown)
})
