/*
 * Runs the whole console against a recorded service in which one route answers 503, for one page
 * and role at a time. The page has to tell the failure, offer a way to read again, and show
 * neither its usual content nor a text that claims there is none. Then the fault is lifted, and
 * the retry has to bring the content.
 */
import '../../styles/index.css'
import { BrowserRouter } from 'react-router'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { recordedStandIn } from '../../features/testing/recorded-stand-in.ts'
import { AppRoutes } from '../AppRoutes.tsx'

const main = page.getByRole('main')

/** Whoever reads one of these believes that nothing is there. */
const NOTHING = /暂无|尚未|没有符合/u

test.each([
  ['user', '/website?tab=links', '/api/website/links', /\d\+ 添加新链接/u],
  ['user', '/website?tab=banners', '/api/website/banners', '/4'],
  ['user', '/website?tab=gallery', '/api/website/gallery-config', '关联相册分类'],
  ['user', '/website?tab=gallery', '/api/website/gallery-albums', '关联相册分类'],
  ['user', '/website?tab=videos', '/api/website/videos', '原视频：'],
  ['user', '/website?tab=videos', '/api/videos', '已添加'],
  ['user', '/website?tab=design', '/api/website/design', '已有已发布设计'],
  ['user', '/brand-keywords', '/api/brand-keywords', '内容数'],
  ['user', '/citation-sources', '/api/monitor/citation-source-stats', '条引用记录'],
  ['platform', '/account-management', '/api/auth/accounts', '有效期'],
  ['agent', '/monitor/training', '/api/monitor-training/tasks', '引导训练任务 ('],
  ['client', '/monitor', '/api/desktop/monitor-tasks/list', '次任务'],
] as const)('%s at %s: a failure of %s is told, not taken for nothing', async (...row) => {
  const [as, address, route, content] = row
  await page.viewport(1440, 960)
  const service = recordedStandIn()
  await service.signIn(as)
  // Covers both methods, so that a row needn't say which one its page uses.
  for (const method of ['GET', 'POST']) {
    service.faults.add(`${method} ${route}`, { kind: 'refused', status: 503 }, Infinity)
  }
  // The router reads the address when it mounts, so it has to be set before rendering.
  history.replaceState(null, '', address)
  await render(
    <BrowserRouter useTransitions={false}>
      <AppRoutes />
    </BrowserRouter>,
  )

  const retry = main.getByRole('button', { name: /^(?:重新加载|重新读取|刷新)$/u }).first()
  await expect.element(main).toHaveTextContent(/暂时不可用|读取失败/u)
  await expect.element(retry).toBeEnabled()
  // The failure text is awaited first: while the page is still loading, these negative checks
  // would pass at once and prove nothing.
  await expect.element(main).not.toHaveTextContent(NOTHING)
  await expect.element(main).not.toHaveTextContent(content)
  // A figure such as 0 would pass for a real count, so a dash is the one value allowed. Pages
  // without such figures yield an empty list and pass.
  const figures = [...document.querySelectorAll('main .vyr-stat b')].map((one) => one.textContent)
  expect(figures.filter((figure) => figure !== '—')).toEqual([])

  // Must come before the click, or the retry would meet the same fault.
  service.faults.clear()
  await retry.click()
  await expect.element(main).toHaveTextContent(content)
})
