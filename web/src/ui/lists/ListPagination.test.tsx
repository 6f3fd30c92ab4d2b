import { useState } from 'react'
import { describe, expect, test, vi } from 'vitest'
import { render, renderHook } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { compose, write } from '../testing/input-method.ts'
import {
  PagerBar,
  pageButtonNumbers,
  pageWindow,
  parseJumpPage,
  useLocalPaging,
  type PagerBarProps,
} from './ListPagination.tsx'

const rows = (count: number) => Array.from({ length: count }, (_, index) => index + 1)

test.each([
  ['an empty list has one page and shows nothing', [1, 0, 10], [1, 1, 0, 0]],
  ['the last page ends with the list', [5, 45, 10], [5, 5, 41, 45]],
  ['a page beyond the end is the last one', [9, 45, 10], [5, 5, 41, 45]],
  ['nonsense falls back to the first page of ten', [Number.NaN, 45.9, 0], [1, 5, 1, 10]],
])('%s', (_behaviour, [current, total, size], [shown, totalPages, from, to]) => {
  expect(pageWindow(current!, total!, size!)).toEqual({ page: shown, totalPages, from, to })
})

test.each([
  [10, 20, [1, 8, 9, 10, 11, 12, 20]],
  [1, 20, [1, 2, 3, 20]],
  [4, 7, [1, 2, 3, 4, 5, 6, 7]],
  [1, 0, [1]],
])('page %i of %i has buttons for %j', (current, totalPages, numbers) => {
  expect(pageButtonNumbers(current, totalPages)).toEqual(numbers)
})

test.each([
  [' 3 ', 3],
  ['0', 1],
  ['999', 12],
  ['-2', undefined],
  ['1e1', undefined],
  ['99999999999999999999', undefined],
])('the jump text "%s" of 12 pages means %s', (text, target) => {
  expect(parseJumpPage(text, 12)).toBe(target)
})

describe('useLocalPaging', () => {
  test('follows a list that shrinks, and starts anew for another filter or page size', async () => {
    const { result, rerender, act } = await renderHook(
      (props = { count: 45, filter: '' }) => useLocalPaging(rows(props.count), props.filter),
      { initialProps: { count: 45, filter: '' } },
    )
    await act(() => result.current.setPage(5))
    expect(result.current).toMatchObject({ page: 5, items: [41, 42, 43, 44, 45] })

    await rerender({ count: 22, filter: '' })
    expect(result.current).toMatchObject({ page: 3, items: [21, 22] })
    await rerender({ count: 45, filter: '' })
    expect(result.current.page).toBe(3)

    await rerender({ count: 45, filter: '净水' })
    expect(result.current.page).toBe(1)

    await act(() => result.current.setPage(2))
    await act(() => result.current.pager.onPageSizeChange(20))
    expect(result.current).toMatchObject({ page: 1, pageSize: 20 })
    await act(() => result.current.pager.onPageSizeChange(33))
    expect(result.current.pageSize).toBe(10)
  })
})

describe('PagerBar', () => {
  const onPageChange = vi.fn<(page: number) => void>()

  function Pager(props: Partial<PagerBarProps>) {
    const [current, setCurrent] = useState(props.page ?? 1)
    const change = (target: number) => {
      onPageChange(target)
      setCurrent(target)
    }
    return (
      <PagerBar
        label="记录"
        total={45}
        pageSize={10}
        {...props}
        page={current}
        onPageChange={change}
      />
    )
  }

  test('turns pages by button and by number, and refuses letters', async () => {
    await render(<Pager dataRangeAttr="data-record-page-range" />)
    const summary = page.getByText('第 1-10 条，共 45 条 · 第 1 / 5 页')
    await expect.element(summary).toHaveAttribute('data-record-page-range', 'true')
    await expect.element(page.getByRole('button', { name: '上一页' })).toBeDisabled()

    await page.getByRole('button', { name: '第 5 页' }).click()
    await expect.element(page.getByText('第 41-45 条，共 45 条 · 第 5 / 5 页')).toBeVisible()
    await expect.element(page.getByRole('button', { name: '下一页' })).toBeDisabled()

    const jump = page.getByRole('textbox', { name: '记录跳转页码' })
    await jump.click()
    await jump.fill('a５b') // as a Chinese input method may write it
    await userEvent.keyboard('{Enter}')
    await expect.element(jump).toHaveValue('')
    expect(onPageChange.mock.calls).toEqual([[5]]) // the current page only empties the field

    await userEvent.keyboard('0{Enter}')
    expect(onPageChange).toHaveBeenLastCalledWith(1)

    await compose('２')
    await write('２')
    await userEvent.keyboard('{Enter}')
    expect(onPageChange).toHaveBeenLastCalledWith(2)
    await expect.element(jump).toHaveValue('')
  })

  test.each([
    ['nothing', {}, ''],
    ['its summary when it always shows', { alwaysShow: true, unit: '篇' }, '共 0 篇'],
  ])('an empty list shows %s', async (_what, props, text) => {
    const { container } = await render(<Pager total={0} {...props} />)
    expect(container.textContent).toBe(text)
  })
})
