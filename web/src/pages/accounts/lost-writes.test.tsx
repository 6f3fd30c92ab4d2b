import { expect } from 'vitest'
import { page, userEvent, type Locator } from 'vitest/browser'
import { DEMO_IDS, DEMO_PASSWORD } from '../../../../service/seed/accounts.ts'
import { seededId } from '../../../../service/seed/organisation.ts'
import { AccountInfoPanel } from '../../features/account/AccountInfoPanel.tsx'
import { playLostWrites, type LostWrite } from '../../features/testing/lost-answers.tsx'
import { open } from '../../features/testing/open-page.tsx'
import { button, buttons, rowOf, see } from '../../features/testing/page-steps.tsx'
import { AgentManagementPage } from './agents/AgentManagementPage.tsx'
import { AccountCenterPage } from './centre/AccountCenterPage.tsx'
import { ClientMonitoringPanel } from './fleet/ClientMonitoringPanel.tsx'
import { UserManagementPage } from './managed/UserManagementPage.tsx'

const field = (label: string | RegExp) => page.getByLabelText(label, { exact: true })
const dialog = page.getByRole('dialog')

/** Waits until a control may be pressed, or has gone because the work is done. */
const whenFree = (target: Locator) =>
  expect.poll(() => !target.query()?.matches(':disabled')).toBe(true)

const whenGone = (target: Locator) => expect.element(target).not.toBeInTheDocument()

/** What an agent does who recharges a customer by 10 and gets no answer. */
const recharge = (next: LostWrite['next'], times = 1): LostWrite => ({
  write: 'POST /api/credits/recharge',
  as: 'agent',
  page: () => <UserManagementPage />,
  async act() {
    await button('充值', rowOf('shop')).click()
    await button('确认充值 10 算力').click()
    await see('没有收到答复，充值可能已经生效')
  },
  async next(service) {
    await next(service)
    await whenGone(dialog)
  },
  stored: ({ balance }) => [balance(DEMO_IDS.agent), balance(DEMO_IDS.shop)],
  becomes: [86_400 - 10 * times, 96 + 10 * times],
})

/** What an operator does whose correction got no answer, and who then wants the old phone number back. */
const putPhoneBack = async (save: string) => {
  await field(/^(手机号|联系电话)$/u).fill('13800000006')
  await button(save).click()
}

const breaker = (target: string) =>
  button('熔断此目标', page.getByRole('listitem').filter({ hasText: target }))

const newUser = async (username: string) => {
  await field('用户名').fill(username)
  await field('密码').fill('long-enough')
  await field('分配算力').fill('500')
  await button('创建').click()
}

playLostWrites({
  'a recharge, pressed again': recharge(() => button('确认充值 10 算力').click()),
  'a recharge, changed and changed back': recharge(async () => {
    await field('充值数量').fill('20')
    await field('充值数量').fill('10')
    await button('确认充值 10 算力').click()
  }),
  'a recharge, left by Escape and begun anew': recharge(async () => {
    await userEvent.keyboard('{Escape}')
    await button('充值', rowOf('shop')).click()
    await see('只会核对此前结果未确认的那一笔')
    await button('确认充值 10 算力').click()
    await see('这一笔只充值了一次，当前余额 106')
    await button('取消').click()
  }),
  'a recharge, its page left, and then another': recharge(async () => {
    await open(<UserManagementPage />)
    await button('充值', rowOf('shop')).click()
    await button('确认充值 10 算力').click()
    await button('再充值 10 算力').click()
  }, 2),
  'a grant to an agent, cancelled and begun anew': {
    write: 'POST /api/media-balance/grant',
    as: 'platform',
    page: () => <AgentManagementPage />,
    async act() {
      await button('媒体划拨', rowOf('agent')).click()
      await button('确认划拨 1000.00').click()
      await see('没有收到答复，媒体余额划拨可能已经生效')
    },
    async next() {
      await button('取消').click()
      await button('媒体划拨', rowOf('agent')).click()
      await button('确认划拨 1000.00').click()
      await see('这一笔只划拨了一次，当前媒体余额 26,300.50')
    },
    stored: ({ balance }) => balance(DEMO_IDS.agent, 'media'),
    becomes: 26_300.5,
  },
  'a user with a balance, tried again under another name': {
    write: 'POST /api/auth/users',
    as: 'agent',
    page: () => <UserManagementPage />,
    async act({ faults }) {
      await see('shop')
      await button('创建网页用户').click()
      // The line is still bad when the console looks whether the user is there.
      faults.add('GET /api/auth/users', { kind: 'request-lost' })
      await newUser('newbie')
      await see('没有收到答复，创建可能已经生效')
    },
    async next() {
      await newUser('newbie2')
      await whenGone(button('创建中...'))
    },
    stored: ({ store, balance }) => [
      [...store.accounts.values()].filter(({ username }) => /^newbie\d?$/u.test(username)).length,
      balance(DEMO_IDS.agent),
    ],
    becomes: [1, 85_900],
  },
  'a phone number in a dialog, put back': {
    write: 'PUT /api/auth/users/:id',
    as: 'agent',
    page: () => <UserManagementPage />,
    async act({ faults }) {
      await button('编辑', rowOf('shop')).click()
      await field('手机号').fill('13911112222')
      faults.add('GET /api/auth/users', { kind: 'request-lost' })
      await button('保存').click()
      await see('没有收到答复，保存可能已经生效')
    },
    next: () => putPhoneBack('保存'),
    stored: ({ store }) => store.accounts.get(DEMO_IDS.shop)?.phone,
    becomes: '13800000006',
  },
  'a phone number in the account centre, put back': {
    write: 'PATCH /api/auth/accounts/:id',
    as: 'platform',
    page: () => <AccountCenterPage />,
    async act({ faults }) {
      await button('编辑 示例净水滨江门店').click()
      await field('联系电话').fill('13911112222')
      faults.add('GET /api/auth/accounts', { kind: 'request-lost' })
      await button('保存修改').click()
      await see('没有收到答复，账号保存可能已经生效')
    },
    next: () => putPhoneBack('保存修改'),
    stored: ({ store }) => store.accounts.get(DEMO_IDS.shop)?.phone,
    becomes: '13800000006',
  },
  'disabling an account': {
    write: 'PATCH /api/auth/accounts/:id',
    as: 'platform',
    page: () => <AccountCenterPage />,
    act: () => button('停用 示例净水滨江门店').click(),
    async next() {
      const again = buttons('停用 示例净水滨江门店')
      await whenFree(again)
      if (again.query()) await again.click()
    },
    stored: ({ store }) => store.accounts.get(DEMO_IDS.shop)?.status,
    becomes: 'disabled',
  },
  'deleting a user': {
    write: 'DELETE /api/auth/users/:id',
    as: 'agent',
    page: () => <UserManagementPage />,
    async act() {
      await button('更多操作：shop').click()
      await button('删除').click()
      await button('确认删除').click()
    },
    async next() {
      await whenGone(button('删除中...'))
      if (dialog.query()) await button('确认删除').click()
      await whenGone(rowOf('shop'))
    },
    stored: ({ store }) => store.accounts.has(DEMO_IDS.shop),
    becomes: false,
  },
  'revoking a computer while links are being chosen': {
    write: 'PATCH /api/auth/accounts/:id/login-group/devices/:device',
    as: 'platform',
    page: () => <AccountCenterPage />,
    async act() {
      await button('统一登录', rowOf('示例家居连锁')).click()
      await field('每台电脑的平台账号上限').fill('4')
      await button('撤销设备', rowOf('华南-广州门店')).click()
    },
    async next() {
      const again = button('撤销设备', rowOf('华南-广州门店'))
      await whenFree(button('保存关联'))
      if (again.query()?.matches(':enabled')) await again.click()
      await see('设备已撤销')
      await field('每台电脑的平台账号上限').fill('4')
      await button('保存关联').click()
      await see('已保存。')
    },
    stored: ({ store }) => store.accounts.get(seededId('chain'))?.platformAccountLimit,
    becomes: 4,
  },
  'one target of the assistance, and then another': {
    write: 'PUT /api/settings/desktop-ai-assist',
    as: 'platform',
    page: () => <ClientMonitoringPanel webUserId={seededId('chain')} />,
    async act() {
      await page.getByText('AI 自愈兜底与熔断控制').click()
      await breaker('知乎文章（发布）').click()
    },
    async next() {
      await whenFree(breaker('知乎文章（发布）'))
      if (breaker('知乎文章（发布）').query()) await breaker('知乎文章（发布）').click()
      await breaker('搜狐号（发布）').click()
    },
    stored: ({ store }) => store.assistance.policy.disabledTargets,
    becomes: ['zhihu', 'sohu'],
    whenLeft: ['zhihu'],
  },
  'moving a user to another agent': {
    write: 'POST /api/auth/migrate-account',
    as: 'platform',
    page: () => <AgentManagementPage />,
    async act() {
      await button('账号迁移').click()
      await field('来源代理商').selectOptions(DEMO_IDS.agent)
      await field('目标代理商').selectOptions('agent-south')
      await page.getByRole('option', { name: /^chain ?网页用户/u }).click()
      await button('确认迁移').click()
    },
    async next() {
      await whenGone(button('迁移中...'))
      if (button('确认迁移').query()) await button('确认迁移').click()
      await see('迁移成功')
    },
    stored: ({ store }) => store.accounts.get(seededId('chain'))?.agentId,
    becomes: seededId('agent-south'),
  },
  'the own password': {
    write: 'PUT /api/auth/password',
    as: 'agent',
    page: () => <AccountInfoPanel />,
    async act() {
      await field('当前密码').fill(DEMO_PASSWORD)
      await field('新密码').fill('long-enough')
      await button('保存新密码').click()
      await see('新密码可能已经生效')
    },
    next: () => button('保存新密码').click(),
    stored: ({ store }) => store.accounts.get(DEMO_IDS.agent)?.password,
    becomes: 'long-enough',
  },
})
