import { answering, failing, loading, type Scenes } from '../scene.ts'

const path = '/monitor/evaluation'
const LIST = 'GET /api/brand-evaluations'

export const scenes: Scenes = {
  list: { path },
  loading: { path, arrange: loading(LIST) },
  failed: { path, arrange: failing(LIST) },
  empty: { path, arrange: answering(LIST, { evaluations: [], freeRemaining: 1 }) },
  create: { path: `${path}?new=1` },
  report: {
    path: `${path}/evaluation-1`,
    whole: true,
    act: (page) => page.getByRole('button', { name: '提及率' }).first().click(),
  },
  stalled: { path: `${path}/evaluation-3` },
  running: { path: `${path}/evaluation-4` },
  missing: { path: `${path}/none` },
  shared: {
    path: `${path}/evaluation-1`,
    whole: true,
    act: async (page) => {
      await page.getByRole('button', { name: '分享报告' }).click()
      await page.getByRole('button', { name: '生成分享链接' }).click()
      await page.goto(await page.getByRole('textbox', { name: '分享链接' }).inputValue())
    },
  },
  revoked: { path: '/share/brand-evaluation/none', as: 'nobody' },
}
