import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { DEMO_IDS } from '../../../../../service/seed/accounts.ts'
import { open, signedIn } from '../../../features/testing/open-page.tsx'
import { button, see } from '../../../features/testing/page-steps.tsx'
import { UserManagementPage } from '../managed/UserManagementPage.tsx'

test('until the balance is read again, money can only be sent as it was', async () => {
  const { faults, balance } = await signedIn('agent')
  await open(<UserManagementPage />)
  await button('更多操作：shop').click()
  await button('扣除').click()
  const amount = page.getByLabelText('扣除数量')
  await amount.fill('96')
  faults.add('POST /api/credits/deduct', { kind: 'reply-lost' })
  faults.add('GET /api/auth/users', { kind: 'refused', status: 503 }, Infinity)
  await button('确认扣除 96 算力').click()
  await see('没有收到答复，扣除算力可能已经生效')
  await expect.element(button('重新读取')).toBeVisible()
  await expect.element(amount).toBeDisabled()

  await button('确认扣除 96 算力').click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  expect(balance(DEMO_IDS.shop)).toBe(0)
})
