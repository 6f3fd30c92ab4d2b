/*
 * Mounts the outlet in a memory router with one route whose code fails to load and one whose
 * component throws. Both have to end in the same alert with an enabled reload button, and a link
 * beside the outlet has to lead on to a working page.
 */
import { Link, MemoryRouter, Route, Routes } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { lazyPage } from './lazy-page.ts'
import { PageOutlet } from './PageOutlet.tsx'

afterEach(() => vi.restoreAllMocks())

const lost = new TypeError('Failed to fetch dynamically imported module')
const LostPage = lazyPage(() => Promise.reject<{ Page: () => null }>(lost), 'Page')

const broken = new Error('the page met data that it did not expect')
function BrokenPage(): never {
  throw broken
}

test.each([
  ['can’t be loaded', '/lost', lost],
  ['breaks while it is shown', '/broken', broken],
])('a page that %s leaves the way to the others open', async (_how, path, failure) => {
  // Keeps the expected errors out of the test output and records them. `toContain` compares by
  // identity, so the very object that was thrown has to arrive here.
  const report = vi.spyOn(console, 'error').mockImplementation(() => {})
  await render(
    <MemoryRouter initialEntries={[path]}>
      <Link to="/">首页</Link>
      <Routes>
        <Route element={<PageOutlet />}>
          <Route path="/" element="仪表盘" />
          <Route path="/lost" element={<LostPage />} />
          <Route path="/broken" element={<BrokenPage />} />
        </Route>
      </Routes>
    </MemoryRouter>,
  )
  await expect.element(page.getByRole('alert')).toHaveTextContent('页面加载失败')
  await expect.element(page.getByRole('button', { name: '重新加载' })).toBeEnabled()
  // From there it reaches the diagnostics.
  expect(report.mock.calls.flat()).toContain(failure)

  // The link lies outside the outlet and so survives the failure. The alert must give way once the
  // route changes.
  await page.getByRole('link', { name: '首页' }).click()
  await expect.element(page.getByText('仪表盘')).toBeVisible()
})
