import { Suspense } from 'react'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { lazyPage } from './lazy-page.tsx'

test('a page that can’t be loaded offers to load the console again', async () => {
  const report = vi.spyOn(console, 'error').mockImplementation(() => {})
  const lost = new TypeError('Failed to fetch dynamically imported module')
  const Page = lazyPage(() => Promise.reject<{ Page: () => null }>(lost), 'Page')
  await render(
    <Suspense>
      <Page />
    </Suspense>,
  )
  await expect.element(page.getByRole('alert')).toHaveTextContent('页面加载失败')
  await expect.element(page.getByRole('button', { name: '重新加载' })).toBeEnabled()
  expect(report).toHaveBeenCalledWith(lost)
})
