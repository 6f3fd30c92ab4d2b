import type { DemoService } from '../../../service/app.ts'
import { answering, failing, loading, press, type Scenes } from '../scene.ts'

const path = '/monitor/monitor-1'
const REPORT = 'GET /api/monitor/:id/report'
const shared = { path: '/share/monitor/demo-link', as: 'nobody' } as const

function share({ store }: DemoService) {
  const createdAt = store.now().toISOString()
  store.reportShares.set('monitor-1', { token: 'demo-link', createdAt, expiresAt: null })
}

export const scenes: Scenes = {
  figures: { path },
  answers: {
    path,
    act: async (page) => {
      const run = page.getByRole('button', { name: '个引擎' }).first()
      await run.click()
      await run.evaluate((button) => button.scrollIntoView({ block: 'center' }))
    },
  },
  citations: {
    path,
    act: async (page) => {
      await page.getByLabel('查看本次引用源').first().click()
      await page.locator('dialog summary').first().click()
    },
  },
  share: {
    path,
    act: async (page) => {
      await press(page, '分享报告')
      await press(page, '生成分享链接')
    },
  },
  empty: { path, arrange: answering(REPORT, {}) },
  loading: { path, arrange: loading(REPORT) },
  failed: { path, arrange: failing(REPORT) },
  public: { ...shared, arrange: share },
  revoked: shared,
}
