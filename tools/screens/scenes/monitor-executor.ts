import { answering, failing, press, type Scenes } from '../scene.ts'

const executor = { path: '/monitor', as: 'client' } as const
const SOURCE = 'GET /api/desktop/monitor-settings'

export const scenes: Scenes = {
  answers: {
    ...executor,
    whole: true,
    act: async (page) => {
      await page.locator('[data-monitor-job]', { hasText: '已完成' }).first().click()
      await page.getByText('回答参考链接').first().click()
      await page.getByText('思考与检索过程').first().click()
    },
  },
  queue: {
    ...executor,
    whole: true,
    act: async (page) => {
      await page.locator('[data-monitor-select-engine]').first().click()
      await press(page, '按所选引擎执行队列')
      await page.getByLabel('提问词执行进度').waitFor()
    },
  },
  schedule: {
    ...executor,
    act: async (page) => {
      await page.locator('[data-monitor-select-engine]').first().click()
      await page.getByText('每日自动监控').click()
      await press(page, '创建每日计划')
      await page.getByLabel('确认计划计费').scrollIntoViewIfNeeded()
    },
  },
  'no-source': { ...executor, arrange: answering(SOURCE, { source: 'none', configured: false }) },
  failed: { ...executor, arrange: failing('POST /api/desktop/monitor-tasks/list') },
  browser: { ...executor, bridge: false },
}
