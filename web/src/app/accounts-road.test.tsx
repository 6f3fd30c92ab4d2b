/*
 * Drives the routed app in a real browser, as a partner and as the platform account, through steps
 * that hand work from one account to another. Each test signs in first, then opens pages with
 * `visit`, which mounts a new app while the session carries over. What one account did is
 * therefore checked on pages that read it again.
 */
import '../styles/index.css'
import { BrowserRouter } from 'react-router'
import { expect, test } from 'vitest'
import { cleanup, render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { signedIn } from '../features/testing/open-page.tsx'
import { button, rowOf, see } from '../features/testing/page-steps.tsx'
import { getSessionUser, readOperatorSession } from '../session/session-store.ts'
import { AppRoutes } from './AppRoutes.tsx'

async function visit(path: string) {
  // The old tree goes before the address changes, so no router is mounted while the next path is
  // put in place.
  await cleanup()
  history.replaceState(null, '', path)
  await render(
    <BrowserRouter useTransitions={false}>
      <AppRoutes />
    </BrowserRouter>,
  )
}

const sidebarWallets = () => document.querySelector('.vyr-wallet')?.textContent

test('a recharge shows in the partner’s balance and log, and in the user’s ledger and balance', async () => {
  await signedIn('partner')
  await visit('/user-management')
  await button('充值', rowOf('user')).click()
  await page.getByLabelText('充值数量').fill('250')
  await button('确认充值 250 算力').click()
  await expect.poll(sidebarWallets).toContain('12,550')

  await button('更多操作：user').click()
  await button('明细').click()
  await expect
    .element(page.getByRole('dialog').getByRole('row').nth(1))
    .toHaveTextContent(/\+250.*3518/u)
  await visit('/operation-logs')
  await see('user：250.00 算力')

  await visit('/user-management')
  await button('更多操作：user').click()
  await button('免密登录').click()
  await button('确定').click()
  // The sidebar now belongs to the user, so it must show the same 3,518 as the ledger row above.
  await expect.poll(sidebarWallets).toContain('3,518')
  expect(location.pathname).toBe('/')
})

test('signing in as an agent and on as its partner keeps the way back to the platform', async () => {
  await signedIn('platform')
  await visit('/')
  await button('免密登录', rowOf('agent')).click()
  await button('确认登录').click()
  await see('管理直属网页用户')
  await visit('/partner-management')
  await button('更多操作：partner').click()
  await button('免密登录').click()
  await button('确定').click()
  await see('管理合伙人所属网页用户账号')
  // The session has moved on to the partner, while the operator session still names the platform,
  // where the chain began, and not the agent in between.
  expect([getSessionUser()?.role, readOperatorSession()?.user.role]).toEqual([
    'partner',
    'platform',
  ])

  // Pages of the two former roles send a partner to `/user-management`.
  for (const path of ['/account-management', '/partner-management']) {
    await visit(path)
    await expect.poll(() => location.pathname).toBe('/user-management')
  }
})
