import type { Page } from 'playwright-core'
import { answering, failing, loading, press, type Scene, type Scenes } from '../scene.ts'

const TASKS = 'GET /api/desktop/publish-tasks'
const articles = { path: '/publishing', as: 'client' } as const
const records = { path: '/publishing/records', as: 'client' } as const
const calendar = { path: '/publishing/calendar', as: 'client' } as const
const plans = { path: '/publishing/plans', as: 'client' } as const

const showTab = (page: Page, name: string) => page.getByRole('tab', { name }).click()
const tab = (name: string): Scene => ({
  ...records,
  act: (page) => showTab(page, name),
  whole: true,
})

const longTitles: Scene['arrange'] = ({ store }) => {
  const title = '净水器滤芯多久换一次'.repeat(10)
  for (const entry of [...store.articles.values(), ...store.publishTasks.values()])
    entry.title = title
}

export const scenes: Scenes = {
  articles: {
    ...articles,
    whole: true,
    async act(page) {
      await press(page, '最近发布/待处理')
      await page.locator('[data-publish-article] input').first().check()
    },
  },
  'articles-long': { ...articles, arrange: longTitles, bridge: false },
  'articles-loading': { ...articles, arrange: loading(TASKS) },
  'articles-failed': { ...articles, arrange: failing(TASKS) },
  'articles-empty': { ...articles, arrange: answering('GET /api/desktop/articles', []) },
  creation: { ...articles, act: (page) => press(page, '选择平台发布') },
  'creation-checked': {
    ...articles,
    async act(page) {
      await page.locator('[data-publish-article] input').first().check()
      await page.getByTestId('schedule-bottom').click()
      await page.getByLabel('选择知乎文章全部账号').check()
      await page.getByLabel('按间隔分批排期').check()
      await press(page, '预览分批排期')
      await page.getByText('检查已通过').waitFor()
    },
  },
  attention: { ...records, whole: true, act: (page) => page.getByText('其他操作').nth(1).click() },
  pending: tab('待发布'),
  running: tab('发布中'),
  cancelled: tab('已取消'),
  deleted: tab('已删除'),
  archived: tab('已归档'),
  published: {
    ...records,
    async act(page) {
      await showTab(page, '已发布')
      await page.getByText('链接响应检查与存活复查').first().click()
    },
  },
  'records-long': { ...records, arrange: longTitles, bridge: false },
  'records-loading': { ...records, arrange: loading(TASKS) },
  'records-failed': { ...records, arrange: failing(TASKS) },
  'records-empty': { ...records, arrange: ({ store }) => store.publishTasks.clear() },
  recovery: { ...records, act: (page) => press(page, '继续处理') },
  review: {
    ...records,
    async act(page) {
      await showTab(page, '待发布')
      await page.getByRole('button', { name: '本机审核 / 恢复' }).last().click()
      await page.frameLocator('[title="审核文章正文"]').getByRole('heading').first().waitFor()
    },
  },
  calendar: { ...calendar, act: (page) => press(page, '下一周') },
  'calendar-in-browser': { ...calendar, bridge: false },
  plans: { ...plans, whole: true },
  'plan-form': { ...plans, act: (page) => press(page, '新建周期计划') },
  'plans-in-browser': { ...plans, bridge: false },
}
