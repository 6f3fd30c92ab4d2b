import { expect, test } from 'vitest'
import {
  defaultWebsiteTaskForm,
  normalizeWebsiteTask,
  readGenerationUnitCost,
  WEBSITE_TASK_COMPLIANCE_TEXT,
} from './article-task.ts'

const blank = defaultWebsiteTaskForm('优品')
const brief = { ...blank.customConfig, keywordText: '净水器' }
const form = { ...blank, name: '每日资讯', articleCount: 3, customConfig: brief }

test('a quick brief becomes its prompt, and what the form does not know is dropped', () => {
  const customConfig = { ...brief, extraText: '随便写' }
  expect(normalizeWebsiteTask({ ...form, id: 't', weekdays: [3, 1, 3], customConfig })).toEqual({
    ...form,
    weekdays: [1, 3],
    promptText: `我是【优品】，我要用【净水器】生成【3篇】文章，图片使用【不使用图片】，此次定时任务名为【每日资讯】\n\n${WEBSITE_TASK_COMPLIANCE_TEXT}`,
  })
})

test('a task with a writing command sends nothing of the quick brief', () => {
  const task = normalizeWebsiteTask({ ...form, sourceType: 'command', commandTemplateId: ' c ' })
  const { customConfig } = defaultWebsiteTaskForm('')
  expect(task).toMatchObject({ commandTemplateId: 'c', promptText: '', customConfig })
})

test.each([
  [{ name: ` ${'长'.repeat(80)}`, runTime: '' }, '任务名称格式或长度无效'],
  [{ name: '  ' }, '任务名称格式或长度无效'],
  [{ runTime: '24:00' }, '执行时间须为 HH:mm'],
  [{ articleCount: 21 }, '每次发布篇数须为 1～20'],
  [{ monthDay: 0 }, '每月执行日须为 1～28'],
  [{ frequency: 'weekly', weekdays: [] }, '请至少选择一个有效执行星期'],
  [{ customConfig: { ...brief, questionIndex: 0 } }, '提问词序号无效'],
  [{ sourceType: 'command' }, '生文指令格式或长度无效'],
])('%j is refused', (change, message) => {
  expect(() => normalizeWebsiteTask({ ...form, ...change })).toThrow(message)
})

test.each([[{ costs: { generation: 12 }, generation: 10 }], [{ costs: {} }], [{ generation: 0 }]])(
  'no price is assumed for %j',
  (reply) => {
    expect(() => readGenerationUnitCost(reply)).toThrow('当前生文单价读取失败')
  },
)
