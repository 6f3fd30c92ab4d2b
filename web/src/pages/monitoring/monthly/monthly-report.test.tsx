import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { DEMO_IDS } from '../../../../../service/seed/accounts.ts'
import { readMonthlyReport } from '../../../contracts/monitoring/monthly-report.ts'
import { openPage } from '../../../features/testing/open-page.tsx'
import { button, see } from '../../../features/testing/page-steps.tsx'
import { MonitorMonthlyPage } from './MonitorMonthlyPage.tsx'
import { buildMonthlyReportHtml } from './monthly-report-html.ts'

function exported(reply: object): Document {
  const source = buildMonthlyReportHtml(readMonthlyReport({ totals: {}, metrics: {}, ...reply })!)
  return new DOMParser().parseFromString(source, 'text/html')
}

test('nothing that the service sends becomes markup in the export', () => {
  const bad = '</title></pre><img src=x>&'
  const answer = { answer: bad, citations: [{ title: bad, url: bad }] }
  const pairs = [{ question: bad, engine: bad, reason: bad, before: answer, after: { error: bad } }]
  const publications = [{ platform: bad, verification: bad, url: bad }]
  const file = exported({
    customer: { name: bad },
    month: bad,
    totals: { validAnswers: bad },
    pendingRounds: bad,
    comparisons: [{ brandName: bad, batchName: bad, round: { id: bad, pairs } }],
    deliveries: [{ title: bad, brandName: bad, question: bad, publications }],
    notes: [bad],
  })
  expect(file.querySelector('img')).toBeNull()
  expect(file.title).toBe(`${bad} VYR 客户月报`)
  expect(file.querySelector('pre')?.textContent).toBe(bad)
})

test('a month without samples is exported with dashes, not with 0 %', () => {
  const { textContent } = exported({ startAt: '2026-02-28T16:00:00Z' }).body
  expect(textContent).toContain('北京时间 2026/3/1 00:00:00 至')
  expect(textContent).toContain(
    '有效配对 0/0，排除 0；提及率 —% → —%；变化 — 个百分点。未锁定轮次 0。',
  )
  expect(textContent).toContain('本月暂无已锁定复测。')
  expect(textContent).toContain('本月暂无关联交付。')
})

test.each([
  ['user', true],
  ['agent', false],
] as const)("%s first sees the brand's report; its tasks can be opened: %s", async (as, isOwn) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-20T00:00:00Z') })
  onTestFinished(() => void vi.useRealTimers())
  await openPage(<MonitorMonthlyPage />, { as })
  await see('示例净水 · 选购问题优化前后复测')
  await expect.element(page.getByLabelText('月报客户')).toHaveValue(DEMO_IDS.user)
  expect(page.getByText('查看原任务').query() !== null).toBe(isOwn)
})

test.each([
  ['customer', { customer: { id: DEMO_IDS.shop }, month: '2026-01' }],
  ['month', { customer: { id: DEMO_IDS.user }, month: '2025-12' }],
])('the report of another %s is neither shown nor exported', async (_what, choice) => {
  const { faults } = await openPage(<MonitorMonthlyPage />)
  await see('固定样本汇总')
  const text = JSON.stringify({ ...choice, totals: {}, metrics: {} })
  faults.add('GET /api/monitor/monthly-report', { kind: 'garbled', text })
  await page.getByLabelText('月报月份').fill('2026-01')
  await see('月报响应格式无效')
  await expect.element(button('导出月报 HTML')).toBeDisabled()
})
