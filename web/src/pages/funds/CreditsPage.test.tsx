import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { moveMoney } from '../../../../service/families/funds/money.ts'
import { DEMO_IDS } from '../../../../service/seed/accounts.ts'
import { openPage } from '../../features/testing/open-page.tsx'
import { CreditsPage } from './CreditsPage.tsx'

test('the balance keeps up with the entries below it while the page stays open', async () => {
  const { store, balance } = await openPage(<CreditsPage />)
  const card = page.getByRole('region', { name: '当前算力余额' })
  const entry = page.getByRole('listitem').first()
  // The window has the focus, whose coming would read the balance too.
  await page.getByRole('button', { name: '第 2 页' }).click()
  await expect.element(card).toHaveTextContent(balance(DEMO_IDS.user).toLocaleString('zh-CN'))

  moveMoney(store, DEMO_IDS.user, 'credit', { type: 'monitor', reason: '', cents: -700 })
  vi.setSystemTime(Date.now() + 60_000)
  await page.getByRole('button', { name: '第 1 页' }).click()
  const left = balance(DEMO_IDS.user).toLocaleString('zh-CN')
  await expect.element(entry).toHaveTextContent(`余额 ${left}`)
  await expect.element(card).toHaveTextContent(left)
})
