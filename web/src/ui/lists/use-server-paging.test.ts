import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { useServerPaging } from './use-server-paging.ts'

test('the pager stays while a page loads; another key or size begins at the first page', async () => {
  const asked: string[] = []
  const { result, rerender, act } = await renderHook(
    (key = 'A') =>
      useServerPaging(key, ({ page, pageSize }) => {
        asked.push(`${key} ${page} of ${pageSize}`)
        return page === 1 ? Promise.resolve({ total: 50 }) : new Promise<never>(() => {})
      }),
    { initialProps: 'A' },
  )
  await expect.poll(() => result.current.pager.total).toBe(50)
  await act(() => result.current.pager.onPageChange(2))
  expect(result.current).toMatchObject({ loading: true, pager: { page: 2, total: 50 } })
  await act(() => result.current.pager.onPageSizeChange(20))
  await act(() => result.current.pager.onPageChange(2))
  await rerender('B')
  expect(asked).toEqual(['A 1 of 10', 'A 2 of 10', 'A 1 of 20', 'A 2 of 20', 'B 1 of 20'])
})
