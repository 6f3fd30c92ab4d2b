import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { DemoService } from '../../../service/app.ts'
import { call, signIn } from '../../../service/testing.ts'
import { open, openPage } from '../features/testing/open-page.tsx'
import { button, see } from '../features/testing/page-steps.tsx'
import { ArticlesPage } from '../pages/content/catalogue/ArticlesPage.tsx'
import { CommandPage } from '../pages/content/commands/CommandPage.tsx'
import { GenerationPage } from '../pages/content/generation/GenerationPage.tsx'
import { MonitorMonthlyPage } from '../pages/monitoring/monthly/MonitorMonthlyPage.tsx'
import { MonitorDetailPage } from '../pages/monitoring/report/MonitorDetailPage.tsx'

const PAGES = {
  '/monitor/:taskId': <MonitorDetailPage />,
  '/monitor/monthly': <MonitorMonthlyPage />,
  '/command': <CommandPage />,
  '/generation': <GenerationPage />,
  '/generation/articles': <ArticlesPage />,
}
const REPORT = '/monitor/monitor-1'
const QUESTION = '三口之家的净水器怎么选？'
const link = (name: string) => page.getByRole('link', { name, exact: true })
const letAMinutePass = () => vi.setSystemTime(Date.now() + 60_000)

test('an insight leads through command, article and post to a retest in the monthly report', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-20T02:00:00Z') })
  onTestFinished(() => void vi.useRealTimers())
  const service = await openPage(PAGES, {
    address: REPORT,
    arrange: ({ store }) => {
      store.optimizationPlans.clear()
      store.retestBatches.clear()
      store.absentDesktop = true
    },
  })

  await page.getByRole('listitem').filter({ hasText: QUESTION }).getByText('采纳为优化计划').click()
  await link('从计划准备指令').click()
  await button('带入计划指令草稿').click()
  await page.getByText('从图文结构开始').click()
  await page.getByRole('button', { name: '填入指令正文' }).click()
  await page.getByRole('button', { name: '保存指令' }).click()
  await see('指令已保存')

  await open(PAGES, REPORT)
  await link('选择专用指令生成文章').click()
  await page.getByLabelText('任务名称 *').fill('补齐选购问题')
  await page.getByLabelText(`监控优化 · ${QUESTION}`).click()
  await page.getByRole('button', { name: '生成 1 篇内容' }).click()
  await see('正在生成：0 / 1 篇')
  letAMinutePass()
  await see('生成完成：1 / 1 篇')

  const article = [...service.store.articles.values()].at(-1)!
  await open(PAGES, `/generation/articles?request=${article.generationId}`)
  await page.getByRole('checkbox', { name: article.title }).click()
  await button('批量同步到桌面端').click()
  await see('已同步到桌面端')
  await publishFromDesktop(service, article.id)

  await open(PAGES, REPORT)
  await see('生成任务 1 次 · 产出文章 1 篇 · 发布回执 1 条。')
  await see('今日头条：已发布（客户端回执）')
  await page.getByText('建立新的对比批次').click()
  await button('全选每个问题一条').click()
  await button('保存固定批次').click()
  await button('复测固定问题与引擎').click()
  await button('确认提交复测').click()
  await see('第 1 轮 · 等待客户端完成')
  letAMinutePass()
  await button('刷新复测结果').click()
  await button('锁定本轮结果').click()
  await see('锁定时已结算 3 算力')

  await link('客户月报').click()
  await see('示例净水 · 优化前后复测')
  await see(/有效配对 [1-5] \/ 5 · 排除 \d。提及率/u)
  await expect.element(page.getByRole('heading', { name: article.title })).toBeVisible()
  await see('toutiao：已发布（客户端回执）')
}, 120_000)

/** The requests of a client that queues an article, publishes it and delivers the receipt. */
async function publishFromDesktop(service: DemoService, articleId: string) {
  const { token } = await signIn(service, 'client')
  const post = async (path: string, body: object) => {
    const headers = { 'x-vyr-desktop-device-id': 'desktop' }
    const sent = { imagePolicyProtocol: 1, ...body }
    const reply = await call(service, 'POST', `/api/${path}`, { token, body: sent, headers })
    expect(reply.body).not.toHaveProperty('code')
    return reply.body
  }
  const selection = {
    contentIds: [articleId],
    platformAccounts: ['demo-row-toutiao'],
    declareAI: false,
    imagePolicy: 'text-only',
  }
  const { fingerprint } = await post('publishing/material-preflight', selection)
  await post('desktop/publish-queue', { ...selection, materialReview: fingerprint })

  const task = `desktop/publish-queue/${[...service.store.publishTasks.keys()].at(-1)}`
  const claim = await post(`${task}/claim`, { requestId: 'claim' })
  const { contentHash } = claim.article as { contentHash: string }
  const lease = { attempt: claim.attempt, leaseToken: claim.leaseToken, contentHash }
  await post(`${task}/submit`, lease)
  await post(`${task}/complete`, { ...lease, url: 'https://www.toutiao.com/article/1/' })
}
