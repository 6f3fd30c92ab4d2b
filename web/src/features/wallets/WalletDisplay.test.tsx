import { MemoryRouter } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { stubService } from '../../api/testing/stub-service.ts'
import { currentOwner } from '../../session/owner.ts'
import { getSessionUser, setSession } from '../../session/session-store.ts'
import { requestWalletRefresh } from '../../session/wallet-refresh.ts'
import { WalletDisplay, type WalletDisplayProps } from './WalletDisplay.tsx'
import { WalletProvider } from './WalletProvider.tsx'

beforeEach(() => {
  setSession('token', { id: 'u1', username: 'user', role: 'user', creditBalance: 1 })
})
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

const wallet = (asset: string, balance: number, heldBalance = 0, version = '1') => ({
  userId: 'u1',
  asset,
  balance,
  heldBalance,
  version,
})

const show = (props: WalletDisplayProps) =>
  render(
    <MemoryRouter>
      <WalletProvider>
        <WalletDisplay {...props} />
      </WalletProvider>
    </MemoryRouter>,
  )

test('the sidebar shows both balances, and a failed one can be read again', async () => {
  const replies: Record<string, unknown> = { 'GET /credits/balance': wallet('credit', 12680, 36) }
  stubService(replies)
  await show({ compact: true })
  await expect
    .element(page.getByRole('group', { name: '账户余额' }))
    .toHaveTextContent('算力余额12,680.00预留 36.00媒体余额—暂无法获取，点击刷新重试')
  expect(getSessionUser()?.creditBalance).toBe(12680)

  replies['GET /media-balance/balance'] = wallet('media', 3200.5)
  await page.getByRole('button', { name: '刷新媒体余额' }).click()
  await expect.element(page.getByLabelText('可用媒体余额')).toHaveTextContent('¥3,200.50')
})

test('a page that moved money has the wallets read again', async () => {
  const replies: Record<string, unknown> = { 'GET /media-balance/balance': wallet('media', 300) }
  const requests = stubService(replies)
  await show({ mediaOnly: true })
  const card = page.getByRole('group', { name: '媒体账户余额' })
  await expect.element(card).toHaveTextContent('¥300.00可用额度 · 用于媒体投稿')

  replies['GET /media-balance/balance'] = wallet('media', 200, 100, '2')
  requests.length = 0
  requestWalletRefresh(currentOwner(), ['media'])
  await expect.element(card).toHaveTextContent('¥200.00可用额度 · 冻结 ¥100.00')
  expect(requests).toEqual(['GET /media-balance/balance'])
})
