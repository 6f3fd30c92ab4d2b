import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { DEMO_IDS } from '../../../../../service/seed/accounts.ts'
import { open, signedIn } from '../../../features/testing/open-page.tsx'
import { button, clickTwice, rowOf, see } from '../../../features/testing/page-steps.tsx'
import { keepFocusInPlace } from '../../../ui/focus/keep-focus.ts'
import { AccountCenterPage } from './AccountCenterPage.tsx'

const field = (label: string) => page.getByLabelText(label, { exact: true })

test('a new web user belongs to its partner’s agent, and has a default client at once', async () => {
  const service = await signedIn('platform')
  await open(<AccountCenterPage />)
  await button('创建账号').click()
  await field('登录名').fill('new-brand')
  await field('初始密码').fill('long-enough')
  await field('账号角色').selectOptions('client')
  await expect.element(button('确认创建')).toBeDisabled()
  await field('账号角色').selectOptions('user')
  await field('所属合伙人').selectOptions(DEMO_IDS.partner)
  await field('初始媒体余额').fill('0.00')
  await field('初始算力').fill('01')
  await button('确认创建').click()
  await see('初始算力须为')
  await field('初始算力').fill('12.5')
  await clickTwice(button('确认创建'))
  await see('已创建网页用户「new-brand」，已自动开通默认客户端')

  const writes = await service.writesTo('/auth/accounts')
  expect(writes.map(({ body }) => body)).toEqual([
    {
      role: 'user',
      username: 'new-brand',
      password: 'long-enough',
      phone: '',
      expiresAt: expect.stringMatching(/^\d{4}-\d\d-\d\d$/u),
      agentId: DEMO_IDS.agent,
      partnerId: DEMO_IDS.partner,
      allowWebsite: true,
      officialMediaEnabled: false,
      manualPublishConfirm: false,
      independentModel: false,
      initialCredit: '12.50',
    },
  ])
  await field('搜索账号').fill(' NEW-brand ')
  await button('统一登录', rowOf('new-brand')).click()
  await expect.element(field('关联客户端 new-brand')).toBeChecked()
  await expect.element(field('默认客户端')).toHaveDisplayValue('new-brand')
})

test('a saved account leads the keyboard back to the row that it was opened from', async () => {
  await signedIn('platform')
  onTestFinished(keepFocusInPlace())
  await open(<AccountCenterPage />)
  await button('编辑 杭州渠道合伙人').click()
  await field('有效网页用户上限').fill('30')
  await userEvent.keyboard('{Enter}')
  await see('已保存合伙人「杭州渠道合伙人」')
  await expect.element(button('编辑 杭州渠道合伙人')).toHaveFocus()
})

test('an edit sends only what was changed, and nobody disables themselves', async () => {
  const service = await signedIn('platform')
  // Where a record is silent, a switch is off, and stays unsaid.
  service.store.accounts.get(DEMO_IDS.shop)!.allowWebsite = undefined
  await open(<AccountCenterPage />)
  await button('编辑 杭州渠道合伙人').click()
  await field('有效网页用户上限').fill('0')
  await button('保存修改').click()
  await expect.element(rowOf('杭州渠道合伙人')).toHaveTextContent('1 / 不限')
  expect(await service.writesTo(DEMO_IDS.partner)).toEqual([{ key: null, body: { maxUsers: 0 } }])

  await button('编辑 示例净水滨江门店').click()
  await expect.element(page.getByLabelText('允许使用 AI 官网')).not.toBeChecked()
  await field('联系电话').fill('13900000001')
  await button('保存修改').click()
  await see('已保存网页用户「示例净水滨江门店」')
  const [phoneEdit] = await service.writesTo(DEMO_IDS.shop)
  expect(phoneEdit?.body).toEqual({ phone: '13900000001' })
  await button('停用 示例净水滨江门店').click()
  await expect.element(button('启用 示例净水滨江门店')).toBeEnabled()
  await expect.element(button('停用 平台运营')).toBeDisabled()
})

test('stray model marks are counted first, and cleared only after a yes', async () => {
  const service = await signedIn('platform')
  await open(<AccountCenterPage />)
  await field('清除误标代理商范围').selectOptions('华南品牌服务')
  await button('清除独立模型误标 (0)').click()
  await see('该范围内没有网页用户独立模型误标')
  await field('清除误标代理商范围').selectOptions(DEMO_IDS.agent)
  for (const answer of ['取消', '确定']) {
    await button('清除独立模型误标 (2)').click()
    await button(answer).click()
  }
  await see('已清除 2 个网页用户的独立模型误标')
  const writes = await service.writesTo('/clear-independent-model-marks')
  expect(writes.map(({ body }) => body.confirm === true)).toEqual([false, false, false, true])
})
