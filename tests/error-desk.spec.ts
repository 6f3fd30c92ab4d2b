import { gunzipSync } from 'node:zlib'
import { DEMO_IDS } from '../service/seed/accounts.ts'
import { signIn } from '../service/testing.ts'
import { expect, test } from './client/fixtures.ts'
import {
  addJob,
  awaitCheckpoint,
  clearOpenJobs,
  signInToEngines,
  stopSchedule,
} from './client/monitoring.ts'
import { waitFor } from './client/wait.ts'

test('what a running client uploads arrives at the operator’s desk, with its bundle', async ({
  startSignedIn,
  startClient,
  service,
  sites,
}) => {
  clearOpenJobs(service)
  service.store.errorLogs.clear()
  const client = await startSignedIn()
  await client.open('/error-logs')
  await client.see({ text: '上传前确认' })
  await client.type('textarea', '提问一直没有回答')
  await client.click({ role: 'button', name: '确认上传' })
  await client.see({ text: '错误日志上传成功' })

  await stopSchedule(client)
  const job = addJob(service, ['qwen'])
  await signInToEngines(client, job.engines)
  sites.engines.qwen.troubles.add('endless-answer')
  const { control, store } = service
  await expect.poll(() => control.isConnected(DEMO_IDS.client)).toBe(true)
  const monitor = { jobId: job.id, engines: job.engines }
  const started = await control.send(DEMO_IDS.client, 'start-monitoring', { monitor })
  expect(started.status).toBe('completed')
  await awaitCheckpoint(client, job, 'qwen')
  await control.send(DEMO_IDS.client, 'collect-monitor-scenes')
  const report = await waitFor('a bundle', () =>
    [...store.errorLogs.values()].find(({ upload }) => upload?.stored),
  )

  // The platform signs in on the web only. A second client's window serves as its browser.
  const operator = await startClient()
  const { token, user } = await signIn(service, 'platform')
  await operator.see('#login-user')
  const stored = { vyr_token: token, vyr_user: JSON.stringify(user) }
  await operator.page(`void Object.assign(localStorage, ${JSON.stringify(stored)})`)
  await operator.open('/error-logs')
  const openDetail = (text: string) =>
    operator.activate({ role: 'button', name: '查看详情', within: { css: 'li', text } })

  await openDetail('提问一直没有回答')
  await operator.see({ text: 'Electron 版本' })
  await operator.see({ text: `设备登记：${report.loginDeviceId}` })
  await operator.activate({ role: 'button', name: '关闭详情' })

  await openDetail(report.description)
  await operator.page(`void (HTMLAnchorElement.prototype.click = () => {})
    void (URL.createObjectURL = (file) => ((window.offered = file), 'blob:'))`)
  await operator.activate({ role: 'button', name: '下载 HTML / JS 诊断包' })
  await operator.see({ text: '已下载' })
  const bytes = await operator.page('offered.bytes().then((bytes) => bytes.toBase64())')
  expect(bytes).toBe(report.upload?.stored?.data)
  expect(gunzipSync(Buffer.from(String(bytes), 'base64')).toString()).toContain('html')
})
