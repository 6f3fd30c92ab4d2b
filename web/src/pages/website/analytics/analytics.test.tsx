import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { button, see } from '../../../features/testing/page-steps.tsx'
import { brandSignedIn, open } from '../testing.tsx'

test('visits are drawn to scale, found by their labels, and stay when a reload fails', async () => {
  const { faults } = await brandSignedIn()
  const reply = {
    trend: [0, 10, 40].map((total, day) => ({ date: `2026-03-0${day + 1}`, total, human: total })),
    recent: [
      { visitor_type: 'ai_crawler', ai_engine: '豆包' },
      { visitor_type: 'human', path: '/news' },
    ],
  }
  faults.add(
    'GET /api/website/analytics',
    { kind: 'garbled', text: JSON.stringify(reply) },
    Infinity,
  )
  await open('/website?tab=analytics')
  await page.getByLabelText('搜索最近访问记录').fill(' aI ')
  const visits = page.getByRole('list', { name: '最近访问记录' })
  await expect.element(visits).toHaveTextContent(/^AI爬虫页面豆包$/u)

  faults.add('GET /api/website/analytics', { kind: 'request-lost' })
  await button('刷新').click()
  await see('访问统计加载失败')
  const bars = page.getByRole('img', { name: '总访问' }).elements()
  expect(bars.map((bar) => bar.style.height)).toEqual(['4px', '33px', '130px'])
})
