import { DEMO_IDS } from '../../../service/seed/accounts.ts'
import { answering, failing, loading, pressing, type Scene, type Scenes } from '../scene.ts'

const KEYS = '/api/generation/api-keys'

const tab = (as: Scene['as'], name: string): Scene => ({
  as,
  path: `/settings?tab=${name}`,
  whole: true,
})

export const scenes: Scenes = {
  model: tab('agent', 'llm'),
  'model-inherited': tab('partner', 'llm'),
  storage: { ...tab('agent', 'oss'), act: pressing('AccessKey ID 说明', '保存 OSS 配置') },
  'storage-failed': { ...tab('agent', 'oss'), arrange: failing('GET /api/settings/oss') },
  prices: tab('agent', 'credits'),
  brand: tab('agent', 'platform-brand'),
  update: tab('platform', 'desktop-update'),
  download: tab('user', 'desktop'),
  'key-created': { ...tab('user', 'dev-docs'), act: pressing('创建') },
  'key-in-doubt': {
    ...tab('user', 'dev-docs'),
    whole: false,
    arrange: ({ faults }) => faults.add(`POST ${KEYS}`, { kind: 'garbled' }),
    act: pressing('创建', '刷新列表核对创建结果', '核对并撤销此 Key'),
  },
  'key-strays': {
    ...tab('user', 'dev-docs'),
    whole: false,
    act: async (page) => {
      // The create arrives twice, as when a kept connection breaks.
      await page.route(`**${KEYS}`, async (route) => {
        if (route.request().method() === 'POST') await route.fetch()
        await route.continue()
      })
      await pressing('创建')(page)
      await page.getByText('删除此 Key').waitFor()
    },
  },
  'keys-unread': {
    ...tab('user', 'dev-docs'),
    arrange: (service) => {
      loading(`GET ${KEYS}`)(service)
      answering('GET /api/monitor/api-keys', [])(service)
    },
  },
  'article-key': {
    path: '/article-api-settings',
    arrange: ({ store }) =>
      Object.assign(store.accounts.get(DEMO_IDS.client)!, { webAccountId: undefined }),
  },
  'meta-prompt': { path: '/system-config/prompts' },
  'error-upload': { path: '/error-logs', as: 'client' },
  'error-desk': { path: '/error-logs', as: 'platform' },
  'error-detail': {
    path: '/error-logs',
    as: 'platform',
    act: (page) =>
      page.getByRole('listitem').filter({ hasText: '知乎编辑器' }).getByRole('button').click(),
  },
  'guide-top': { path: '/guide', as: 'client' },
  'guide-section': {
    path: '/guide',
    as: 'user',
    act: (page) =>
      page.getByRole('navigation', { name: '功能目录' }).getByText('关键词管理').click(),
  },
}
