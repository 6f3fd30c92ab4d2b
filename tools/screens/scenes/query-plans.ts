import { answering, failing, loading, press, type Scenes } from '../scene.ts'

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
      await press(page, '新建计划')
      await page.getByLabel('计划名称', { exact: true }).fill('核心词周度追踪')
      await page.getByLabel('所属监控任务').selectOption('monitor-1')
      await press(page, '全选当前')
      await press(page, '下一步：确认单价')
    },
  },
}
