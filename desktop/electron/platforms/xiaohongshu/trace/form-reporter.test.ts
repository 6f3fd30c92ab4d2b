import { expect, test } from 'vitest'
import { createXiaohongshuFormReporter, safeXiaohongshuFormTrace } from './form-reporter.ts'

const UNREAD = {
  command: 'layout-compare',
  reason: 'layout-unavailable',
  matches: false,
  readerReason: 'layout-missing',
}
const END = {
  command: 'preparation-finished',
  reason: 'layout-readback-timeout',
  preparationStage: 'layout',
}

function reported(...rows: unknown[]) {
  const lines: string[] = []
  const reporter = createXiaohongshuFormReporter((line) => lines.push(line))
  rows.forEach(reporter.report)
  return { lines, ...reporter }
}

test('the description names the last step and the end, and nothing counts after the end', () => {
  expect(reported().describe()).toBe('')
  expect(reported(UNREAD, END, { command: 'layout-read' }).describe()).toBe(
    '（核对步骤：排版内容核对；状态：layout-unavailable；读回原因：layout-missing；准备终态：排版；状态：layout-readback-timeout）',
  )
  expect(reported({ command: END.command, ready: true }).describe()).toBe(
    '（准备终态：准备结束；状态：ready）',
  )
})

test('only known words, flags and small counts are printed, and each change once', () => {
  const leaky = {
    command: 'layout-read',
    reason: '标题',
    title: '标题',
    clicked: '是',
    ready: true,
  }
  const counted = { ...UNREAD, command: 'layout-begin', cardCount: 3, imageCount: 101 }
  expect(reported({ command: 'toString' }, leaky, counted, leaky, counted).lines).toEqual([
    '[VYR_XHS_FORM] {"command":"layout-read","reason":"unclassified","ready":true}',
    '[VYR_XHS_FORM] {"command":"layout-begin","reason":"layout-unavailable","matches":false,"cardCount":3}',
  ])
})

test('the last of 120 lines is kept for the end', () => {
  const polls = Array.from({ length: 200 }, (_none, at) => ({
    command: 'layout-read',
    ready: at % 2 === 0,
  }))
  const { lines } = reported(...polls, UNREAD, END)
  expect(lines).toHaveLength(120)
  expect(lines.at(-1)).toContain('"previousCommand":"layout-compare"')
})

test('nothing of a stored trace is trusted', () => {
  const trace = reported(UNREAD, END).snapshot()
  const forged = [
    { ...UNREAD, text: '正文' },
    { ...END, previousReason: '正文' },
  ]
  expect(safeXiaohongshuFormTrace(forged)).toEqual(trace)
  expect([[...trace, END], UNREAD, undefined].map(safeXiaohongshuFormTrace)).toEqual([[], [], []])
})
