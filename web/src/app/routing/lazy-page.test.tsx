/*
 * Checks how preloading and opening a lazy page interact: a late preload must not remount the
 * page, a failed one must not spoil a later opening, and a lasting failure must reach the boundary
 * around the page.
 */
import { Suspense, type ComponentType } from 'react'
import { MemoryRouter } from 'react-router'
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { lazyPage } from './lazy-page.ts'
import { PageFailureBoundary } from './PageFailureBoundary.tsx'

/**
 * The input is uncontrolled, so its text lives in the DOM alone and a remount would lose it.
 */
const code = { Form: () => <input aria-label="名称" /> }
const field = page.getByLabelText('名称')

const framed = (Page: ComponentType) => (
  <MemoryRouter>
    <PageFailureBoundary>
      <Suspense>
        <Page />
      </Suspense>
    </PageFailureBoundary>
  </MemoryRouter>
)

test('a preload that ends after the page has opened leaves what was typed', async () => {
  const Page = lazyPage(async () => code, 'Form')
  const { rerender } = await render(framed(Page))
  await field.fill('示例')
  // Sets `loaded` while the lazy component is on screen. The page keeps its first choice in state,
  // so the next render doesn't swap it.
  await Page.preload()
  await rerender(framed(Page))
  await expect.element(field).toHaveValue('示例')
})

test('a failed preload is silent, and the page is asked for again when it opens', async () => {
  const load = vi.fn<() => Promise<typeof code>>().mockResolvedValue(code)
  // Hits the preload alone; the lazy component then calls `load` a second time and gets the
  // module.
  load.mockRejectedValueOnce(new Error('offline'))
  const Page = lazyPage(load, 'Form')
  await Page.preload()
  await render(framed(Page))
  await expect.element(field).toBeVisible()
})

test('a page whose code never loads says so', async () => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => errors.mockRestore())
  const Page = lazyPage((): Promise<typeof code> => Promise.reject(new Error('offline')), 'Form')
  // Resolves although the load rejects. The error shows up when rendering calls `load` again.
  await Page.preload()
  await render(framed(Page))
  await expect.element(page.getByRole('alert')).toHaveTextContent('页面加载失败')
})
