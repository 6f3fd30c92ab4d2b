import { expect, test } from 'vitest'
import { publishFailureAdvice, publishFailureText } from './publish-failure-text.ts'

test.each([
  ['  已发布 ', '已发布'],
  [
    '执行中断（上传配图：ZH_IMAGE_MISSING）',
    '文章配图步骤暂未自动完成（上传配图），本次未提交；可在平台窗口核对配图后继续。',
  ],
  ['（SH_EDITOR_FOCUS_FAILED）', '编辑器焦点切换或被弹窗遮挡，本次未提交；可打开原窗口继续处理。'],
  [
    '执行中断（ZH_IMAGE_WINDOW_CLOSED）',
    '平台发布窗口已提前关闭，本次提交结果待核对；请先在平台查看是否已发表，避免重复发布。',
  ],
  ['执行中断（SOME_FAILURE）', '本次自动操作暂未完成，可打开原窗口继续处理或重新安排。'],
  ['标题过长（填写正文：ZH_TITLE）', '标题过长（填写正文环节），可打开原窗口或草稿继续处理。'],
  ['（填写正文：ZH_TITLE）', '自动操作暂未完成（填写正文环节），可打开原窗口或草稿继续处理。'],
  ['标题过长（ZH_TITLE）', '标题过长'],
  ['标题过长（Z）', '标题过长（Z）'],
  [`标题过长（${'Z'.repeat(81)}）`, `标题过长（${'Z'.repeat(81)}）`],
])('%j reads %j', (text, shown) => {
  expect(publishFailureText(text)).toBe(shown)
})

test('a post that may be out is never said to be unsent', () => {
  const failure = { platformKey: 'csdn', code: 'CSDN_IMAGE_UNHEARD_OF' } as const
  const text = '执行中断（CSDN_IMAGE_UNHEARD_OF）'
  const explain = (outcome: 'uncertain' | 'not-submitted') =>
    publishFailureText(text, publishFailureAdvice({ ...failure, outcome }))
  expect(explain('uncertain')).toBe('提交结果待核对，请先在平台查看，避免重复发布。')
  expect(explain('not-submitted')).toContain('本次未提交')
})
