import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { MerchantGuideCard } from '../../../features/merchant-guide/MerchantGuideCard.tsx'
import { see } from '../../../features/testing/page-steps.tsx'
import { KeywordAddPage } from '../keywords/KeywordAddPage.tsx'
import { BrandSettingsPanel } from '../profile/BrandSettingsPanel.tsx'
import { QuestionsPage } from '../questions/QuestionsPage.tsx'
import { button, open, signedIn } from '../testing.tsx'
import { visibilityTrendRows } from './dashboard-replies.ts'
import { DashboardPage } from './DashboardPage.tsx'

test('a new user is led from an empty account to the first questions', async () => {
  const service = await signedIn('shop')
  await open(<DashboardPage />)
  await see('进度 0/8 · 下一步：完善品牌资料')
  await see('暂无有效监控趋势数据')

  await open(<BrandSettingsPanel />)
  for (const label of ['品牌名', '公司名称', '所属行业'])
    await page.getByLabelText(label).fill('茶')
  await button('保存配置').click()
  await see('配置已保存')

  await open(<KeywordAddPage />)
  service.faults.add('POST /api/brand-keywords', { kind: 'reply-lost' })
  await page.getByLabelText('行业关键词').fill('龙井')
  await button('确认添加').click()
  await see('添加关键词可能已经生效')
  await expect.element(page.getByLabelText('行业关键词')).toBeDisabled()
  await button('确认添加').click()
  await see('elsewhere')
  expect(service.creditsSpent()).toBe(1)

  await open(<QuestionsPage />)
  await button('添加提问词').click()
  await page.getByRole('checkbox', { name: '龙井' }).click()
  await page.getByRole('textbox', { name: '提问词' }).fill('怎么泡\n\n 怎么泡\n哪里买')
  await button('确认添加').click()
  await see('已添加 2 条提问词')

  await open(<DashboardPage />)
  await see('进度 1/8 · 下一步：发起免费诊断')
  await see('2个提问词 / 0篇文章')
  await button('收起').click()
  await open(<DashboardPage />)
  await see('展开首用卡')
})

test('a refused read marks only its step of the checklist, and signs nobody out', async () => {
  const service = await signedIn()
  service.faults.add('GET /api/settings/brand', { kind: 'refused', status: 401 })
  await open(<MerchantGuideCard />)
  await see('最近核对')
  expect(page.getByText('未能核对').elements()).toHaveLength(1)
  await button('刷新清单').click()
  await see('品牌基础字段已填 3/3 项。')
})

test('a day without answers is a gap, not 0 %', () => {
  const day = { date: '03-01', visibility: 0, citations: 0 }
  const trend = visibilityTrendRows([0, 4].map((monitorResults) => ({ ...day, monitorResults })))
  expect(trend).toEqual({ rows: [{ ...day, visibility: undefined }, day], observedDates: 1 })
  expect(visibilityTrendRows([day]).observedDates).toBeUndefined()
})
