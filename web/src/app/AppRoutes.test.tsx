// Without its styles the sidebar lies over the page and takes its clicks.
import '../styles/index.css'
import { BrowserRouter, Link } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { stubService } from '../api/testing/stub-service.ts'
import type { UserRecord } from '../contracts/accounts/user-record.ts'
import { recordedStandIn } from '../features/testing/recorded-stand-in.ts'
import { getSessionToken, setSession } from '../session/session-store.ts'
import { AppRoutes } from './AppRoutes.tsx'
import { createDemoBridge } from './demo-bridge/demo-bridge.ts'

const CLIENT: UserRecord = { id: 'c1', username: 'client', role: 'client' }
const USER: UserRecord = { id: 'u1', username: 'user', role: 'user' }

beforeEach(() => page.viewport(1440, 960))
// The session and whatever a page keeps in local storage would otherwise reach the next test, as
// would the stubbed bridge and the shifted clock.
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
  localStorage.clear()
})

/** Opens the console at a path. The link leads on without a page's help. */
async function open(path: string, next = path) {
  // The address has to be set before rendering, because `BrowserRouter` reads it when it mounts.
  history.replaceState(null, '', path)
  await render(
    <BrowserRouter useTransitions={false}>
      <Link to={next}>next</Link>
      <AppRoutes />
    </BrowserRouter>,
  )
}

/**
 * Calls the element's own click, which returns at once and skips the checks that a locator's click
 * waits for.
 */
const goOn = () => (page.getByText('next', { exact: true }).element() as HTMLElement).click()

test('the workspace binds an old token to this computer and keeps its schedule attached', async () => {
  stubService({})
  const bridge = createDemoBridge()
  vi.spyOn(bridge.login, 'resume').mockResolvedValue({
    token: 'bound',
    user: { ...CLIENT, role: 'client' },
  })
  const scheduleStatus = vi.spyOn(bridge.monitor, 'scheduleStatus')
  vi.stubGlobal('vyrDesktop', bridge)
  // The middle part of the token is readable as base64 and names the same id as `CLIENT`, "c1".
  setSession(`head.${btoa('{"sub":"c1"}')}.signature`, CLIENT)
  await open('/profile')
  await expect.poll(getSessionToken).toBe('bound')
  // Polls the last call rather than the first, since a call made with the old token may come
  // before the one with "bound".
  await expect.poll(() => scheduleStatus.mock.lastCall).toEqual(['bound', ''])
})

test('nothing that was begun for one keyword lives on at the next', async () => {
  const keywords = [
    { id: 'k1', keyword: '净水器' },
    { id: 'k2', keyword: '滤芯' },
  ]
  stubService({ 'GET /brand-keywords': keywords, 'GET /brand-keywords/questions': [] })
  setSession('token', USER)
  // Both addresses match the route `/brand-keywords/:id`, so only the key set in `KeyedRoute`
  // makes React drop the first page with its open field.
  await open('/brand-keywords/k1', '/brand-keywords/k2')
  await page.getByRole('button', { name: '手动添加' }).click()
  const field = page.getByPlaceholder('输入提问词，按回车添加...')
  await field.fill('怎么选？')
  goOn()
  await expect.element(page.getByRole('heading', { name: '滤芯' })).toBeVisible()
  // This check doesn't retry. It relies on the heading of the second keyword having been awaited
  // just before.
  expect(field.elements()).toEqual([])
})

test('who signs in over an open page finds nothing of the account before, least of all a paid order', async () => {
  const service = recordedStandIn()
  await service.signIn('user')
  await open('/generation/image-text')
  const topic = page.getByLabelText('选题（画面主题）')
  await topic.fill('秋天护嗓')
  await page.getByLabelText('成品标题').fill('三件事')
  await page.getByRole('textbox', { name: '要点 2' }).fill('多喝温水')
  // The order is sent but its reply gets lost, which leaves the page offering a retry instead of a
  // result.
  service.faults.add('POST /api/image-text/generations', { kind: 'reply-lost' })
  await page.getByRole('button', { name: '开始生成' }).click()
  const retry = page.getByRole('button', { name: '重试原订单' })
  await expect.element(retry).toBeVisible()

  // The page stays open while the account changes; nothing is rendered anew by the test.
  await service.signIn('shop')
  await expect.element(topic).toHaveValue('')
  await expect.element(retry).not.toBeInTheDocument()
  // Coming back restores both the topic and the retry, so the other account's sign-in must hide
  // them and not delete them.
  await service.signIn('user')
  await expect.element(topic).toHaveValue('秋天护嗓')
  await expect.element(retry).toBeVisible()
})

test.each([
  ['another page opens', goOn],
  ['the window gets the focus', () => window.dispatchEvent(new Event('focus'))],
  ['it is shown again', () => document.dispatchEvent(new Event('visibilitychange'))],
  [
    'another tab has stored the user',
    () => window.dispatchEvent(new StorageEvent('storage', { key: 'vyr_user' })),
  ],
])('balances that have aged are read again when %s', async (_occasion, happen) => {
  const credit = (balance: number) => {
    return { userId: USER.id, asset: 'credit', balance, heldBalance: 0, version: `${balance}` }
  }
  const replies = { 'GET /credits/balance': credit(100) }
  stubService(replies)
  setSession('token', USER)
  await open('/guide', '/settings')
  await expect.element(page.getByText('100.00').first()).toBeVisible()
  // Changes the object that the stub was given, so that a later read gets 200 while the first one
  // got 100.
  replies['GET /credits/balance'] = credit(200)
  // Moves the clock a minute ahead so that the first balance counts as aged. `vi.useRealTimers` in
  // `afterEach` puts it back.
  vi.setSystemTime(Date.now() + 60_000)
  happen()
  await expect.element(page.getByText('200.00').first()).toBeVisible()
})
