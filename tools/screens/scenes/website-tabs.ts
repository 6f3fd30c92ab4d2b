import { DEMO_IDS } from '../../../service/seed/accounts.ts'
import { answering, failing, loading, pressExactly, type Scenes } from '../scene.ts'

const tab = (key: string) => ({ path: `/website?tab=${key}`, whole: true })
const admin = { path: '/domain-requests', as: 'platform' } as const

const LONG = '杭州示例精密仪器与工业自动化成套设备'.repeat(4)

export const scenes: Scenes = {
  domains: tab('status'),
  'domains-failed': { ...tab('status'), arrange: failing('GET /api/website/domain-requests') },

  admin,
  'admin-empty': { ...admin, arrange: answering('GET /api/domain-requests', []) },
  'admin-loading': { ...admin, arrange: loading('GET /api/domain-requests') },
  'admin-failed': { ...admin, arrange: failing('GET /api/domain-requests') },

  products: tab('categories'),
  'products-long': {
    ...tab('categories'),
    arrange: ({ store }) => {
      for (const item of store.knowledge.values()) item.title += LONG
      store.websites.get(DEMO_IDS.user)?.products.splice(1, 6)
    },
  },
  'products-cover': {
    ...tab('categories'),
    whole: false,
    act: (page) => pressExactly(page, '从相册选择'),
  },
  'products-building': {
    path: '/website?tab=categories',
    arrange: loading('POST /api/website/generate-product-page'),
    act: (page) => pressExactly(page, '一键同步全部过期产品（免费）'),
  },
  'products-empty': { ...tab('categories'), arrange: answering('GET /api/website/categories', []) },
  'products-failed': { ...tab('categories'), arrange: failing('GET /api/website/categories') },

  videos: { ...tab('videos'), act: (page) => pressExactly(page, '自定义封面') },
  'videos-empty': { ...tab('videos'), arrange: ({ store }) => store.videos.clear() },

  tasks: { ...tab('tasks'), act: (page) => pressExactly(page, '启用 每月选购盘点') },
  'tasks-dialog': {
    path: '/website?tab=tasks',
    act: async (page) => {
      await pressExactly(page, '编辑 安装案例周报')
      await pressExactly(page, '提问词')
    },
  },
  'tasks-unconfirmed': {
    path: '/website?tab=tasks',
    arrange: failing('PUT /api/website/tasks/:id'),
    act: async (page) => {
      await pressExactly(page, '编辑 每月选购盘点')
      await pressExactly(page, '保存任务')
    },
  },
  'tasks-empty': { ...tab('tasks'), arrange: ({ store }) => store.articleTasks.clear() },
  'tasks-failed': { ...tab('tasks'), arrange: failing('GET /api/website/tasks') },

  promotion: { ...tab('promotion'), act: (page) => pressExactly(page, '生成 Sitemap/Robots') },
  'promotion-without-domain': {
    ...tab('promotion'),
    arrange: ({ store }) => {
      store.promotions.clear()
      Object.assign(store.websites.get(DEMO_IDS.user) ?? {}, { domain: '' })
    },
  },
  'promotion-failed': {
    ...tab('promotion'),
    arrange: failing('GET /api/website/promotion/status'),
  },

  analytics: tab('analytics'),
  'analytics-empty': { ...tab('analytics'), arrange: ({ store }) => store.siteVisits.splice(0) },
  'analytics-loading': { ...tab('analytics'), arrange: loading('GET /api/website/analytics') },
}
