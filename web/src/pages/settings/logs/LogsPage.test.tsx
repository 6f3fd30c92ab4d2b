import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { stubService } from '../../../api/testing/stub-service.ts'
import { setSession } from '../../../session/session-store.ts'
import { LogsPage } from './LogsPage.tsx'

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  localStorage.clear()
})

const USER = { id: 'u1', username: 'user', role: 'user' } as const
const entry = {
  id: '1',
  category: 'monitor',
  action: 'capture',
  created_at: '2026-03-11T04:00:00Z',
}

const list = (query: string) => `GET /operation-logs?${query}`
const PAGE_1 = list('page=1&pageSize=10')
const PAGE_2 = list('page=2&pageSize=10')
const STATS = 'GET /operation-logs/stats'

const categories = page.getByLabelText('日志分类')

async function open(replies: Record<string, unknown>) {
  setSession('token', USER)
  const requests = stubService({ [STATS]: [], ...replies })
  await render(<LogsPage kind="op" />)
  return requests
}

test('the search, like every filter, begins at the first page', async () => {
  const requests = await open({
    [PAGE_1]: { items: [entry], total: 11 },
    [PAGE_2]: { items: [entry], total: 11 },
    [STATS]: [{ category: 'publishing' }, { category: 'storage' }],
    [list('page=1&pageSize=10&category=storage')]: { items: [], total: 0 },
    [list('page=1&pageSize=10&category=storage&search=%E7%9F%A5%E4%B9%8E')]: {
      items: [],
      total: 0,
    },
  })
  await page.getByRole('button', { name: '第 2 页' }).click()
  await expect.element(page.getByText('实扣算力')).toBeVisible()
  await categories.selectOptions('云存储')
  await expect.element(page.getByText('暂无操作日志')).toBeVisible()
  await expect.poll(() => categories.getByRole('option').elements()).toHaveLength(8)

  const search = page.getByRole('searchbox')
  await search.fill('知乎 ')
  await expect
    .poll(() => requests.filter((request) => request !== STATS))
    .toEqual([
      PAGE_1,
      PAGE_2,
      list('page=1&pageSize=10&category=storage'),
      list('page=1&pageSize=10&category=storage&search=%E7%9F%A5%E4%B9%8E'),
    ])
})

test('when the last page has emptied, the page before it is shown', async () => {
  const first = { items: [entry], total: 11 }
  const requests = await open({ [PAGE_1]: first, [PAGE_2]: { items: [], total: 10 } })
  await page.getByRole('button', { name: '第 2 页' }).click()
  await expect
    .poll(() => requests.filter((request) => request !== STATS))
    .toEqual([PAGE_1, PAGE_2, PAGE_1])
  await expect.element(page.getByText('实扣算力')).toBeVisible()
})

test('a failure can be tried again, and broken statistics only cost their categories', async () => {
  const replies: Record<string, unknown> = { [STATS]: [{ category: '' }] }
  await open(replies)
  await expect.element(page.getByRole('alert')).toHaveTextContent('服务暂不可用')
  stubService({ [PAGE_1]: { items: [entry], total: 1 } })
  await page.getByRole('button', { name: '重新加载' }).click()
  await expect.element(page.getByText('共 1 条记录', { exact: true })).toBeVisible()
  await expect.poll(() => categories.getByRole('option').elements()).toHaveLength(7)
})

test('another sign-in starts afresh, and logs of the former one are never shown', async () => {
  let deliver!: (reply: unknown) => void
  const late = new Promise((resolve) => {
    deliver = resolve
  })
  await open({ [PAGE_1]: late })
  await expect.element(page.getByText('正在加载操作日志…')).toBeVisible()
  stubService({ [PAGE_1]: { items: [], total: 0 }, [STATS]: [] })
  setSession('other', { ...USER, id: 'u2' })
  deliver({ items: [entry], total: 1 })
  await expect.element(page.getByText('暂无操作日志')).toBeVisible()
  await expect.element(page.getByText('实扣算力')).not.toBeInTheDocument()
})

test('a copied entry holds what is known of it, one fact a line', async () => {
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  await open({ [PAGE_1]: { items: [{ ...entry, username: 'user', ip: '' }], total: 1 } })
  await page.getByRole('button', { name: '复制日志' }).click()
  await expect.element(page.getByText('已复制本条日志')).toBeVisible()
  expect(writeText).toHaveBeenCalledWith(
    '2026-03-11T04:00:00Z\n实扣算力\nuser\n此历史记录未保存详细说明',
  )
})
