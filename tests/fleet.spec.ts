import { DEMO_IDS } from '../service/seed/accounts.ts'
import { signIn } from '../service/testing.ts'
import { expect, test } from './client/fixtures.ts'

test('a running client stands in the fleet with its own health, obeys a command and can be revoked', async ({
  startSignedIn,
  startClient,
  service,
}) => {
  await startSignedIn()
  const findComputer = () => [...service.store.devices.values()].find(({ activity }) => activity)
  await expect.poll(findComputer).toBeDefined()
  await expect.poll(() => service.control.isConnected(DEMO_IDS.client)).toBe(true)
  const computer = findComputer()!

  // The platform signs in on the web only. A second client's window serves as its browser.
  const operator = await startClient()
  const { token, user } = await signIn(service, 'platform')
  await operator.see('#login-user')
  const stored = { vyr_token: token, vyr_user: JSON.stringify(user) }
  await operator.page(`void Object.assign(localStorage, ${JSON.stringify(stored)})`)
  await operator.open('/account-management')
  await operator.activate({
    role: 'button',
    name: '统一登录',
    within: { role: 'row', text: '13800000004' },
  })

  const card = { css: 'article', text: computer.name }
  await operator.see({ text: '在线 · 已连接', within: card })
  expect(await operator.see(card)).toContain(`${process.platform} / ${process.arch}`)

  const orders = [
    ['启动自动发布', '发布队列：已启动 · 自动发布'],
    ['暂停发布', '发布队列：已暂停'],
    ['暂停监控', '监控运行状态 · 已暂停'],
  ] as const
  for (const [command, effect] of orders) {
    await operator.activate({ role: 'button', name: command, within: card })
    if (command === '启动自动发布') await operator.activate({ role: 'button', name: '确定' })
    await operator.see({ text: effect, within: card })
  }
  await operator.activate({ css: 'summary', text: '连接诊断', within: card })
  await operator.see({ text: 'WebSocket（客户端自报）：连接成功', within: card })

  await operator.activate({
    role: 'button',
    name: '撤销设备',
    within: { role: 'row', text: computer.name },
  })
  await expect.poll(() => service.control.isConnected(computer.id)).toBe(false)
  await operator.activate({ role: 'button', name: '刷新状态' })
  await operator.see({ text: '已撤销', within: card })
})
