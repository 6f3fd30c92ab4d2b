import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import type { Fault } from '../../../../../service/faults.ts'
import { DEMO_IDS } from '../../../../../service/seed/accounts.ts'
import { AccountCenterPage } from '../centre/AccountCenterPage.tsx'
import { open, signedIn } from '../../../features/testing/open-page.tsx'
import { button, clickTwice, see } from '../../../features/testing/page-steps.tsx'

const RECHARGE = 'POST /api/credits/recharge'
const STORED = `vyr-account-funds:${DEMO_IDS.platform}`
const SHOP = '示例净水滨江门店'

async function fill(amount: string, { action = 'recharge', target = SHOP } = {}) {
  await open(<AccountCenterPage />)
  await button(`资金操作 ${target}`).click()
  await page.getByRole('combobox', { name: '资金操作' }).selectOptions(action)
  await page.getByLabelText('操作金额').fill(amount)
  await page.getByLabelText('操作原因').fill('续费')
  await button('继续确认').click()
}

async function confirm() {
  await page.getByRole('checkbox').click()
  await clickTwice(button('确认充值'))
}

test.each<[string, Fault]>([
  ['lost before it arrived', { kind: 'request-lost' }],
  ['whose answer was lost', { kind: 'reply-lost' }],
  ['answered with nonsense', { kind: 'garbled', text: '{"ok":true}' }],
  ['turned away for now', { kind: 'refused', status: 429 }],
])('a recharge %s locks the page through a reload, and is paid once', async (_how, fault) => {
  const service = await signedIn('platform')
  service.faults.add(RECHARGE, fault)
  await fill('100.1')
  await confirm()
  await see('资金操作结果待确认。')

  await open(<AccountCenterPage />)
  await see('上次操作的结果尚未确认')
  await button('收起，稍后核对').click()
  await expect.element(button(`编辑 ${SHOP}`)).toBeDisabled()
  await button('继续核对资金操作').click()

  // Once in doubt, a refusal may be about the repetition alone.
  service.faults.add(RECHARGE, { kind: 'refused', status: 409, error: '请稍后再试' })
  await button('核对并重试原操作').click()
  await see('不要重新填写同一笔金额。 请稍后再试')
  await clickTwice(button('核对并重试原操作'))
  await see('资金操作已成功。')
  await expect.element(page.getByLabelText('资金余额')).toHaveTextContent('196.10 算力')
  await button('完成').click()
  await expect.element(button(`编辑 ${SHOP}`)).toBeEnabled()

  const [first, ...repeats] = await service.writesTo('/credits/recharge')
  expect(repeats).toEqual([first, first])
  expect([service.balance(DEMO_IDS.shop), sessionStorage.getItem(STORED)]).toEqual([196.1, null])
})

test('a first refusal ends the operation; amended after a reload, it is a new one', async () => {
  const service = await signedIn('platform')
  service.faults.add(RECHARGE, { kind: 'refused', status: 409 })
  await fill('4')
  await confirm()
  await see('本次操作未执行。')
  await open(<AccountCenterPage />)
  await button('修改后再试').click()
  await button('继续确认').click()
  await confirm()
  await see('资金操作已成功。')
  const [refused, paid] = await service.writesTo('/credits/recharge')
  expect(paid?.body).toEqual({ userId: DEMO_IDS.shop, amount: '4.00', reason: '续费' })
  expect(paid?.key).not.toBe(refused?.key)
  expect(service.balance(DEMO_IDS.shop)).toBe(100)
})

test('an operation under way is hidden from the next user, and waits for its owner', async () => {
  const service = await signedIn('platform')
  service.faults.add(RECHARGE, { kind: 'slow', ms: 600_000 })
  await fill('4')
  await confirm()
  await expect.poll(() => service.balance(DEMO_IDS.shop)).toBe(100)
  await service.signIn('agent')
  await expect.element(button('创建账号')).toBeEnabled()
  expect(page.getByText('资金操作 ·').query()).toBeNull()
  await service.signIn('platform')
  await button('核对并重试原操作').click()
  await see('资金操作已成功。')
  expect(service.balance(DEMO_IDS.shop)).toBe(100)
})

test.each([
  ['96.01', 'deduct', SHOP, '目标账号的可用算力不足'],
  ['1', 'media-transfer', SHOP, '本人的可用媒体余额不足'],
  ['1', 'media-transfer', '示例茶饮', '目标账号已停用，请先启用账号'],
  ['1', 'media-transfer', '示例文具', '目标账号已到期'],
])(
  '%s by %s for %s never reaches the confirmation: %s',
  async (amount, action, target, refusal) => {
    const { store } = await signedIn('platform')
    for (const { id, role } of store.accounts.values())
      if (role === 'client') store.accounts.delete(id)
    await fill(amount, { action, target })
    await expect.element(page.getByRole('alert')).toHaveTextContent(refusal)
    expect(page.getByRole('checkbox').query()).toBeNull()
  },
)

test('no money is checked against balances that could not be read again', async () => {
  const { faults } = await signedIn('platform')
  await fill('5', { action: 'deduct' })
  await button('返回修改').click()
  const next = button('继续确认')
  await expect.element(next).toBeEnabled()
  faults.add('GET /api/credits/balance', { kind: 'refused', status: 503 })
  await button('刷新余额').click()
  await see('服务暂时不可用')
  await expect.element(next).toBeDisabled()
  await button('刷新余额').click()
  await expect.element(next).toBeEnabled()
})

test('a stored operation that cannot be read locks the page and stays where it is', async () => {
  await signedIn('platform')
  sessionStorage.setItem(STORED, '{"status":')
  await open(<AccountCenterPage />)
  await see('无法读取此账号暂存的资金操作')
  await expect.element(button(`资金操作 ${SHOP}`)).toBeDisabled()
  expect(sessionStorage.getItem(STORED)).toBe('{"status":')
  sessionStorage.clear()
  await button('重新读取操作记录').click()
  await expect.element(button(`资金操作 ${SHOP}`)).toBeEnabled()
})
