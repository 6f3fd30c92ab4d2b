/*
 * Describes the pictures of account management as seen by the platform, agents and partners:
 * lists, dialogs, fund operations and the monitoring of desktop clients. Four base objects hold
 * path and viewer, and each scene spreads one of them and adds what differs. `arrange` prepares
 * the service before the page opens, then `act` drives the page by its visible Chinese labels, so
 * a changed label in the console breaks the steps here. Longer flows build on shared helpers,
 * which leave the page in the state that the next step expects.
 */
import type { Page } from 'playwright-core'
import type { DemoService } from '../../../service/app.ts'
import { publishRelease } from '../../../service/families/desktop/desktop-updates.ts'
import { publishPacks } from '../../../service/families/desktop/script-packs.ts'
import { DEMO_BUILD } from '../../../service/seed/fleet.ts'
import {
  answering,
  failing,
  loading,
  press,
  pressExactly,
  pressing,
  type Scenes,
} from '../scene.ts'

/**
 * `as const` keeps the viewer a literal type. As a plain string it wouldn't fit `Scene` once
 * spread.
 */
const centre = { path: '/account-management', as: 'platform' } as const
const agents = { path: '/', as: 'platform' } as const
const users = { path: '/user-management', as: 'agent' } as const
const partners = { path: '/partner-management', as: 'agent' } as const

/**
 * Fills in the form but doesn't send it, so it serves as a scene of its own and as the first half
 * of `sendFunds`.
 */
async function prepareFunds(page: Page): Promise<void> {
  await pressExactly(page, '资金操作 示例净水')
  await page.getByLabel('操作金额').fill('1200.5')
  await page.getByLabel('同时设置账号有效期').selectOption('365')
  await page.getByLabel('操作原因').fill('年度续费')
}

/**
 * Goes on from the filled form through the confirmation step, where the box is ticked before the
 * final button is pressed. It doesn't wait for the outcome, which differs between the scenes that
 * use it.
 */
async function sendFunds(page: Page): Promise<void> {
  await prepareFunds(page)
  await pressExactly(page, '继续确认')
  await page.getByRole('checkbox').check()
  await pressExactly(page, '确认充值')
}

/**
 * Gives the fleet something to show as published: one release for Windows and two script packs.
 * One pack refers to the built-in script and the other brings content, so both kinds appear in the
 * store.
 */
async function publishVersions({ store }: DemoService): Promise<void> {
  await publishRelease(store, 'win32-x64', {
    installer: new Uint8Array(8),
    version: '1.0.0',
    revision: DEMO_BUILD,
  })
  await publishPacks(store, 'publishing-packs', [
    { platformKey: 'zhihu', contract: 1, sequence: 3, useBuiltin: true },
    { platformKey: 'toutiao', contract: 1, sequence: 4, content: {} },
  ])
}

/**
 * Opens the login group in the row of one customer and waits for the first article. Callers rely
 * on that wait before they count articles or scroll.
 */
async function openFleet(page: Page): Promise<void> {
  await page.getByRole('row', { name: '示例家居连锁' }).getByText('统一登录').click()
  await page.getByRole('article').first().waitFor()
}

/**
 * Puts the first match at the top of the window. These pictures show only the window, so this
 * decides which part of a long page is seen; it belongs after any step that changes the page's
 * height.
 */
const scrollTo = (page: Page, text: string) =>
  page
    .getByText(text)
    .first()
    .evaluate((element) => element.scrollIntoView({ block: 'start' }))

export const scenes: Scenes = {
  centre,
  'centre-loading': { ...centre, arrange: loading('GET /api/auth/accounts') },
  'centre-failed': { ...centre, arrange: failing('GET /api/auth/accounts') },
  'centre-long': { ...centre, act: pressing('第 3 页') },
  'centre-create': {
    ...centre,
    // Differs from the next scene only in the role chosen, so that the two pictures can be
    // compared.
    act: async (page) => {
      await pressExactly(page, '创建账号')
      await page.getByLabel('账号角色').selectOption('user')
    },
  },
  'centre-create-client': {
    ...centre,
    act: async (page) => {
      await pressExactly(page, '创建账号')
      await page.getByLabel('账号角色').selectOption('client')
    },
  },
  'funds-form': { ...centre, act: prepareFunds },
  'funds-done': {
    ...centre,
    // The click waits until the receipt can be opened, which also makes it the wait for the
    // recharge to finish.
    act: async (page) => {
      await sendFunds(page)
      await page.getByText('查看操作收据').click()
    },
  },
  'funds-doubt': {
    ...centre,
    // The reply is lost on every attempt, since the fault has no end. The steps equal those of
    // `funds-done`, but the page never learns the result.
    arrange: ({ faults }) =>
      faults.add('POST /api/credits/recharge', { kind: 'reply-lost' }, Infinity),
    act: sendFunds,
  },
  'login-group': { ...centre, act: openFleet },
  fleet: {
    ...centre,
    arrange: publishVersions,
    // The folds are opened first and the scrolling comes last, because each opened fold can push
    // the content below it down.
    act: async (page) => {
      await openFleet(page)
      for (const fold of ['发布脚本 ·', '连接诊断', '待投递指令'])
        await page.getByText(fold).first().click()
      await pressExactly(page, '暂停发布')
      await scrollTo(page, '客户端运行监控')
    },
  },
  'fleet-updates': {
    ...centre,
    arrange: publishVersions,
    // `nth` counts from 0, so this pauses the second client, not the first.
    act: async (page) => {
      await openFleet(page)
      await page.getByRole('article').nth(1).getByText('暂停监控').click()
      await scrollTo(page, '客户端空闲更新')
    },
  },
  'fleet-assistance': {
    ...centre,
    // Expands one target's controls and trips its breaker, then opens the section for online
    // probing before scrolling back to the monitoring heading.
    act: async (page) => {
      await openFleet(page)
      await page.getByText('AI 自愈兜底与熔断控制').click()
      await pressExactly(page, '熔断此目标')
      await page.getByText('在线探测 AI 兜底与熔断控制').click()
      await scrollTo(page, '客户端运行监控')
    },
  },

  agents,
  'agents-empty': { ...agents, arrange: answering('GET /api/auth/agents', []) },
  'agents-create': { ...agents, act: pressing('创建代理商', '创建') },
  'agents-delete': { ...agents, act: pressing('删除') },
  'agents-grant': { ...agents, act: pressing('媒体划拨') },
  'agents-migrate': {
    ...agents,
    // The labels match exactly, so longer labels that contain the same words aren't taken. Both
    // agents are chosen by visible text before the account is picked.
    act: async (page) => {
      await pressExactly(page, '账号迁移')
      await page.getByLabel('来源代理商', { exact: true }).selectOption({ label: 'agent' })
      await page.getByLabel('目标代理商', { exact: true }).selectOption({ label: 'agent-south' })
      await page.getByRole('option', { name: 'shop' }).click()
    },
  },

  users: { ...users, whole: true, act: pressing('更多操作：chain') },
  'users-long': { ...users, act: pressing('下一页') },
  'users-cards': {
    ...users,
    // Sets a window narrower than both planned widths, 1440 and 900, before it opens the menu, so
    // the menu is opened in the narrow layout.
    act: async (page) => {
      await page.setViewportSize({ width: 640, height: 1200 })
      await pressExactly(page, '更多操作：shop')
    },
  },
  'users-of-partner': { ...users, as: 'partner' },
  'users-loading': { ...users, arrange: loading('GET /api/auth/users') },
  'users-failed': { ...users, arrange: failing('GET /api/auth/partners') },
  'users-clients': {
    ...users,
    // Uses the loose match, so the button's name may hold more than this text.
    act: (page) => press(page, '客户端账号'),
  },
  'users-recharge': {
    ...users,
    // Presses the first button named exactly so, then picks the 90-day option by its value.
    act: async (page) => {
      await pressExactly(page, '充值')
      await page.getByLabel('账号有效期').selectOption('90')
    },
  },
  'users-deduct': { ...users, act: pressing('更多操作：law-office', '扣除') },
  'users-ledger': { ...users, as: 'partner', act: pressing('更多操作：user', '明细') },
  partners,
  'partners-create': { ...partners, act: pressing('创建合伙人') },
  'partners-edit': { ...partners, act: pressing('编辑') },
  'partners-users': { ...partners, act: pressing('2') },
}
