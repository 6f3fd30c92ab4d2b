import { failing, loading, press, type Scenes } from '../scene.ts'

const library = { path: '/monitor', as: 'user' } as const

export const scenes: Scenes = {
  answers: {
    ...library,
    whole: true,
    act: async (page) => {
      await page.locator('[data-monitor-keyword]').first().click()
      await page.locator('[data-monitor-progress]').getByRole('checkbox').first().check()
      await press(page, '查看回答')
    },
  },
  editing: { ...library, act: (page) => page.getByLabel('编辑 示例净水').first().click() },
  empty: { ...library, as: 'shop' },
  loading: { ...library, arrange: loading('GET /api/monitor') },
  failed: { ...library, arrange: failing('GET /api/monitor') },
}
