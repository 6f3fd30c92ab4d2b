// Without its styles the sidebar is as wide as its texts and moves away from under a click.
import '../styles/index.css'
import { BrowserRouter } from 'react-router'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import type { Role, UserRecord } from '../contracts/user-record.ts'
import {
  getSessionToken,
  readOperatorSession,
  setSession,
  stashOperatorSession,
} from '../session/session-store.ts'
import { AppRoutes } from './AppRoutes.tsx'
import { stubService } from './stub-service.ts'

beforeEach(async () => {
  vi.unstubAllGlobals()
  localStorage.clear()
  await page.viewport(1440, 960)
})

/**
 * The id follows from the role, as "user-1" for "user". `switches` is spread last and can override
 * any field.
 */
const account = (role: Role, switches: Partial<UserRecord> = {}): UserRecord => ({
  id: `${role}-1`,
  username: role,
  role,
  ...switches,
})

async function open(path: string, user: UserRecord) {
  // Session and address must both be in place before rendering, because the routes read them at
  // once to choose a page.
  setSession('token', user)
  history.replaceState(null, '', path)
  await render(
    <BrowserRouter useTransitions={false}>
      <AppRoutes />
    </BrowserRouter>,
  )
}

const link = (name: string) => page.getByRole('link', { name, exact: true })
/**
 * Exact, or the name "AI 官网" would also find the button "收起AI 官网".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })

test.each([
  ['/competitors', 'VYR 监控', '竞品库'],
  ['/website', 'AI 官网', '官网概览'],
  ['/website?tab=design', 'AI 官网', 'AI设计与发布'],
])('%s lights 「%s」 and, unfolded below it, 「%s」', async (path, entry, subEntry) => {
  stubService({})
  await open(path, account('user'))
  await expect.element(button(subEntry)).toHaveAttribute('aria-current', 'page')
  // Gathers whatever is marked in the navigation, in document order, so a second lit entry fails
  // the test as much as a missing one.
  const lit = [...document.querySelectorAll('nav [aria-current]')].map((node) => node.textContent)
  expect(lit).toEqual([entry, subEntry])

  await button(`收起${entry}`).click()
  // Folding takes the sub-entry out of the document instead of just hiding it.
  await expect.element(button(subEntry)).not.toBeInTheDocument()
})

test.each([
  ['web', 'a browser', { names: true, collapse: true, operations: false }],
  ['desktop', 'the desktop client', { names: false, collapse: false, operations: true }],
])('in %s mode a window 1000 pixels wide is that of %s', async (mode, _whose, expected) => {
  stubService({})
  localStorage.setItem('vyr_runtime', mode)
  // Narrower than the 1440 pixels that `beforeEach` sets. Size and mode are both set before the
  // page opens.
  await page.viewport(1000, 700)
  await open('/publishing', account('client'))
  await expect.element(link('托管发布')).toBeVisible()
  // The link is found by its accessible name in both modes. Its text content tells whether the
  // name is also written out, which is what `names` compares.
  expect({
    names: link('托管发布').element().textContent === '托管发布',
    collapse: button('收起侧栏').elements().length > 0,
    operations: link('操作日志').elements().length > 0,
  }).toEqual(expected)
})

// Only the desktop mode together with the role "client" records a click; the other two rows change
// one of these each.
test.each<[string, Role, string, number]>([
  ['desktop', 'client', '托管发布', 1],
  ['web', 'client', '托管发布', 0],
  ['desktop', 'user', '生文指令', 0],
])(
  'in %s mode the click of a %s on 「%s」 is recorded %i times',
  async (mode, role, entry, times) => {
    const requests = stubService({})
    localStorage.setItem('vyr_runtime', mode)
    await open('/', account(role))
    await link(entry).click()
    // Waits until the click has taken effect. Counting earlier could find zero requests merely
    // because none had been sent yet.
    await expect.element(link(entry)).toHaveAttribute('aria-current', 'page')
    const clicks = requests.filter((request) => request === 'POST /operation-logs/desktop-click')
    expect(clicks).toHaveLength(times)
  },
)

test('a sign-out elsewhere leads to the sign-in page', async () => {
  stubService({})
  await open('/settings', account('agent'))
  await expect.element(link('渠道设置')).toBeVisible()
  localStorage.clear()
  // Browsers send this event only to other documents, so the test sends it by hand. Without a key
  // it looks like a `localStorage.clear()` in another tab.
  window.dispatchEvent(new StorageEvent('storage'))
  await expect.element(page.getByLabelText('用户名/手机号')).toBeVisible()
})

describe('acting as another account', () => {
  // Runs after the outer `beforeEach`, so the storage is cleared before the operator's session is
  // stashed and not after.
  beforeEach(() => stashOperatorSession('operator', account('platform')))

  test('stays until the service confirmed its end', async () => {
    // No reply is set up for the request that ends the switch, so the end stays unconfirmed and
    // the token has to remain.
    stubService({})
    await open('/settings', account('agent'))
    await button('退出身份切换').click()
    const problem = page.getByText('尚未确认退出身份切换，请检查网络后重试。')
    await expect.element(problem).toBeVisible()
    expect(getSessionToken()).toBe('token')
  })

  test('ends with a sign-out, also when the service had ended it before', async () => {
    // A 401 here means that the switch is already over, so it must not hold up the sign-out.
    // Afterwards neither the acting session nor the stashed one may be left.
    const gone = new Response('{"error":"登录已失效"}', { status: 401 })
    stubService({ 'POST /auth/impersonation/end': gone })
    await open('/settings', account('agent'))
    await button('退出登录').click()
    await expect.element(page.getByLabelText('用户名/手机号')).toBeVisible()
    expect([getSessionToken(), readOperatorSession()]).toEqual([undefined, undefined])
  })
})

test('deleting the album category that is shown leads back to all images', async () => {
  const categories = [
    { id: 'c 1', name: '产品', count: 3 },
    { id: 'c2', name: '未分类', protected: true },
  ]
  const requests = stubService({
    'GET /album/categories': categories,
    'DELETE /album/categories/c%201': { ok: true },
  })
  await open('/enterprise-album?category=c%201', account('user'))
  await expect.element(button('产品 3')).toHaveAttribute('aria-current', 'page')
  // A protected category offers no delete button. The check doesn't wait, so it comes after the
  // list is known to be shown.
  expect(button('删除分类 未分类').elements()).toEqual([])

  await button('删除分类 产品').click()
  await button('确认删除').click()
  await expect.element(button('全部')).toHaveAttribute('aria-current', 'page')
  // The list is read, the category deleted, then the list read again. The exact comparison also
  // rules out a repeated delete.
  expect(requests.filter((request) => request.includes('album'))).toEqual([
    'GET /album/categories',
    'DELETE /album/categories/c%201',
    'GET /album/categories',
  ])
})
