// Without its styles the sidebar is as wide as its texts and moves away from under a click.
import '../../styles/index.css'
import { BrowserRouter } from 'react-router'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { DEMO_IDS } from '../../../../service/seed/accounts.ts'
import { ConsoleApi } from '../../api/index.ts'
import { startStandIn } from '../../api/testing/stand-in.ts'
import { asObject, textOr } from '../../contracts/readers.ts'
import {
  requireUserRecord,
  type Role,
  type UserRecord,
} from '../../contracts/accounts/user-record.ts'
import {
  getSessionToken,
  readOperatorSession,
  setSession,
  stashOperatorSession,
} from '../../session/session-store.ts'
import { AppRoutes } from '../AppRoutes.tsx'
import { stubService } from '../../api/testing/stub-service.ts'
import { button } from '../../features/testing/page-steps.tsx'

beforeEach(() => page.viewport(1440, 960))
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

const account = (role: Role, switches: Partial<UserRecord> = {}): UserRecord => ({
  id: `${role}-1`,
  username: role,
  role,
  ...switches,
})

async function open(path: string, user: UserRecord, token = 'token') {
  setSession(token, user)
  history.replaceState(null, '', path)
  await render(
    <BrowserRouter useTransitions={false}>
      <AppRoutes />
    </BrowserRouter>,
  )
}

const link = (name: string) => page.getByRole('link', { name, exact: true })

test.each([
  ['/competitors', 'VYR 监控', '竞品库'],
  ['/website', 'AI 官网', '官网概览'],
  ['/website?tab=design', 'AI 官网', 'AI设计与发布'],
])('%s lights 「%s」 and, unfolded below it, 「%s」', async (path, entry, subEntry) => {
  stubService({})
  await open(path, account('user'))
  await expect.element(button(subEntry)).toHaveAttribute('aria-current', 'page')
  const lit = [...document.querySelectorAll('aside nav [aria-current]')].map(
    (node) => node.textContent,
  )
  expect(lit).toEqual([entry, subEntry])

  await button(`收起${entry}`).click()
  await expect.element(button(subEntry)).not.toBeInTheDocument()
})

test.each([
  ['web', 'a browser', { names: true, collapse: true, operations: false }],
  ['desktop', 'the desktop client', { names: false, collapse: false, operations: true }],
])('in %s mode a window 1000 pixels wide is that of %s', async (mode, _whose, expected) => {
  stubService({})
  localStorage.setItem('vyr_runtime', mode)
  await page.viewport(1000, 700)
  await open('/publishing', account('client'))
  await expect.element(link('托管发布')).toBeVisible()
  expect({
    names: link('托管发布').element().textContent === '托管发布',
    collapse: button('收起侧栏').elements().length > 0,
    operations: link('操作日志').elements().length > 0,
  }).toEqual(expected)
})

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
    await expect.element(link(entry)).toHaveAttribute('aria-current', 'page')
    const clicks = requests.filter((request) => request === 'POST /operation-logs/desktop-click')
    expect(clicks).toHaveLength(times)
  },
)

/** What another window of the console does to the session that both share. */
function inAnotherWindow(change: (storage: Storage) => void): void {
  const frame = document.createElement('iframe')
  document.body.append(frame)
  change(frame.contentWindow!.localStorage)
  frame.remove()
}

test('a sign-out in another window leads to the sign-in page', async () => {
  stubService({})
  await open('/settings', account('agent'))
  await expect.element(link('渠道设置')).toBeVisible()
  inAnotherWindow((storage) => storage.removeItem('vyr_token'))
  await expect.element(page.getByLabelText('用户名/手机号')).toBeVisible()
})

test('an account that another window has changed to is led away from pages that it may not open', async () => {
  stubService({})
  await open('/user-management', account('agent'))
  await expect.element(link('用户管理')).toHaveAttribute('aria-current', 'page')
  inAnotherWindow((storage) => {
    storage.setItem('vyr_token', 'other')
    storage.setItem('vyr_user', JSON.stringify(account('user')))
  })
  await expect.element(link('仪表盘')).toHaveAttribute('aria-current', 'page')
})

test('what one account asked for is not shown to the one that signed in meanwhile', async () => {
  let answerLate!: (keywords: unknown) => void
  const replies: Record<string, unknown> = {
    'GET /brand-keywords': new Promise((resolve) => {
      answerLate = resolve
    }),
    'GET /brand-keywords/questions': [],
  }
  const requests = stubService(replies)
  await open('/brand-keywords/k1', account('user'))
  // The page says that it loads before it asks.
  await expect.poll(() => requests).toContain('GET /brand-keywords')

  replies['GET /brand-keywords'] = []
  inAnotherWindow((storage) => {
    storage.setItem('vyr_token', 'other')
    storage.setItem('vyr_user', JSON.stringify({ ...account('user'), id: 'user-2' }))
  })
  await expect.element(page.getByText('关键词不存在或无权访问')).toBeVisible()
  const late = Response.json([{ id: 'k1', keyword: '别人的关键词' }])
  answerLate(late)
  await expect.poll(() => late.bodyUsed).toBe(true)
  await new Promise(requestAnimationFrame) // whatever came of it is on the page by the next picture
  expect(page.getByText('别人的关键词').elements()).toEqual([])
})

describe('acting as another account', () => {
  beforeEach(() => stashOperatorSession('operator', account('platform')))

  test('stays until the service confirmed its end', async () => {
    stubService({})
    await open('/settings', account('agent'))
    await button('退出身份切换').click()
    const problem = page.getByText('尚未确认退出身份切换，请检查网络后重试。')
    await expect.element(problem).toBeVisible()
    expect(getSessionToken()).toBe('token')
  })

  test('ends with a sign-out, also when the service had ended it before', async () => {
    const service = startStandIn()
    await service.signIn('partner')
    const { token, user } = asObject(await ConsoleApi.impersonate('user', DEMO_IDS.user))
    service.faults.add('POST /api/auth/impersonation/end', { kind: 'reply-lost' })
    // A read that is still under way would be refused, which ends the session as well. So the page
    // is one that reads nothing, and the sidebar's balances are waited for.
    await open('/guide', requireUserRecord(user), textOr(token, ''))
    await expect.element(page.getByText('3,268.00')).toBeVisible()
    await expect.element(page.getByText('¥1,580.50')).toBeVisible()

    await button('退出登录').click()
    await expect.element(page.getByText('尚未确认退出身份切换，请检查网络后重试。')).toBeVisible()
    await button('退出登录').click()
    await expect.element(page.getByLabelText('用户名/手机号')).toBeVisible()
    expect([getSessionToken(), readOperatorSession()]).toEqual([undefined, undefined])
  })
})

test('deleting the album category that is shown leads back to all images', async () => {
  const categories = [
    { id: 'c 1', name: '产品', count: 3 },
    { id: 'c2', name: '未分类', count: null, protected: true },
  ]
  const requests = stubService({
    'GET /album/categories': categories,
    'DELETE /album/categories/c%201': { ok: true },
  })
  await open('/enterprise-album?category=c%201', account('user'))
  await expect.element(button('产品 3')).toHaveAttribute('aria-current', 'page')
  await expect.element(button('未分类 0')).toBeVisible()
  expect(button('删除分类 未分类').elements()).toEqual([])

  await button('删除分类 产品').click()
  await button('确认删除').click()
  await expect.element(button('全部')).toHaveAttribute('aria-current', 'page')
  await expect
    .poll(() => requests.slice(requests.indexOf('DELETE /album/categories/c%201')))
    .toEqual(expect.arrayContaining(['DELETE /album/categories/c%201', 'GET /album/categories']))
})
