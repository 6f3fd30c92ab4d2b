import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { publishPacks } from '../../../../../service/families/desktop/script-packs.ts'
import { seededId } from '../../../../../service/seed/organisation.ts'
import { open, signedIn } from '../../../features/testing/open-page.tsx'
import { button, clickTwice, see } from '../../../features/testing/page-steps.tsx'
import { ClientMonitoringPanel } from './ClientMonitoringPanel.tsx'

const READ = 'GET /api/auth/accounts/:id/client-monitoring'
const COMMAND = 'POST /api/auth/accounts/:id/login-group/devices/:device/commands'
const card = (name: string) => page.getByRole('article', { name })
const openFleet = () => open(<ClientMonitoringPanel webUserId={seededId('chain')} />)

test('each computer tells its state, and offers only what it can do now', async () => {
  const { store } = await signedIn('platform')
  await publishPacks(store, 'publishing-packs', [
    { platformKey: 'zhihu', contract: 1, sequence: 3, useBuiltin: true },
    { platformKey: 'toutiao', contract: 1, sequence: 3, useBuiltin: true },
    { platformKey: 'toutiao', contract: 1, sequence: 4, content: {} },
  ])
  await openFleet()
  const reports = [
    ['总部-运营-01', '知乎文章 · 契约 1 · 内置 #3 · 与线上一致'],
    ['总部-运营-01', '内置 #3 · 与线上 #4 不一致'],
    [
      '总部-运营-01',
      '知乎文章[登录有效·真实请求核验·资格通过]、搜狐号[网络待重试（保留原状态）·AI提示:可能需登录(未标过期)]',
    ],
    ['总部-运营-02', '客户端强制更新：正在从网络下载 40% · 目标 4f9c2a71'],
    ['华东-上海门店', '客户端空闲更新：等待空闲（发布任务进行中）'],
    ['华南-深圳门店', '连续失败5次 · 最近异常：WebSocket握手超时（建立连接），关闭码1006'],
    ['DESKTOP-7Q2M4KD', '客户端版本与诊断队列未知'],
  ] as const
  for (const [name, text] of reports) await expect.element(card(name)).toHaveTextContent(text)

  const offers = (name: string) =>
    ['获取设备状态', '暂停发布', '启动自动发布'].map((label) =>
      button(label, card(name)).element().matches(':enabled'),
    )
  expect(['总部-运营-01', '华东-上海门店', '华南-广州门店', '华南-深圳门店'].map(offers)).toEqual([
    [true, true, true],
    [true, true, false],
    [true, false, false],
    [false, false, false],
  ])
})

test('a command goes out once, only after a yes, and its lost answer is found among the receipts', async () => {
  const service = await signedIn('platform')
  await openFleet()
  await button('强制更新客户端', card('总部-运营-02')).click()
  await button('取消').click()
  service.faults.add(COMMAND, { kind: 'reply-lost' })
  let readReceipts = () => {}
  const until = new Promise<void>((resolve) => (readReceipts = resolve))
  service.faults.add(READ, { kind: 'held', until })
  await clickTwice(button('暂停发布', card('总部-运营-02')))
  await see('请求未确认，请查看设备回执；不会离线重放命令。')
  await expect.element(button('暂停发布', card('总部-运营-02'))).toBeDisabled()
  readReceipts()
  await expect.element(card('总部-运营-02')).toHaveTextContent('待投递指令与最近回执（1）')
  await expect.element(button('暂停发布', card('总部-运营-02'))).toBeEnabled()
  expect((await service.writesTo('/commands')).map(({ body }) => body)).toEqual([
    { id: expect.any(String), kind: 'pause-publishing' },
  ])
})

test('after a failed read nobody counts as online until a read has succeeded', async () => {
  const service = await signedIn('platform')
  await openFleet()
  await expect.element(card('总部-运营-01')).toHaveTextContent('在线 · 已连接')
  service.faults.add(READ, { kind: 'refused', status: 503 }, Infinity)
  await button('刷新状态').click()
  await see('下方为上次观测')
  service.faults.add(READ, { kind: 'silent' })
  await button('刷新状态').click()
  await see('获取中…')
  await expect.element(card('总部-运营-01')).toHaveTextContent('当前状态待更新')
  await expect.element(button('暂停发布', card('总部-运营-01'))).toBeDisabled()
})

test('a reply that lacks nearly everything still shows its computers', async () => {
  const service = await signedIn('platform')
  const devices = [
    { id: 'd', name: '旧电脑', runtime: { update: { download: {} }, monitorControl: {} } },
  ]
  service.faults.add(READ, { kind: 'garbled', text: JSON.stringify({ devices }) }, Infinity)
  await openFleet()
  await expect.element(card('旧电脑')).toHaveTextContent('此记录未上报下载字节')
})

test('an update that waits for a check of logins says so', async () => {
  const service = await signedIn('platform')
  const update = { status: 'waiting', blockedReason: 'platform-login-check' }
  const devices = [{ id: 'd', name: '前台电脑', runtime: { update } }]
  service.faults.add(READ, { kind: 'garbled', text: JSON.stringify({ devices }) }, Infinity)
  await openFleet()
  await expect.element(card('前台电脑')).toHaveTextContent('等待空闲（平台账号登录检测进行中）')
})

test('a switch of the assistance changes its own part of the policy and keeps the rest', async () => {
  const { store } = await signedIn('platform')
  await openFleet()
  await page.getByText('AI 自愈兜底与熔断控制').click()
  // A colleague's switch, which this page hasn't read.
  store.assistance.policy.disabledTargets = ['sohu']
  await button(
    '熔断此目标',
    page.getByRole('listitem').filter({ hasText: '知乎文章（发布）' }),
  ).click()
  await page.getByText('在线探测 AI 兜底与熔断控制').click()
  await button('一键全局熔断关闭探测 AI 兜底').click()
  await see('在线探测已熔断')
  expect(store.assistance.policy).toEqual({
    enabled: true,
    disabledTargets: ['sohu', 'zhihu'],
    probeEnabled: false,
    probeDisabledTargets: [],
  })
})

test('a policy that could not be read after a lost save can be read again, and then be changed', async () => {
  const policy = '/api/settings/desktop-ai-assist'
  const { faults } = await signedIn('platform')
  await openFleet()
  await page.getByText('AI 自愈兜底与熔断控制').click()
  faults.add(`PUT ${policy}`, { kind: 'reply-lost' })
  faults.add(`GET ${policy}`, { kind: 'refused', status: 503 }, 2)
  // The look before the save still works.
  faults.add(`GET ${policy}`, { kind: 'slow', ms: 0 })
  await button('一键全局熔断关闭发布/监控 AI 兜底').click()
  await button('重新读取').click()
  await expect.element(button('恢复开启发布/监控 AI 兜底')).toBeEnabled()
})
