import { answering, failing, loading, type Scenes } from '../scene.ts'

const path = '/monitor/plans'
const PLANS = 'GET /api/monitor/query-plans'

export const scenes: Scenes = {
  list: { path },
  loading: { path, arrange: loading(PLANS) },
  failed: { path, arrange: failing(PLANS) },
  empty: { path, arrange: answering(PLANS, []) },
  confirming: {
    path,
    act: async (page) => {
      await page.getByRole('button', { name: '新建计划' }).click()
      await page.getByLabel('计划名称', { exact: true }).fill('核心词周度追踪')
      await page.getByLabel('所属监控任务').selectOption('monitor-1')
      await page.getByRole('button', { name: '全选当前' }).click()
      await page.getByRole('button', { name: '下一步：确认单价' }).click()
    },
  },
}
